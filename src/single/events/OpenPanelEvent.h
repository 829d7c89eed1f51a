#pragma once

#include "display/Geometry.h"
#include "event/EventSender.h"
#include "vos/InitObject.h"

#include <optional>
#include <vector>

/// A wish of any part of the game to open a panel, by name. `EventsMap` knows the panels behind the names.
struct OpenPanelEvent {
    static constexpr EventType<OpenPanelEvent> PURCHASE_PANEL{"purchasePanel"};
    static constexpr EventType<OpenPanelEvent> SALE_PANEL{"salePanel"};
    static constexpr EventType<OpenPanelEvent> DEAL_SUBSCRIPTION_PANEL{"dealSubscriptionPanel"};
    static constexpr EventType<OpenPanelEvent> DEAL_SUBSCRIPTION_INFO_PANEL{"dealSubscriptionInfoPanel"};
    static constexpr EventType<OpenPanelEvent> DEALS_PANEL{"dealsPanel"};
    static constexpr EventType<OpenPanelEvent> PROGRESSIVE_SALE_PANEL{"progressiveSalePanel"};
    static constexpr EventType<OpenPanelEvent> CROSS_PROMOTION_PANEL{"crossPromotionPanel"};
    static constexpr EventType<OpenPanelEvent> DAILY_BONUS_PANEL{"dailyBonusPanel"};
    static constexpr EventType<OpenPanelEvent> STORY_PANEL{"storyPanel"};
    static constexpr EventType<OpenPanelEvent> GIFTS_PANEL{"giftsPanel"};
    static constexpr EventType<OpenPanelEvent> LIKE_PANEL{"likePanel"};
    static constexpr EventType<OpenPanelEvent> SHARE_PANEL{"sharePanel"};
    static constexpr EventType<OpenPanelEvent> RATE_PANEL{"ratePanel"};
    static constexpr EventType<OpenPanelEvent> PERMANENT_HELPER_PANEL{"permanentHelperPanel"};
    static constexpr EventType<OpenPanelEvent> PASSED_FRIEND_PANEL{"passedFriendPanel"};
    static constexpr EventType<OpenPanelEvent> INVITE_FRIENDS_PANEL{"inviteFriendsPanel"};
    static constexpr EventType<OpenPanelEvent> SEND_LIVES_PANEL{"sendLivesPanel"};
    static constexpr EventType<OpenPanelEvent> LEVEL_START_PANEL{"levelStarPanel"};
    static constexpr EventType<OpenPanelEvent> LEVEL_END_PANEL{"levelEndPanel"};
    static constexpr EventType<OpenPanelEvent> EGL_LEVEL_START_PANEL{"eglLevelStartPanel"};
    static constexpr EventType<OpenPanelEvent> LIVE_OPS_LEVEL_START_PANEL{"liveOpsLevelStartPanel"};
    static constexpr EventType<OpenPanelEvent> LIVE_OPS_EVENT_START_PANEL{"liveOpsEventStartPanel"};
    static constexpr EventType<OpenPanelEvent> LIVE_OPS_EVENT_WIN_PANEL{"LiveOpsEventWinPanel"};
    static constexpr EventType<OpenPanelEvent> LIVE_OPS_EVENT_FAIL_PANEL{"liveOpsEventFailPanel"};
    static constexpr EventType<OpenPanelEvent> LIVE_OPS_REWARD_PANEL{"liveOpRewardPanel"};
    static constexpr EventType<OpenPanelEvent> LOCALES_PANEL{"localesPanel"};
    static constexpr EventType<OpenPanelEvent> GATE_UNLOCK_PANEL{"unlockPanel"};
    static constexpr EventType<OpenPanelEvent> POI_UNLOCK_PANEL{"unlockPoiPanel"};
    static constexpr EventType<OpenPanelEvent> FIND_POI_ITEM_PANEL{"findPoiItemPanel"};
    static constexpr EventType<OpenPanelEvent> POI_START_PANEL{"poiStartPanel"};
    static constexpr EventType<OpenPanelEvent> POI_END_PANEL{"poiEndPanel"};
    static constexpr EventType<OpenPanelEvent> POI_COMPLETE_PANEL{"poiCompletePanel"};
    static constexpr EventType<OpenPanelEvent> CHESTS_PANEL{"chestsPanel"};
    static constexpr EventType<OpenPanelEvent> CHESTS_POI_PANEL{"chestsPoiPanel"};
    static constexpr EventType<OpenPanelEvent> MAP_CHESTS_PANEL{"mapChestsPanel"};
    static constexpr EventType<OpenPanelEvent> PROFILE_PANEL{"profilePanel"};
    static constexpr EventType<OpenPanelEvent> TUTORIAL_PANEL{"tutorialPanel"};
    static constexpr EventType<OpenPanelEvent> FB_CONNECTING_PANEL{"fbConnectingPanel"};
    static constexpr EventType<OpenPanelEvent> CONFIRM_BUY_HELPER_PANEL{"confirmBuyHelperPanel"};
    static constexpr EventType<OpenPanelEvent> CONFIRM_BUY_ITEM_PANEL{"confirmBuyItemPanel"};
    static constexpr EventType<OpenPanelEvent> WELCOME_PANEL{"welcomePanel"};
    static constexpr EventType<OpenPanelEvent> LOGOUT_PANEL{"logoutPanel"};
    static constexpr EventType<OpenPanelEvent> PERMISSIONS_PANEL{"permissionsPanel"};
    static constexpr EventType<OpenPanelEvent> FLYING_ITEMS_PANEL{"flyingItemsPanelPanel"};
    static constexpr EventType<OpenPanelEvent> MAP_CHARACTER_PANEL{"mapCharacterPanelPanel"};
    static constexpr EventType<OpenPanelEvent> TREASURE_REWARD_PANEL{"treasureRewardPanel"};
    static constexpr EventType<OpenPanelEvent> MAP_MERCHANT_PANEL{"mapMerchantPanel"};
    static constexpr EventType<OpenPanelEvent> TEST_PANEL{"testPanel"};
    static constexpr EventType<OpenPanelEvent> MAP_MERCHANT_FAIL{"mapMerchantFail"};
    static constexpr EventType<OpenPanelEvent> MAP_MERCHANT_WIN{"mapMerchantWin"};
    static constexpr EventType<OpenPanelEvent> MAP_MERCHANT_REWARD_PANEL{"mapMerchantRewardPanel"};

    InitObject initObj = {};
    std::optional<Point> offset = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;
    bool lockBackground = true;
    std::vector<double> durations = {}; // opening, closing, in seconds
};
