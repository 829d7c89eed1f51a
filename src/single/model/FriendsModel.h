#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "model/vos/FriendVO.h"

#include <optional>
#include <string>
#include <vector>

/// The player's friends from the social network: who plays too, how far they are, and who may get a life now. They come
/// with each start that reaches the server and are kept nowhere. Records hold until the next "friendsChange": views
/// keep the id alone.
class FriendsModel : public Owner, public Current<FriendsModel> {
public:
    enum SelectAll { NO_SELECT_ALL, SELECT_ALL_UNCHECKED, SELECT_ALL_CHECKED };
    /// How lists of friends to choose from begin; from the server.
    inline static Static<int> SELECT_ALL_FRIENDS_MODE{NO_SELECT_ALL};

    explicit FriendsModel(EventSender& dispatcher);

    void loadGameFriends(const Value& entries);
    void loadInvitableFriends(const Value& entries);
    void clearAllFriends();

    // By name. Friends who don't play yet can only be invited.

    const std::vector<FriendVO>& gameFriends() const { return _gameFriends; }
    const std::vector<FriendVO>& invitableFriends() const { return _invitableFriends; }
    std::vector<const FriendVO*> getFriendsToInvite() const;
    void markInvited(const std::vector<std::string>& userIds);
    /// The player among the friends; none before the server was reached.
    const FriendVO* myself() const { return _myself ? &*_myself : nullptr; }
    /// Of those who play, the player included.
    const FriendVO* getFriendById(const std::string& userId) const;
    std::string getFriendPhoto(const std::string& userId) const;

    /// Sends one to all of them who may get it now; in the end it tells whether it has gone.
    void sendLife(const std::vector<std::string>& userIds, std::function<void(bool hasGone)> then = {});
    /// They have got one.
    void sendLifeCooldown(const std::vector<std::string>& userIds);
    static bool canSendLife(const FriendVO& one);
    /// False for who is no friend.
    bool canSendLife(const std::string& userId) const;
    bool areFriendsForLives() const;

    int getBestScore(const std::string& userId, int levelNo) const;
    /// The friend with the best score there; none when nobody has one.
    const FriendVO* getLevelOpponent(int levelNo) const;
    /// Whose furthest level it is, the best first.
    std::vector<const FriendVO*> getLevelFriends(int levelNo) const;
    /// Everybody with a score there, the best first. On a tie friends come before the player.
    std::vector<const FriendVO*> getTopScoresProvider(int levelNo, bool isWithMyself = true) const;

private:
    EventSender& _dispatcher;
    std::vector<FriendVO> _gameFriends;
    std::vector<FriendVO> _invitableFriends;
    std::optional<FriendVO> _myself;

    void load(std::vector<FriendVO>& friends, const Value& entries);
    void onNetworkChanged();
    void tick();
    int scoreOf(const FriendVO& one, int levelNo) const;
    std::vector<const FriendVO*> rank(const std::vector<const FriendVO*>& friends, int levelNo,
                                      bool isScoreNeeded) const;
};
