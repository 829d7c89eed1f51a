#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "display/Geometry.h"
#include "event/EventSender.h"
#include "events/MapCharacterInit.h"
#include "events/PendingAction.h"
#include "records/GameEndVO.h"
#include "records/TutorialVO.h"
#include "vos/InitObject.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class DisplayObject;

/// Opens a panel. The event's name determines the type of its parameters:
///
///     Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {.levelNo = 7}});
template <class Init>
struct OpenPanel {
    Init initObj = {};
    std::optional<Point> offset = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;
    bool lockBackground = true;
    std::vector<double> durations = {}; // of the opening and the closing animation, in seconds
};

struct LevelInit {
    int levelNo = 0;
};

/// Asks the player to confirm a purchase with coins or cash.
struct ConfirmBuyInit {
    std::string name = {}; // of the booster or the item
    int cost = 0;
    std::string currency = {};
    std::function<bool()> callback = {};   // makes the purchase; the panel closes if it returns true
    Ref<PendingAction> pendingAction = {}; // what the player wants to do with the purchase
};

struct CrossPromotionInit {
    std::string slot = {}; // "more_games", "out_of_lives" or "in_game"
};

struct RewardedAdInit {
    std::string placement = {};
    /// Called at the end of the ad, to give rewards that its placement does not contain.
    std::function<void()> onRewardEarned = {};
    std::function<void()> onAdClosed = {}; // called when the player has closed the ad and can see the reward
};

/// An item that a house needs.
struct FindItemInit {
    std::string item = {};
    int amount = 0;
    int itemOffset = 0; // how many items of this kind are needed for earlier houses
    std::function<void(const std::string& item)> callBack = {}; // called when the item was bought
    std::function<void(const std::string& item)> onLookForItem = {};
};

struct GateInit {
    int lockNo = 0;
    std::function<void()> callBack = {};
};

struct HelperInit {
    std::string name = {};
};

/// With neither `gift` nor `askGift`, the panel invites friends to the game.
struct InviteFriendsInit {
    std::string gift = {}; // sends this gift to friends: a booster's name or "life"
    bool askGift = false;
};

struct LiveOpInit {
    int eventId = 0;
    bool hasUnopenedChest = false; // the chest of the last level still has to be opened
};

/// The chest that a level of a live event gives.
struct LiveOpRewardInit {
    std::string clip = {}, bundle = {}; // the names of the chest's animation and of the file that contains it
    bool isMirrored = false;
    Weak<DisplayObject> mapChest = {}; // the chest on the map, from which the animation starts
    Value rewards = {};
    /// Called when the player has taken all rewards, which then fly to their bars for `seconds`.
    std::function<void(double seconds)> callback = {};
};

/// The panel in which the player chooses the language.
struct LocalesInit {
    std::function<void()> callback = {}; // called when a language was chosen
    bool fromStartScreen = false;
};

struct MerchantFailInit {
    int event_id = 0;
};

struct PassedFriendInit {
    std::string friendName = {}, friendId = {};
    int level = 0;
    std::string myPicturePath = {}, opponentPicturePath = {};
};

struct PermissionsInit {
    std::string permission = {}; // the permission's name in the social network
};

struct PurchaseInit {
    std::string tab = {};                  // "coins", "cash" or "lives"
    Ref<PendingAction> pendingAction = {}; // what the player wants to buy with the new coins, cash or lives
};

/// A post for friends. The titles are text keys, `subtitleParam` and `footerParam` are inserted into them, and
/// `picture` is a texture.
struct ShareInit {
    std::string title = {}, subtitle = {}, footer = {};
    Value subtitleParam = {}, footerParam = {};
    std::string picture = {};
    /// The type of the post, one of those in `SharePanel`. It determines which of the following members is used.
    std::string shareType = {};
    int level = 0;
    std::string helperId = {};
    int zone = 0;
};

struct StoryInit {
    std::function<void()> callBack = {}; // called after the last page
    bool fromButton = false;
    int newPage = 0; // becomes the player's latest page when it was seen; 0 to show the story up to the latest page
};

struct TreasureInit {
    int zone = 0;
    int chestLevel = 0;
};

struct TutorialInit {
    TutorialVO step = {};
    std::function<void()> onEnd = {}; // called once, when the tutorial ends
    bool skipsTransition = false;
};

/// The panels and their parameters. New panels declare their event in the header of their own class, so that other
/// files do not have to be compiled again:
///
///     namespace OpenPanelEvent {
///     inline constexpr EventType<OpenPanel<NoInit>> NEWS_PANEL{"newsPanel"};
///     }
namespace OpenPanelEvent {

inline constexpr EventType<OpenPanel<PurchaseInit>> PURCHASE_PANEL{"purchasePanel"};
inline constexpr EventType<OpenPanel<RewardedAdInit>> REWARDED_AD_PANEL{"filmPanel"};
inline constexpr EventType<OpenPanel<NoInit>> SALE_PANEL{"salePanel"};
inline constexpr EventType<OpenPanel<NoInit>> DEAL_SUBSCRIPTION_PANEL{"dealSubscriptionPanel"};
inline constexpr EventType<OpenPanel<NoInit>> DEAL_SUBSCRIPTION_INFO_PANEL{"dealSubscriptionInfoPanel"};
inline constexpr EventType<OpenPanel<NoInit>> DEALS_PANEL{"dealsPanel"};
inline constexpr EventType<OpenPanel<NoInit>> PROGRESSIVE_SALE_PANEL{"progressiveSalePanel"};
inline constexpr EventType<OpenPanel<CrossPromotionInit>> CROSS_PROMOTION_PANEL{"crossPromotionPanel"};
inline constexpr EventType<OpenPanel<NoInit>> DAILY_BONUS_PANEL{"dailyBonusPanel"};
inline constexpr EventType<OpenPanel<StoryInit>> STORY_PANEL{"storyPanel"};
inline constexpr EventType<OpenPanel<NoInit>> GIFTS_PANEL{"giftsPanel"};
inline constexpr EventType<OpenPanel<NoInit>> LIKE_PANEL{"likePanel"};
inline constexpr EventType<OpenPanel<ShareInit>> SHARE_PANEL{"sharePanel"};
inline constexpr EventType<OpenPanel<NoInit>> RATE_PANEL{"ratePanel"};
inline constexpr EventType<OpenPanel<HelperInit>> PERMANENT_HELPER_PANEL{"permanentHelperPanel"};
inline constexpr EventType<OpenPanel<PassedFriendInit>> PASSED_FRIEND_PANEL{"passedFriendPanel"};
inline constexpr EventType<OpenPanel<InviteFriendsInit>> INVITE_FRIENDS_PANEL{"inviteFriendsPanel"};
inline constexpr EventType<OpenPanel<NoInit>> SEND_LIVES_PANEL{"sendLivesPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> LEVEL_START_PANEL{"levelStarPanel"};
inline constexpr EventType<OpenPanel<GameEndVO>> LEVEL_END_PANEL{"levelEndPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> EGL_LEVEL_START_PANEL{"eglLevelStartPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> LIVE_OPS_LEVEL_START_PANEL{"liveOpsLevelStartPanel"};
inline constexpr EventType<OpenPanel<LiveOpInit>> LIVE_OPS_EVENT_START_PANEL{"liveOpsEventStartPanel"};
inline constexpr EventType<OpenPanel<LiveOpInit>> LIVE_OPS_EVENT_WIN_PANEL{"LiveOpsEventWinPanel"};
inline constexpr EventType<OpenPanel<LiveOpInit>> LIVE_OPS_EVENT_FAIL_PANEL{"liveOpsEventFailPanel"};
inline constexpr EventType<OpenPanel<LiveOpRewardInit>> LIVE_OPS_REWARD_PANEL{"liveOpRewardPanel"};
inline constexpr EventType<OpenPanel<LocalesInit>> LOCALES_PANEL{"localesPanel"};
inline constexpr EventType<OpenPanel<GateInit>> GATE_UNLOCK_PANEL{"unlockPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> POI_UNLOCK_PANEL{"unlockPoiPanel"};
inline constexpr EventType<OpenPanel<FindItemInit>> FIND_POI_ITEM_PANEL{"findPoiItemPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> POI_START_PANEL{"poiStartPanel"};
inline constexpr EventType<OpenPanel<GameEndVO>> POI_END_PANEL{"poiEndPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> POI_COMPLETE_PANEL{"poiCompletePanel"};
inline constexpr EventType<OpenPanel<GameEndVO>> CHESTS_PANEL{"chestsPanel"};
inline constexpr EventType<OpenPanel<GameEndVO>> CHESTS_POI_PANEL{"chestsPoiPanel"};
inline constexpr EventType<OpenPanel<NoInit>> MAP_CHESTS_PANEL{"mapChestsPanel"};
inline constexpr EventType<OpenPanel<TutorialInit>> TUTORIAL_PANEL{"tutorialPanel"};
inline constexpr EventType<OpenPanel<NoInit>> FB_CONNECTING_PANEL{"fbConnectingPanel"};
inline constexpr EventType<OpenPanel<ConfirmBuyInit>> CONFIRM_BUY_HELPER_PANEL{"confirmBuyHelperPanel"};
inline constexpr EventType<OpenPanel<ConfirmBuyInit>> CONFIRM_BUY_ITEM_PANEL{"confirmBuyItemPanel"};
inline constexpr EventType<OpenPanel<NoInit>> WELCOME_PANEL{"welcomePanel"};
inline constexpr EventType<OpenPanel<PermissionsInit>> PERMISSIONS_PANEL{"permissionsPanel"};
inline constexpr EventType<OpenPanel<TreasureInit>> TREASURE_REWARD_PANEL{"treasureRewardPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> MAP_MERCHANT_PANEL{"mapMerchantPanel"};
inline constexpr EventType<OpenPanel<NoInit>> TEST_PANEL{"testPanel"};
inline constexpr EventType<OpenPanel<MerchantFailInit>> MAP_MERCHANT_FAIL{"mapMerchantFail"};
inline constexpr EventType<OpenPanel<NoInit>> MAP_MERCHANT_WIN{"mapMerchantWin"};
inline constexpr EventType<OpenPanel<LevelInit>> MAP_MERCHANT_REWARD_PANEL{"mapMerchantRewardPanel"};

} // namespace OpenPanelEvent
