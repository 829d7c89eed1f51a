#pragma once

#include "codec/Value.h"
#include "controller/SignIn.h"

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

/// What players send their friends and tell them through the social network. Reached through `CallsMap`.
class Sharing : public SignIn {
public:
    static constexpr size_t MAX_FRIENDS = 50; // that one gift reaches

    /// The network's own window asks the player first, about one gift after the other. Friends beyond the most are left
    /// out. In the end it tells whether the gift has gone.
    void sendGifts(const std::string& gift, std::vector<std::string> friends,
                   std::function<void(bool hasGone)> then = {});
    /// To play as well; asked about in the same way.
    void inviteFriends(std::vector<std::string> friends);

    // Posts, for players who are connected. Without leave to publish, the last one waits for it.

    void shareLevelComplete(int level) { share("level", {{"id", level}}); }
    void shareUnlockLandmark(int landmark) { share("landmark", {{"id", landmark}}); }
    void sharePassFriend(const std::string& friendId, const std::string& name, int level)
    {
        share("passFriend", {{"id", friendId}, {"user_name", name}, {"level", level}});
    }
    void shareUnlockBooster(const std::string& helper) { share("booster", {{"id", helper}}); }
    void shareWinBonus() { share("bonus", {}); }
    void shareUnlockZone(int zone) { share("unlockZone", {{"id", zone}}); }
    void shareOpenGate(int gate) { share("gate", {{"id", gate}}); }
    void shareBeatABoss(int level) { shareAction("defeatBoss", "level", level); }
    /// Of the game's page. Browsers alone ask for it.
    void likeMe() { _hasLiked = _hasLiked || isFacebookAuthenticated(); }
    bool hasLiked() const { return _hasLiked; }
    void shareLevelUp(int xpLevel) { shareAction("levelUp", "xpLevel", xpLevel); }

    bool hasPublishPermission() const;
    void requestPublishPermissions(const std::string& permissions);

protected:
    explicit Sharing(EventSender& dispatcher);

private:
    struct Gift {
        std::string name;
        std::vector<std::string> friends;
        std::function<void(bool hasGone)> then;
    };
    struct Post {
        std::string endpoint;
        Value body;
    };

    std::deque<Gift> _gifts;   // about the first one the player is being asked
    std::optional<Post> _post; // waits for leave
    bool _isPublishAllowed = false;
    bool _hasLiked = false;

    void askAboutGift();
    void onGiftSent(const SocialLogin::Event& event);
    void onGiftKept() { endGift(false); }
    void endGift(bool hasGone);

    void share(const std::string& type, std::initializer_list<std::pair<std::string_view, Value>> about);
    void shareAction(const std::string& action, std::string_view what, int value);
    void post(const std::string& type, const Value& body);
    void executePendingPost();
    void getGrantedPermissions();
    void onGraphAnswer(const SocialLogin::Event& event);
    void setPublishPermission(bool isGranted);
};
