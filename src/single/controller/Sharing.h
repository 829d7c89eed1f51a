#pragma once

#include "codec/Value.h"
#include "controller/SignIn.h"

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Sends gifts, invitations and posts to the player's friends through the social network. Use it through `CallsMap`.
class Sharing : public SignIn {
public:
    static constexpr size_t MAX_FRIENDS = 50; // who can receive the same gift at once

    /// For each gift, the social network's own dialog asks the player for confirmation. Several gifts are asked about
    /// one after the other. Friends beyond `MAX_FRIENDS` are left out, and those for whom `canGet` returns false when
    /// the dialog opens. `onEnd` is called when the dialog has closed.
    void sendGifts(const std::string& gift, std::vector<std::string> friends,
                   std::function<void(bool isInSentBatch)> onEnd = {},
                   std::function<bool(const std::string& userId)> canGet = {});
    /// Invites friends to the game. As for gifts, the social network's dialog asks the player for confirmation.
    void inviteFriends(std::vector<std::string> friends);

    // ---- posts. They need a sign-in; without the permission to publish, the last post waits for it.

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
    /// The player likes the game's page. Only the browser version offers this.
    void likeMe() { _hasLiked = _hasLiked || isFacebookAuthenticated(); }
    bool hasLiked() const { return _hasLiked; }
    void shareLevelUp(int xpLevel) { shareAction("levelUp", "xpLevel", xpLevel); }

    bool hasPublishPermission() const;
    void requestPublishPermissions(const std::string& permissions);

protected:
    explicit Sharing(EventSender& dispatcher);

private:
    struct Gift {
        std::string name; // empty for an invitation
        std::vector<std::string> friends;
        std::function<void(bool isInSentBatch)> onEnd;
        std::function<bool(const std::string& userId)> canReceiveGift;
    };
    struct Post {
        std::string endpoint;
        Value body;
    };

    std::deque<Gift> _gifts;          // the player is being asked about the first one
    std::optional<Post> _pendingPost; // waits for the permission to publish
    bool _isPublishAllowed = false;
    bool _hasLiked = false;

    void showGiftRequest();
    void onGiftSent(const SocialLogin::Event& event);
    void onGiftCancelled() { finishGiftRequest(false); }
    void finishGiftRequest(bool isInSentBatch);

    void share(const std::string& type, std::initializer_list<std::pair<std::string_view, Value>> about);
    void shareAction(const std::string& action, std::string_view what, int value);
    void publishPost(const std::string& type, const Value& body);
    void publishPendingPost();
    void getGrantedPermissions();
    void onGraphResponse(const SocialLogin::Event& event);
    void setPublishPermission(bool isGranted);
};
