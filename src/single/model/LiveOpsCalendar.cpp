#include "model/LiveOpsCalendar.h"

#include "events/ClockEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/MapMerchantModel.h"
#include "model/UserModel.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "tween/Tween.h"
#include "ui/Panel.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"

#include <algorithm>

namespace {

constexpr int SECONDS_PER_HOUR = 3600, SECONDS_PER_DAY = 24 * SECONDS_PER_HOUR, SECONDS_PER_WEEK = 7 * SECONDS_PER_DAY;

/// The order of the events' panels, by type. The merchant's panel comes last, because the next panel would cover the
/// parcels that fall onto the map.
int eventTypeOrder(const LiveOpVO& op)
{
    return op.isRegular() ? 0 : op.isTraining() ? 1 : 2;
}

/// Closes a panel if it is open and `test` accepts the values that it was opened with.
template <class Open, class Test>
void closePanelIf(const EventType<Open>& type, Test test)
{
    const Panel* panel = PopUpManager::current().getPanel(type.name);
    if (panel && test(panel->initObj.as<decltype(Open::initObj)>()))
        EventsMap::close(type.name);
}

} // namespace

LiveOpsCalendar::LiveOpsCalendar(EventSender& dispatcher) : dispatcher(dispatcher), _pictures(dispatcher)
{
    listen(dispatcher, LiveOpsEvent::PICTURES_LOADED, &LiveOpsCalendar::onPicturesLoaded);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &LiveOpsCalendar::removeTimedOutEvents);
    listen(dispatcher, LiveOpsEvent::CHECK_NEW_EVENTS, &LiveOpsCalendar::checkEventProgress);
}

void LiveOpsCalendar::loadData(const Value& source)
{
    if (!source.has("liveOps"))
        return;
    _allOps.clear();
    _activeOps.clear();
    _joiningEventIds.clear();
    const Value records = source["liveOps"];
    for (const Value& record : records.items())
        if (const auto op = make<LiveOpVO>(record); op->levelCount() > 0)
            addEvent(op);
    restoreUnseenPanels();
    std::ranges::sort(_allOps, {}, [](const Ref<LiveOpVO>& op) { return eventTypeOrder(*op); });
    onEventsLoaded();
    updateActiveOps();
    Ops shown;
    std::ranges::copy_if(_allOps, std::back_inserter(shown),
                         [](const Ref<LiveOpVO>& op) { return !op->isEndPanelSeen(); });
    _pictures.load(shown);
    if (_hasReachedMap)
        checkEventProgress();
}

/// Restores from the device which panels the player has still to see, because the server does not know that.
void LiveOpsCalendar::restoreUnseenPanels()
{
    const std::string player = UserModel::userId();
    if (std::exchange(_playerId, player) != player)
        _shownIntros.clear();
    const Value stored = StorageManager::current().getUserData()["liveOps"];
    for (const Value& known : stored.items())
        if (LiveOpVO* op = getOpByEventId(static_cast<int>(known["event_id"].integer()))) {
            op->showIntro = known["showIntro"] && !op->isEndPanelSeen();
            op->showEnd = op->ack && known["showEnd"];
        }
}

/// Adds an event. Only one event of each category can run at a time, and no other can be joined meanwhile.
void LiveOpsCalendar::addEvent(const Ref<LiveOpVO>& op)
{
    const bool isStarted = op->isActiveStarted(), isAvailable = op->isActiveAvailable();
    for (size_t i = _allOps.size(); i-- > 0;) {
        const LiveOpVO& other = *_allOps[i];
        if (other.category != op->category)
            continue;
        if (other.isActiveStarted() && (isStarted || isAvailable))
            return;
        if (other.isActiveAvailable() && isStarted)
            _allOps.erase(_allOps.begin() + static_cast<std::ptrdiff_t>(i));
    }
    _allOps.push_back(op);
}

void LiveOpsCalendar::updateActiveOps()
{
    _activeOps = getActiveOpsByType();
    updateSO();
}

void LiveOpsCalendar::updateSO() const
{
    const Value records = Value::list();
    for (const Ref<LiveOpVO>& op : _allOps)
        records.add(op->toObject());
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("liveOps", records);
    storage.flushData();
}

LiveOpsCalendar::Ops LiveOpsCalendar::getOpsByType(std::string_view type) const
{
    Ops found;
    std::ranges::copy_if(_allOps, std::back_inserter(found), [&](const auto& op) { return isOfType(*op, type); });
    return found;
}

LiveOpsCalendar::Ops LiveOpsCalendar::getActiveOpsByType(std::string_view type) const
{
    Ops found;
    for (const Ref<LiveOpVO>& op : _allOps)
        // the merchant's event (`isCounter`) has no map of its own
        if (isOfType(*op, type) && (op->isActiveAvailable() || op->isActiveStarted()) &&
            (Context::isOnline() || op->isCounter() || LiveOpsPictures::isMapOnDevice(*op)))
            found.push_back(op);
    return found;
}

LiveOpsCalendar::Ops LiveOpsCalendar::getInactiveOpsByType(std::string_view type) const
{
    Ops found;
    for (const Ref<LiveOpVO>& op : _allOps)
        if (isOfType(*op, type) && (op->isInactiveStarted() || op->showEnd || op->showIntro))
            found.push_back(op);
    return found;
}

LiveOpVO* LiveOpsCalendar::getOpByEventId(int eventId) const
{
    const auto found = std::ranges::find(_allOps, eventId, [](const Ref<LiveOpVO>& op) { return op->event_id; });
    return found == _allOps.end() ? nullptr : found->get();
}

std::string LiveOpsCalendar::formatTime(int64_t seconds)
{
    constexpr std::pair<int, const char*> TIME_UNITS[] = {
        {SECONDS_PER_WEEK, "week"}, {SECONDS_PER_DAY, "day"}, {SECONDS_PER_HOUR, "hour"}};
    if (seconds <= 0)
        return "0";
    // exactly two days are shown as "47 hours" at once, not only a second later
    const int64_t most = seconds > SECONDS_PER_HOUR ? seconds - 1 : seconds;
    for (const auto& [length, name] : TIME_UNITS)
        if (const int64_t count = most / length; count > 1 || (count == 1 && length == SECONDS_PER_HOUR))
            return LangManager::current().getLang(std::string("panel_allsales_") + name + (count == 1 ? "" : "s"),
                                                  count);
    return StringUtil::formatTime(static_cast<double>(seconds));
}

void LiveOpsCalendar::removeTimedOutEvents()
{
    if (_activeOps.empty() || ScreensManager::current().isChanging())
        return;
    for (const Ref<LiveOpVO>& op : Ops(_activeOps)) {
        if (!op->isInactiveStarted())
            continue;
        std::erase(_activeOps, op);
        if (isEndPanelDue(*op)) // otherwise `checkEventProgress` reports the end
            sendStat(op->event_id, "end", false);
        if (canShowEndPanel(op->event_id))
            showTimeOutPanel(op->event_id);
    }
    dispatcher.send(LiveOpsEvent::UPDATE_TIME);
}

/// Whether the player can be told now that an event has ended: not during a level. On the map of a live event, only the
/// end of that event is told.
bool LiveOpsCalendar::canShowEndPanel(int eventId) const
{
    const std::string& screen = ScreensManager::current().currentScreenName();
    if (screen == ScreensMap::LIVE_OP_MAP_SCREEN)
        return isOpened(eventId);
    return screen != ScreensMap::GAME_SCREEN && screen != ScreensMap::START_SCREEN;
}

/// Closes all panels that start a level of the event or sell energy for it, then opens the panel for its end. A store
/// that was opened for lives stays open, because lives are useful in other levels, too.
void LiveOpsCalendar::showTimeOutPanel(int eventId)
{
    closePanelIf(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL,
                 [eventId](const LiveOpInit& init) { return init.eventId == eventId; });
    EventsMap::close(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name);
    EventsMap::close(OpenAlertEvent::NO_ENERGY_ALERT.name);
    if (isOpened(eventId))
        EventsMap::close(OpenAlertEvent::NO_LIVES_ALERT.name);
    const auto isForEnergy = [](const auto& init) {
        return init.pendingAction && init.pendingAction->purchase.name == HelpersModel::REFILL_ENERGY;
    };
    closePanelIf(OpenPanelEvent::CONFIRM_BUY_HELPER_PANEL,
                 [](const ConfirmBuyInit& init) { return init.name == HelpersModel::REFILL_ENERGY; });
    closePanelIf(OpenAlertEvent::NO_CURRENCY_ALERT, isForEnergy);
    closePanelIf(OpenPanelEvent::PURCHASE_PANEL, isForEnergy);
    MapQueue::current().showPanelWhenIdle(
        [this, eventId] {
            const LiveOpVO* op = getOpByEventId(eventId);
            return op && !op->isEndPanelSeen();
        },
        [this, eventId] { failPanelOpener (*getOpByEventId(eventId))(); });
}

void LiveOpsCalendar::openFailPanel(const LiveOpVO& op) const
{
    if (!op.isEndPanelSeen())
        failPanelOpener(op)();
}

void LiveOpsCalendar::checkEventProgress()
{
    onMapReached();
    bool hasEnded = false;
    for (const Ref<LiveOpVO>& op : _allOps)
        if (op->isInactiveStarted()) {
            const bool hasFarewell = isEndPanelDue(*op); // the event ends with a panel, which also reports the end
            if (!hasFarewell && op->isCounter())
                MapMerchantModel::current().sentFailStats();
            else if (!hasFarewell)
                sendStat(op->event_id, "end", false);
            liveOpsAckEvent(op->event_id, hasFarewell);
            hasEnded = true;
        }
    if (hasEnded) {
        MapMerchantModel::current().loadData(); // the merchant's event may have ended
        ServiceCaller::current().executePostCalls();
    }
    joinAllEvents();
}

void LiveOpsCalendar::joinAllEvents()
{
    for (const Ref<LiveOpVO>& op : Ops(_allOps)) {
        resetStageIfRequested(*op);
        liveOpsStartEvent(op->event_id);
    }
}

void LiveOpsCalendar::onPicturesLoaded()
{
    if (_hasReachedMap)
        joinAllEvents();
}

void LiveOpsCalendar::resetStageIfRequested(LiveOpVO& op)
{
    if (!op.isTraining())
        return;
    for (const LiveOpLevelVO& level : op.levels())
        if (const Value cell = op.findLevelProgress(level.id);
            cell[LiveOpVO::RESET_INDEX].integer() == LiveOpVO::RESET_NO) {
            cell.set(LiveOpVO::RESET_INDEX, 0);
            op.resetCurrentStage();
            CallsMap::current().liveOpsSaveData(op.event_id, level.id, false, false);
        }
}

/// The player's time begins with joining, so all pictures of the event must be on the device. The merchant's pictures
/// are part of the game, but enough levels must be left for all parcels. Only one event of each category, and one
/// merchant, can run at a time.
bool LiveOpsCalendar::canJoin(const LiveOpVO& op) const
{
    const auto isInTheWay = [&](const Ref<LiveOpVO>& other) {
        return (other->category == op.category || (other->isCounter() && op.isCounter())) &&
               (_joiningEventIds.contains(other->event_id) || (other->optin && !other->completed && !other->ack));
    };
    if (op.optin || std::ranges::any_of(_allOps, isInTheWay))
        return false;
    return op.isCounter() ? MapMerchantModel::current().farFromTheEndLevel()
                          : LiveOpsPictures::areLoaded(op) && LiveOpsPictures::isMapOnDevice(op) &&
                                LangManager::current().hasText(op.titleKey());
}

void LiveOpsCalendar::liveOpsStartEvent(int eventId)
{
    const LiveOpVO* op = getOpByEventId(eventId);
    if (!op || !canJoin(*op))
        return;
    _joiningEventIds.insert(eventId);
    CallsMap::current().liveOpsStartEvent(*this, eventId, [this, eventId](const Value& answer) {
        _joiningEventIds.erase(eventId);
        if (answer.equalsLoosely(true))
            onEventJoined(eventId);
    });
}

void LiveOpsCalendar::onEventJoined(int eventId)
{
    LiveOpVO* op = getOpByEventId(eventId);
    if (!op || op->optin)
        return;
    op->optin = op->showIntro = true;
    op->event_start = ServerClock::current().now();
    op->event_end = op->endTimeForPlayer();
    if (op->isCounter())
        MapMerchantModel::current().startMerchant();
    updateSO();
    sendStat(eventId, "start");
    queueIntroPanel(eventId);
}

bool LiveOpsCalendar::isIntroPanelDue(const LiveOpVO& op) const
{
    const MapMerchantModel& merchant = MapMerchantModel::current();
    return op.showIntro && !wasShown(op.event_id) &&
           (!op.isCounter() || (merchant.farFromTheEndLevel() && merchant.shouldShowStartPanel()));
}

void LiveOpsCalendar::queueIntroPanel(int eventId) const
{
    if (ScreensManager::current().currentScreenName() != ScreensMap::MAP_SCREEN)
        return; // the map does this when it opens
    MapQueue::current().showPanelWhenIdle(
        [this, eventId] {
            const LiveOpVO* op = getOpByEventId(eventId);
            return op && isIntroPanelDue(*op);
        },
        [this, eventId] { startPanelOpener (*getOpByEventId(eventId))(); });
}

void LiveOpsCalendar::liveOpsAckEvent(int eventId, bool postpone)
{
    LiveOpVO* op = getOpByEventId(eventId);
    if (!op)
        return;
    if (!std::exchange(op->ack, true))
        CallsMap::current().liveOpsAckEvent(eventId, postpone);
    op->showEnd = postpone;
    updateSO();
}

void LiveOpsCalendar::liveOpsStartLevel(int eventId, int eventStep) const
{
    CallsMap::current().liveOpsStartLevel(eventId, eventStep);
    updateSO();
}

void LiveOpsCalendar::liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu) const
{
    CallsMap::current().liveOpsSaveData(eventId, eventStep, isWon, isFuuu);
    updateSO();
}

StatsContext::SpecialEvent LiveOpsCalendar::eventStatsOf(const LiveOpVO& op) const
{
    return {.type = op.category,
            .id = std::to_string(op.event_id),
            .endTime = op.event_end,
            .levels = op.levelCount(),
            .levelsLeft = numLevelsLeft(op),
            .setNo = op.tier};
}

void LiveOpsCalendar::sendStat(int eventId, const std::string& action, const Value& completed) const
{
    const LiveOpVO* op = getOpByEventId(eventId);
    if (op && !op->isCounter())
        StatsController::current().liveOpsSpecialEventsStat(action, completed, eventStatsOf(*op));
}

template <class Panel>
void LiveOpsCalendar::openPanel(const Panel& panel, const LiveOpInit& init) const
{
    if (const LiveOpVO* op = getOpByEventId(init.eventId); op && LiveOpsPictures::areLoaded(*op))
        dispatcher.send(panel, {.initObj = init});
}

std::function<void()> LiveOpsCalendar::startPanelOpener(const LiveOpVO& op) const
{
    return [this, id = op.event_id] {
        const LiveOpVO* event = getOpByEventId(id);
        if (!event || !event->isActiveStarted()) // the event has ended before the panel could open
            return;
        if (event->isCounter())
            dispatcher.send(OpenPanelEvent::MAP_MERCHANT_PANEL);
        else
            openPanel(OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL, {id});
    };
}

/// There is no panel while the merchant still has a parcel for the player.
std::function<void()> LiveOpsCalendar::failPanelOpener(const LiveOpVO& op) const
{
    return [this, id = op.event_id] {
        const LiveOpVO* event = getOpByEventId(id);
        if (!event || (event->isCounter() && MapMerchantModel::current().waitingReward()))
            return;
        if (!isEndPanelDue(*event)) // ends the event without a panel
            dispatcher.send(LiveOpsEvent::CHECK_NEW_EVENTS);
        else if (event->isCounter())
            dispatcher.send(OpenPanelEvent::MAP_MERCHANT_FAIL, {.initObj = {.event_id = id}});
        else
            openPanel(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL, {id});
    };
}

/// Whether the player is told that the event has ended: not if the player has never seen the event, or if it ended
/// weeks ago. On the event's own map always, because the panel leads back to the world map.
bool LiveOpsCalendar::isEndPanelDue(const LiveOpVO& op) const
{
    constexpr int END_PANEL_EXPIRY_SECONDS = 2 * SECONDS_PER_WEEK;
    const bool isKnown = !op.showIntro || op.progress.size() > 0;
    return isOpened(op.event_id) ||
           (isKnown && ServerClock::current().now() - op.endTimeForPlayer() < END_PANEL_EXPIRY_SECONDS);
}

std::function<void()> LiveOpsCalendar::winPanelOpener(const LiveOpVO& op, bool showsChest) const
{
    return [this, id = op.event_id, showsChest] {
        openPanel(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL, {.eventId = id, .hasUnopenedChest = showsChest});
    };
}

std::vector<std::function<void()>> LiveOpsCalendar::getStartEvents(bool opensChest) const
{
    std::vector<std::function<void()>> ends, reminders, intros;
    for (const Ref<LiveOpVO>& op : _allOps) {
        if (op->showIntro && op->isActiveStarted()) {
            if (isIntroPanelDue(*op))
                intros.push_back(startPanelOpener(*op));
        } else if (op->isActiveStarted())
            reminders.insert(reminders.end(), static_cast<size_t>(countDueReminders(*op)), startPanelOpener(*op));
        else if (op->isVictoryUnseen())
            ends.insert(ends.begin(), winPanelOpener(*op, !opensChest));
        else if (op->showEnd || op->isInactiveStarted())
            ends.insert(ends.begin(), failPanelOpener(*op));
    }
    for (const auto& more : {reminders, intros})
        ends.insert(ends.end(), more.begin(), more.end());
    return ends;
}

/// How many reminders of a running event are due: one for each condition in the game data that is met.
int LiveOpsCalendar::countDueReminders(const LiveOpVO& op) const
{
    if (wasShown(op.event_id))
        return 0;
    const int level = op.maxCompletedLevel() + (op.isCounter() ? 0 : 1);
    const auto isIn = [](double number, const Value& range) {
        return MathUtil::inFullRangeArray(number, fromValue<std::vector<double>>(range));
    };
    int count = 0;
    for (const Value& rule : _reminderRules.items()) {
        const auto categories = fromValue<std::vector<std::string>>(rule["category"]);
        if (std::ranges::find(categories, op.category) == categories.end())
            continue;
        const Value conditions = rule["conditions"];
        count += static_cast<int>(std::ranges::count_if(conditions.items(), [&](const Value& condition) {
            return isIn(level, condition["event_level_range"]) &&
                   isIn(static_cast<double>(ServerClock::current().now() - op.event_start),
                        condition["event_time_elapsed"]) &&
                   isIn(static_cast<double>(op.timeToOut()), condition["event_time_left"]);
        }));
    }
    return count;
}

void LiveOpsCalendar::setIntroWasShown(int eventId)
{
    LiveOpVO* op = getOpByEventId(eventId);
    if (!op)
        return;
    op->showIntro = false;
    _shownIntros.insert(eventId);
    updateSO();
}
