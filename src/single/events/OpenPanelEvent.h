#pragma once

#include "base/Owner.h"
#include "codec/Value.h"
#include "display/Geometry.h"
#include "event/EventSender.h"
#include "events/MapCharacterInit.h"
#include "model/PlayerWish.h"
#include "model/vos/GameEndVO.h"
#include "model/vos/TutorialVO.h"
#include "vos/InitObject.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

class DisplayObject;

/// Opens a panel, with the record that belongs to its name:
///
///     Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {.levelNo = 7}});
template <class Init>
struct OpenPanel {
    Init initObj = {};
    std::optional<Point> offset = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;
    bool lockBackground = true;
    std::vector<double> durations = {}; // opening, closing, in seconds
};

struct LevelInit {
    int levelNo = 0;
};

/// A price to be agreed to.
struct ConfirmBuyInit {
    std::string name = {}; // of the booster or the item
    int cost = 0;
    std::string currency = {};
    std::function<bool()> callback = {}; // buys; the panel closes when that worked
    Ref<PlayerWish> wish = {};           // what the player wants it for
};

struct CrossPromotionInit {
    std::string slot = {}; // "more_games", "out_of_lives" or "in_game"
};

/// A film that brings what its placement tells, and more than that perhaps.
struct FilmInit {
    std::string placement = {};
    std::function<void()> onEarned = {}; // at its end: what it brings besides the awards of its placement
    std::function<void()> onSeen = {};   // that, and closed: the player sees it
};

/// An item that a house needs so many of.
struct FindItemInit {
    std::string item = {};
    int amount = 0;
    int itemOffset = 0;                                         // that flies to the house just now
    std::function<void(const std::string& item)> callBack = {}; // it was bought
    std::function<void(const std::string& item)> onLookForItem = {};
};

struct GateInit {
    int lockNo = 0;
    std::function<void()> callBack = {};
};

struct HelperInit {
    std::string name = {};
};

/// Without either, friends are invited to the game.
struct InviteFriendsInit {
    std::string gift = {}; // a booster's name, or "life": who gets it
    bool askGift = false;  // who is asked for one
};

struct LiveOpInit {
    int eventId = 0;
    bool showsChest = false; // of its last level, which the player has not seen open
};

/// The chest of a live event's level.
struct LiveOpRewardInit {
    std::string clip = {}, bundle = {}; // of the chest
    bool isMirrored = false;
    Weak<DisplayObject> mapChest = {}; // from which it flies
    Value rewards = {};
    std::function<void(double seconds)> callback = {}; // once the player has taken all, which flies for so long
};

/// The choice of a language.
struct LocalesInit {
    std::function<void()> callback = {}; // once one is chosen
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
    std::string permission = {}; // as the social network calls it
};

struct PurchaseInit {
    std::string tab = {};      // "coins", "cash" or "lives"
    Ref<PlayerWish> wish = {}; // what the player came for
};

/// What is told to friends. The first five are keys of texts, with what is filled in, and a picture's name.
struct ShareInit {
    std::string title = {}, subtitle = {}, footer = {};
    Value subtitleParam = {}, footerParam = {};
    std::string picture = {};
    std::string shareType = {}; // see `SharePanel`; it tells which of these counts:
    int level = 0;
    std::string helperId = {};
    int zone = 0;
};

/// The pages of a world's story.
struct StoryInit {
    std::function<void()> callBack = {}; // after the last page
    bool fromButton = false;
    int newPage = 0; // told once it is seen; without one the newest that was told
};

/// The chest of a zone's treasure.
struct TreasureInit {
    int zone = 0;
    int chestLevel = 0;
};

struct TutorialInit {
    TutorialVO step = {};
    std::function<void()> onGone = {}; // once, when it ends
    bool isSilent = false;
};

/// The names of panels. A new one brings its own, in the header of its class, and nobody else is built anew:
///
///     namespace OpenPanelEvent {
///     inline constexpr EventType<OpenPanel<NoInit>> NEWS_PANEL{"newsPanel"};
///     }
namespace OpenPanelEvent {

inline constexpr EventType<OpenPanel<PurchaseInit>> PURCHASE_PANEL{"purchasePanel"};
inline constexpr EventType<OpenPanel<FilmInit>> FILM_PANEL{"filmPanel"};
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
inline constexpr EventType<OpenPanel<NoInit>> LOGOUT_PANEL{"logoutPanel"};
inline constexpr EventType<OpenPanel<PermissionsInit>> PERMISSIONS_PANEL{"permissionsPanel"};
inline constexpr EventType<OpenPanel<TreasureInit>> TREASURE_REWARD_PANEL{"treasureRewardPanel"};
inline constexpr EventType<OpenPanel<LevelInit>> MAP_MERCHANT_PANEL{"mapMerchantPanel"};
inline constexpr EventType<OpenPanel<NoInit>> TEST_PANEL{"testPanel"};
inline constexpr EventType<OpenPanel<MerchantFailInit>> MAP_MERCHANT_FAIL{"mapMerchantFail"};
inline constexpr EventType<OpenPanel<NoInit>> MAP_MERCHANT_WIN{"mapMerchantWin"};
inline constexpr EventType<OpenPanel<LevelInit>> MAP_MERCHANT_REWARD_PANEL{"mapMerchantRewardPanel"};

} // namespace OpenPanelEvent
