#include "controller/EventsMap.h"

#include "controller/Context.h"
#include "display/Stage.h"
#include "ui/Panel.h"
#include "view/panels/PlainPanel.h"

#include <algorithm>

namespace {

constexpr EventType<OpenAlertEvent> ALERTS[] = {
    OpenAlertEvent::AWARD_COIN_ALERT,        OpenAlertEvent::EXIT_GAME_ALERT,
    OpenAlertEvent::LEVEL_GOAL_ALERT,        OpenAlertEvent::NO_CURRENCY_ALERT,
    OpenAlertEvent::NO_LIVES_ALERT,          OpenAlertEvent::NO_ENERGY_ALERT,
    OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, OpenAlertEvent::OUT_OF_TIME_ALERT,
    OpenAlertEvent::OUT_OF_CHEST_TIME_ALERT, OpenAlertEvent::OUT_OF_MOVES_ALERT,
    OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, OpenAlertEvent::HELPER_UNLOCKED_ALERT,
    OpenAlertEvent::PAUSED_GAME_ALERT,       OpenAlertEvent::UPDATE_APP_ALERT,
    OpenAlertEvent::OFFLINE_ALERT,           OpenAlertEvent::INFO_ALERT,
    OpenAlertEvent::MESSAGE_ALERT,           OpenAlertEvent::CONNECT_ALERT,
    OpenAlertEvent::SERVER_ERROR_ALERT};
constexpr EventType<OpenPanelEvent> PANELS[] = {OpenPanelEvent::PURCHASE_PANEL,
                                                OpenPanelEvent::SALE_PANEL,
                                                OpenPanelEvent::DEAL_SUBSCRIPTION_PANEL,
                                                OpenPanelEvent::DEAL_SUBSCRIPTION_INFO_PANEL,
                                                OpenPanelEvent::DEALS_PANEL,
                                                OpenPanelEvent::PROGRESSIVE_SALE_PANEL,
                                                OpenPanelEvent::CROSS_PROMOTION_PANEL,
                                                OpenPanelEvent::DAILY_BONUS_PANEL,
                                                OpenPanelEvent::STORY_PANEL,
                                                OpenPanelEvent::GIFTS_PANEL,
                                                OpenPanelEvent::LIKE_PANEL,
                                                OpenPanelEvent::SHARE_PANEL,
                                                OpenPanelEvent::RATE_PANEL,
                                                OpenPanelEvent::PERMANENT_HELPER_PANEL,
                                                OpenPanelEvent::PASSED_FRIEND_PANEL,
                                                OpenPanelEvent::INVITE_FRIENDS_PANEL,
                                                OpenPanelEvent::SEND_LIVES_PANEL,
                                                OpenPanelEvent::LEVEL_START_PANEL,
                                                OpenPanelEvent::LEVEL_END_PANEL,
                                                OpenPanelEvent::EGL_LEVEL_START_PANEL,
                                                OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL,
                                                OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL,
                                                OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL,
                                                OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL,
                                                OpenPanelEvent::LIVE_OPS_REWARD_PANEL,
                                                OpenPanelEvent::LOCALES_PANEL,
                                                OpenPanelEvent::GATE_UNLOCK_PANEL,
                                                OpenPanelEvent::POI_UNLOCK_PANEL,
                                                OpenPanelEvent::FIND_POI_ITEM_PANEL,
                                                OpenPanelEvent::POI_START_PANEL,
                                                OpenPanelEvent::POI_END_PANEL,
                                                OpenPanelEvent::POI_COMPLETE_PANEL,
                                                OpenPanelEvent::CHESTS_PANEL,
                                                OpenPanelEvent::CHESTS_POI_PANEL,
                                                OpenPanelEvent::MAP_CHESTS_PANEL,
                                                OpenPanelEvent::PROFILE_PANEL,
                                                OpenPanelEvent::TUTORIAL_PANEL,
                                                OpenPanelEvent::FB_CONNECTING_PANEL,
                                                OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL,
                                                OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL,
                                                OpenPanelEvent::WELCOME_PANEL,
                                                OpenPanelEvent::LOGOUT_PANEL,
                                                OpenPanelEvent::PERMISSIONS_PANEL,
                                                OpenPanelEvent::FLYING_ITEMS_PANEL,
                                                OpenPanelEvent::MAP_CHARACTER_PANEL,
                                                OpenPanelEvent::TREASURE_REWARD_PANEL,
                                                OpenPanelEvent::MAP_MERCHANT_PANEL,
                                                OpenPanelEvent::TEST_PANEL,
                                                OpenPanelEvent::MAP_MERCHANT_FAIL,
                                                OpenPanelEvent::MAP_MERCHANT_WIN,
                                                OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL};

/// These come without a way.
bool appearsInPlace(std::string_view name)
{
    return name == OpenPanelEvent::PURCHASE_PANEL.name || name == OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL.name;
}

} // namespace

EventsMap::EventsMap(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    for (const auto type : ALERTS)
        dispatcher.addListener<OpenAlertEvent>(type, *this,
                                               [type](const OpenAlertEvent& event) { openAlert(type, event); });
    for (const auto type : PANELS)
        dispatcher.addListener<OpenPanelEvent>(type, *this,
                                               [type](const OpenPanelEvent& event) { openPanel(type, event); });
}

std::vector<std::string_view> EventsMap::names()
{
    std::vector<std::string_view> all;
    for (const auto type : ALERTS)
        all.push_back(type.name);
    for (const auto type : PANELS)
        all.push_back(type.name);
    return all;
}

bool EventsMap::open(std::string_view name)
{
    const InitObject example = isBuilt(name) ? entries()[name].example : InitObject();
    const auto alert = std::ranges::find(ALERTS, name, &EventType<OpenAlertEvent>::name);
    const auto panel = std::ranges::find(PANELS, name, &EventType<OpenPanelEvent>::name);
    if (alert != std::end(ALERTS))
        _dispatcher.send(*alert, {.initObj = example});
    else if (panel != std::end(PANELS))
        _dispatcher.send(*panel, {.initObj = example});
    return alert != std::end(ALERTS) || panel != std::end(PANELS);
}

std::map<std::string_view, EventsMap::Entry>& EventsMap::entries()
{
    static std::map<std::string_view, Entry> all;
    return all;
}

Ref<Panel> EventsMap::makePanel(std::string_view name)
{
    const Ref<Panel> panel = isBuilt(name) ? entries()[name].make() : Ref<Panel>(make<PlainPanel>(std::string(name)));
    panel->name = name;
    return panel;
}

void EventsMap::close(EventType<OpenPanelEvent> type)
{
    PopUpManager& popUps = PopUpManager::current();
    if (Panel* panel = popUps.getPanel(type.name))
        popUps.closePanel(panel);
}

void EventsMap::openAlert(EventType<OpenAlertEvent> type, const OpenAlertEvent& event)
{
    const bool isAboveAll = type.name == OpenAlertEvent::SERVER_ERROR_ALERT.name; // also above the loading curtain
    PopUpManager::current().createPanel(makePanel(type.name), {.transition = PopUpManager::panelSlideBottom(),
                                                               .initObj = event.initObj,
                                                               .offsets = event.offset,
                                                               .centerOnScreen = event.centerOnScreen,
                                                               .fitToScreen = event.fitToScreen,
                                                               .holder = isAboveAll ? &Context::stage() : nullptr});
}

void EventsMap::openPanel(EventType<OpenPanelEvent> type, const OpenPanelEvent& event)
{
    PopUpManager::current().createPanel(
        makePanel(type.name),
        {.transition = appearsInPlace(type.name) ? PopUpManager::panelNoSlide() : PopUpManager::panelSlideBottom(),
         .initObj = event.initObj,
         .offsets = event.offset,
         .centerOnScreen = event.centerOnScreen,
         .fitToScreen = event.fitToScreen,
         .lockBackground = event.lockBackground,
         .durations = event.durations});
}
