/*
 * Turns events that ask for a panel or an alert into panels on the screen. The constructor listens
 * for each name in two lists; when such an event arrives, makePanel builds the panel and optionsOf
 * translates the event into options for the PopUpManager. A static registry, filled through add
 * and addExample, tells how a panel is built and which examples it has. A name without an entry
 * there gets a PlainPanel instead. Opening by name also goes through the dispatcher, so it takes
 * the same path as a request from the game.
 */
#include "controller/EventsMap.h"

#include "controller/Context.h"
#include "display/Stage.h"
#include "ui/Panel.h"
#include "view/panels/PlainPanel.h"

#include <algorithm>
#include <tuple>

namespace {

// A tuple and not an array, because the names can differ in type: each carries the type of its own
// event. An alert that is not in this list gets no listener and is not among names().
constexpr std::tuple ALERTS{OpenAlertEvent::AWARD_COIN_ALERT,        OpenAlertEvent::EXIT_GAME_ALERT,
                            OpenAlertEvent::LEVEL_GOAL_ALERT,        OpenAlertEvent::NO_CURRENCY_ALERT,
                            OpenAlertEvent::NO_LIVES_ALERT,          OpenAlertEvent::NO_ENERGY_ALERT,
                            OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, OpenAlertEvent::OUT_OF_TIME_ALERT,
                            OpenAlertEvent::OUT_OF_CHEST_TIME_ALERT, OpenAlertEvent::OUT_OF_MOVES_ALERT,
                            OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, OpenAlertEvent::HELPER_UNLOCKED_ALERT,
                            OpenAlertEvent::PAUSED_GAME_ALERT,       OpenAlertEvent::UPDATE_APP_ALERT,
                            OpenAlertEvent::OFFLINE_ALERT,           OpenAlertEvent::INFO_ALERT,
                            OpenAlertEvent::MESSAGE_ALERT,           OpenAlertEvent::CONNECT_ALERT,
                            OpenAlertEvent::SERVER_ERROR_ALERT};
// Must hold each panel that is to be opened by an event, as the constructor goes only through this
// list and ALERTS. The order here is also the order in names(), after the alerts.
constexpr std::tuple PANELS{OpenPanelEvent::PURCHASE_PANEL,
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

/// Calls the function with each name.
template <class Names>
void forEach(const Names& names, auto&& function)
{
    // The fold over the comma operator calls the function from left to right, once for each
    // element, and can't stop early.
    std::apply([&function](const auto&... name) { (function(name), ...); }, names);
}

// The type of the event chooses between the two overloads: OpenAlert comes here, OpenPanel goes to
// the one below, which also passes on lockBackground and durations.
template <class Init>
PanelOptions optionsOf(std::string_view name, const OpenAlert<Init>& event)
{
    const bool isAboveAll = name == OpenAlertEvent::SERVER_ERROR_ALERT.name; // also above the loading curtain
    // Only the server error alert gets the stage as its holder; for the others it stays null.
    return {.transition = PopUpManager::panelSlideBottom(),
            .initObj = event.initObj,
            .offsets = event.offset,
            .centerOnScreen = event.centerOnScreen,
            .fitToScreen = event.fitToScreen,
            .holder = isAboveAll ? &Context::stage() : nullptr};
}

template <class Init>
PanelOptions optionsOf(std::string_view name, const OpenPanel<Init>& event)
{
    // These two panels appear without sliding; all other panels slide in from the bottom.
    const bool appearsInPlace =
        name == OpenPanelEvent::PURCHASE_PANEL.name || name == OpenPanelEvent::MAP_MERCHANT_REWARD_PANEL.name;
    return {.transition = appearsInPlace ? PopUpManager::panelNoSlide() : PopUpManager::panelSlideBottom(),
            .initObj = event.initObj,
            .offsets = event.offset,
            .centerOnScreen = event.centerOnScreen,
            .fitToScreen = event.fitToScreen,
            .lockBackground = event.lockBackground,
            .durations = event.durations};
}

} // namespace

/// A panel that is built, and the examples of what it is opened with.
struct EventsMap::Entry {
    struct Shown {
        State state;
        std::function<void(EventSender&)> open;
    };
    // Called anew for each opening, so it has to return a panel that can be shown at once.
    std::function<Ref<Panel>()> make;
    // The order matters: the first example is the one that opens when none is named.
    std::vector<Shown> examples;
};

EventsMap::EventsMap(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    // A template, because each element of the lists has its own event type E, which is deduced
    // from the name. The inner function copies the name, as it runs long after this loop has
    // ended.
    const auto route = [this]<class E>(EventType<E> type) {
        _dispatcher.addListener<E>(type, *this, [type](const E& event) {
            PopUpManager::current().createPanel(makePanel(type.name), optionsOf(type.name, event));
        });
    };
    forEach(ALERTS, route);
    forEach(PANELS, route);
}

std::vector<std::string_view> EventsMap::names()
{
    std::vector<std::string_view> all;
    const auto add = [&all](const auto& type) { all.push_back(type.name); };
    forEach(ALERTS, add);
    forEach(PANELS, add);
    return all;
}

std::vector<EventsMap::State> EventsMap::examples(std::string_view name)
{
    std::vector<State> all;
    // Asking first matters, because entries()[name] would add an empty entry for an unknown name,
    // and isBuilt would then be true for it.
    if (isBuilt(name))
        for (const Entry::Shown& example : entries()[name].examples)
            all.push_back(example.state);
    return all;
}

// A registered name opens through one of its examples; any other name is looked up in the two
// lists and sent without data of its own, and then the example's name is ignored.
bool EventsMap::open(std::string_view name, std::string_view example)
{
    if (isBuilt(name)) {
        const auto& examples = entries()[name].examples;
        // With the examples "won" and "lost", an empty name gives "won" and "lost" gives the
        // second. If two have the same name, the first is taken.
        const auto shown =
            example.empty() ? examples.begin()
                            : std::ranges::find(examples, example,
                                                [](const auto& each) -> std::string_view { return each.state.name; });
        // Reached for an unknown example and also for a panel that has none at all, since begin
        // and end are then equal.
        if (shown == examples.end())
            return false;
        // The true that follows tells that the example was run, not that a panel is visible.
        shown->open(_dispatcher);
        return true;
    }
    bool isFound = false;
    // Runs for each name in both lists, as forEach can't be left early; those that don't match
    // return without sending.
    const auto openPlain = [&]<class E>(EventType<E> type) {
        if (type.name != name)
            return;
        isFound = true;
        _dispatcher.send(type);
    };
    forEach(ALERTS, openPlain);
    forEach(PANELS, openPlain);
    return isFound;
}

std::map<std::string_view, EventsMap::Entry>& EventsMap::entries()
{
    // Made at the first call, so that static objects in other files can register panels whatever
    // the order in which they are initialized. The keys are only views, so the text of each name
    // has to live as long as the map.
    static std::map<std::string_view, Entry> all;
    return all;
}

bool EventsMap::isBuilt(std::string_view name)
{
    return entries().contains(name);
}

void EventsMap::add(std::string_view name, std::function<Ref<Panel>()> make)
{
    // A second call for the same name replaces the way it is built but keeps its examples.
    entries()[name].make = std::move(make);
}

void EventsMap::addExample(std::string_view name, const State& state, std::function<void(EventSender&)> open)
{
    // Creates the entry if there is none. Such an entry already counts as built, so add has to
    // supply its make before a panel is made: calling an empty std::function throws.
    entries()[name].examples.push_back({state, std::move(open)});
}

Ref<Panel> EventsMap::makePanel(std::string_view name)
{
    const Ref<Panel> panel = isBuilt(name) ? entries()[name].make() : Ref<Panel>(make<PlainPanel>(std::string(name)));
    // Set here for built and plain panels alike, so that both carry the name that close later
    // passes to getPanel.
    panel->name = name;
    return panel;
}

void EventsMap::close(std::string_view name)
{
    PopUpManager& popUps = PopUpManager::current();
    // Closing a panel that is not open does nothing.
    if (Panel* panel = popUps.getPanel(name))
        popUps.closePanel(panel);
}
