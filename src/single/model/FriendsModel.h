#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "base/Static.h"
#include "events/UserEvent.h"
#include "records/FriendVO.h"

#include <optional>
#include <string>
#include <vector>

/// The player's friends from the social network: who plays this game, their scores, and who can get a life now. The
/// server sends them at each start; the device does not store them. Pointers to friends are valid until the event
/// "friendsChange", so views keep the ids.
class FriendsModel : public Owner, public Current<FriendsModel> {
public:
    enum SelectAll { NO_SELECT_ALL, SELECT_ALL_UNCHECKED, SELECT_ALL_CHECKED };
    /// Whether lists of friends have a box to select all, and whether it is checked at first. Set by the server.
    inline static Static<int> SELECT_ALL_FRIENDS_MODE{NO_SELECT_ALL};

    explicit FriendsModel(EventSender& dispatcher);

    void loadGameFriends(const Value& entries);
    void loadInvitableFriends(const Value& entries);
    void clearAllFriends();

    // ---- friends, sorted by name. Those who don't play yet can only be invited.

    const std::vector<FriendVO>& gameFriends() const { return _gameFriends; }
    const std::vector<FriendVO>& invitableFriends() const { return _invitableFriends; }
    std::vector<const FriendVO*> getFriendsToInvite() const;
    void markInvited(const std::vector<std::string>& userIds);
    /// The player's own record for lists of friends; nullptr until the server has answered.
    const FriendVO* myself() const { return _myself ? &*_myself : nullptr; }
    /// Finds a friend who plays the game, or the player.
    const FriendVO* getFriendById(const std::string& userId) const;
    std::string getFriendPhoto(const std::string& userId) const;

    /// Sends a life to each of these friends who can get one now. `then` gets true if the lives were sent, and false if
    /// the player has cancelled or no friend can get one.
    void sendLife(const std::vector<std::string>& userIds, std::function<void(bool hasGone)> then = {});
    /// Called when the friends have got a life: they can't get another one for some time.
    void sendLifeCooldown(const std::vector<std::string>& userIds);
    static bool canSendLife(const FriendVO& one);
    /// Returns false if there is no such friend.
    bool canSendLife(const std::string& userId) const;
    /// At least one friend can get a life now.
    bool areFriendsForLives() const;

    int getBestScore(const std::string& userId, int levelNo) const;
    /// The friend with the best score in the level; nullptr if no friend has a score.
    const FriendVO* getLevelOpponent(int levelNo) const;
    /// The friends whose highest level this is, best score first.
    std::vector<const FriendVO*> getLevelFriends(int levelNo) const;
    /// The friends with a score in the level, and the player, best score first. If scores are equal, friends come
    /// before the player.
    std::vector<const FriendVO*> getTopScoresProvider(int levelNo, bool isWithMyself = true) const;

private:
    EventSender& _dispatcher;
    std::vector<FriendVO> _gameFriends;
    std::vector<FriendVO> _invitableFriends;
    std::optional<FriendVO> _myself;

    void loadFriends(std::vector<FriendVO>& friends, const Value& entries);
    void onNetworkChanged();
    void onGiftSent(const UserEvent::Gift& gift);
    void updateLifeCooldowns();
    int scoreOf(const FriendVO& one, int levelNo) const;
    std::vector<const FriendVO*> sortByScore(const std::vector<const FriendVO*>& friends, int levelNo,
                                             bool isScoreNeeded) const;
};
