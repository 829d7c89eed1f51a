/*
 * Ties one live event at a time to the merchant on the map and remembers just its id, looking the
 * event up afresh for every question. Where his levels lie, which parcels they carry and how far
 * the player has come are calculated from the event's level list, its count of won levels and the
 * player's highest won level. `loadData` chooses the event and may begin it. `startGame` or
 * `resumeGame` then marks the level in play, and `endGame` relies on that mark to count a victory
 * and give a parcel's reward. `removeMerchantLevel` and `onEventTimeOut` let go of the event,
 * after which `checkNewEventAfterFinished` can choose the next one.
 */
#include "model/MapMerchantModel.h"

#include "events/MerchantEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/StatsController.h"
#include "utils/Fields.h"
#include "utils/MathUtil.h"

#include <algorithm>

// The model is looked up inside the callbacks, not here, because this object is created during
// static initialization. The passed values are ignored, since both methods read the live events
// themselves.
static const DataReaders::PlayerReader playerReader{
    DataReaders::MERCHANT, [](const Value&) { MapMerchantModel::current().loadData(); },
    [](const Value&) { MapMerchantModel::current().loadStoredEvent(); }};

namespace {

/// Key in the player's store for the id of the last merchant's event that has begun.
constexpr const char* LAST_STARTED_EVENT_KEY = "merchantEvent";
/// Key in the player's store for the level whose parcel was won and not opened yet.
constexpr const char* UNOPENED_PARCEL_KEY = "unopenedParcel";

int highestWonLevel()
{
    return UserModel::current().maxCompletedLevel();
}

// Levels without rewards are valid too: they are the steps between two parcels.
bool hasParcel(const Value& level)
{
    return level["rewards"].size() > 0;
}

} // namespace

void MapMerchantModel::loadData()
{
    LiveOpVO* event = chooseEvent();
    // The id must be set before the next check, because `isActivated` and `wonLevelCount` find the
    // event through it. It also follows from `isActivated` that `event` is not null there.
    _eventId = event ? std::optional(event->event_id) : std::nullopt;
    // An event begins once, however often the data is loaded: `hasBegun` is true from then on, and
    // a first victory also rules it out.
    if (isActivated() && wonLevelCount() == 0 && !event->hasTimedOut() && !hasBegun(*event))
        beginEvent(*event);
}

/// Earlier versions stored the level after which the merchant came as an item. The number of levels that were won since
/// is calculated from that here.
void MapMerchantModel::loadStoredEvent()
{
    const ItemVO* item = ItemsModel::current().getItem(ItemsModel::MERCHANT_LEVEL);
    if (LiveOpVO* event = chooseEvent(); event && event->optin && item && item->amount > 0 && hasBegun(*event)) {
        // The item's text starts with the level number, up to the first comma. With "40,…" and a
        // highest won level of 45, five levels were served. The minimum keeps the count within the
        // event's levels, and the comparison below lets it rise but not fall.
        const auto start = Value(item->info.substr(0, item->info.find(','))).integer();
        if (const int64_t served = std::min<int64_t>(highestWonLevel() - start, event->levelCount());
            served > event->maxCompletedLevel())
            event->recordLevelVictory(static_cast<int>(served));
    }
    loadData();
}

/// Chooses the event that the player has joined, until its end was shown, or else one that can be joined.
LiveOpVO* MapMerchantModel::chooseEvent() const
{
    const LiveOpsModel::Ops all = LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_COUNTER);
    auto found =
        std::ranges::find_if(all, [](const Ref<LiveOpVO>& event) { return event->optin && !event->isEndPanelSeen(); });
    if (found == all.end())
        found = std::ranges::find_if(all, [](const Ref<LiveOpVO>& event) { return event->isActiveAvailable(); });
    return found == all.end() ? nullptr : found->get();
}

// One id is stored, so an event no longer counts as begun once another one has begun.
bool MapMerchantModel::hasBegun(const LiveOpVO& event)
{
    return StorageManager::current().getUserData()[LAST_STARTED_EVENT_KEY].integer() == event.event_id;
}

void MapMerchantModel::startMerchant()
{
    // Nothing is chosen again while a joined event has already begun, so the current merchant
    // stays.
    const LiveOpVO* event = activeEvent();
    if (!event || !event->optin || !hasBegun(*event))
        loadData();
}

void MapMerchantModel::beginEvent(LiveOpVO& event)
{
    // With too few levels left the merchant stays away. Nothing is stored in this case, so a later
    // `loadData` tries the same event again.
    if (!farFromTheEndLevel(event)) {
        _eventId.reset();
        return;
    }
    if (ItemsModel& items = ItemsModel::current(); items.getAmount(ItemsModel::MERCHANT_LEVEL) > 0)
        items.removeItem(ItemsModel::MERCHANT_LEVEL); // an earlier version has stored this item
    StorageManager::current().getUserData().set(LAST_STARTED_EVENT_KEY, event.event_id);
    StorageManager::current().flushData();
    // Makes `canStartEvent` true until the intro was shown or the event has finished.
    event.showIntro = true;
    StatsController::current().merchantSpecialEventsStat("start", {});
}

void MapMerchantModel::checkNewEventAfterFinished()
{
    loadData();
    if (isActivated())
        LiveOpsModel::current().queueIntroPanel(*_eventId);
    else
        LiveOpsModel::current().liveOpsStartEvent(getEventId());
}

LiveOpVO* MapMerchantModel::activeEvent() const
{
    return _eventId ? LiveOpsModel::current().getOpByEventId(*_eventId) : nullptr;
}

int MapMerchantModel::getEventId() const
{
    // The id alone is not enough: it may still be set when the event can't be found any more, and
    // then this returns 0.
    return activeEvent() ? *_eventId : 0;
}

bool MapMerchantModel::isActivated() const
{
    const LiveOpVO* event = activeEvent();
    return event && event->optin;
}

bool MapMerchantModel::haveFinished() const
{
    // No event counts as finished, so `!haveFinished()` also tells callers that there is an event.
    const LiveOpVO* event = activeEvent();
    return !event || event->ack || event->completed;
}

bool MapMerchantModel::isMerchantFinishedButNotRemoved() const
{
    return isActivated() && !activeEvent()->ack && wonLevelCount() >= totalLevels();
}

bool MapMerchantModel::farFromTheEndLevel() const
{
    const LiveOpVO* event = activeEvent();
    return event && farFromTheEndLevel(*event);
}

bool MapMerchantModel::farFromTheEndLevel(const LiveOpVO& event)
{
    const Value config = Context::config();
    // For example, with 100 won levels, an event of 10 levels and an offset of 5, the highest
    // released level must be at least 115.
    return highestWonLevel() + event.levelCount() + config["MERCHANT_START_MAX_BATCH_OFFSET"].integer() <=
           config["LEVELS_BATCHING"]["maxLevel"].integer();
}

bool MapMerchantModel::shouldShowStartPanel() const
{
    return canStartEvent() || (Context::config()["MERCHANT_SHOW_INTRO_PANEL_AFTER_STARTED"] && !haveFinished());
}

bool MapMerchantModel::willStartMerchantPanel() const
{
    return farFromTheEndLevel() && canStartEvent();
}

bool MapMerchantModel::canStartEvent() const
{
    const LiveOpVO* event = activeEvent();
    return event && event->showIntro && !haveFinished();
}

bool MapMerchantModel::canShowTime() const
{
    const LiveOpVO* event = activeEvent();
    return event && event->optin && !event->ack && event->timeToOut() > 0;
}

std::string MapMerchantModel::getTimeLabel() const
{
    const LiveOpVO* event = activeEvent();
    // Before the player joins, the clock is not running yet, so the full duration is shown.
    return event ? LiveOpsModel::formatTime(event->optin ? event->timeToOut() : event->duration) : "";
}

bool MapMerchantModel::shouldShowDisabled(int level) const
{
    // This tests whether there is an index, not its value, so the merchant's first level with
    // index 0 counts as well.
    return !haveFinished() && isActivated() && indexOfLevel(level);
}

bool MapMerchantModel::showMaskot(int level) const
{
    return level > highestWonLevel() && shouldShowDisabled(level);
}

bool MapMerchantModel::checkTestLevel(int level)
{
    const Value levels = Context::config()["TEST_DISPLAY_MERCHANT_GIFTBOX"];
    return std::ranges::any_of(levels.items(), [level](const Value& each) { return each.integer() == level; });
}

void MapMerchantModel::setIntroWasShown()
{
    if (const LiveOpVO* event = activeEvent())
        LiveOpsModel::current().setIntroWasShown(event->event_id);
}

void MapMerchantModel::dropParcels()
{
    // The call does nothing when it runs; it is kept for `areParcelsFalling`, which is true while
    // it is pending. It is set before the events are sent, so that their listeners already see the
    // parcels as falling.
    _parcelsFallDelay = later(PARCELS_FALL_SECONDS, [] {});
    _dispatcher.send(MerchantEvent::ACCEPT_MERCHANT);
    later(0.3, [this] { _dispatcher.send(MerchantEvent::SHOW_GIFT_ANIM); });
}

Value MapMerchantModel::levels() const
{
    const LiveOpVO* event = activeEvent();
    return event ? event->data["levels"] : Value();
}

int MapMerchantModel::totalLevels() const
{
    return static_cast<int>(levels().size());
}

std::optional<size_t> MapMerchantModel::indexOfLevel(int level) const
{
    // If the merchant came after level 47 and has 10 levels, level 48 gives 0 and level 57 gives
    // 9, while 47 and 58 give none. Without a joined event `merchantLevel` is 0, and low levels
    // would get an index, so callers must check `isActivated` themselves.
    const int place = level - merchantLevel() - 1;
    return place < 0 || place >= totalLevels() ? std::nullopt : std::optional(static_cast<size_t>(place));
}

int MapMerchantModel::isLevelHasReward(int level) const
{
    const auto place = indexOfLevel(level);
    const Value all = levels();
    if (!isActivated() || !place || !hasParcel(all[*place]))
        return 0;
    // The parcel's number is the count of parcels up to and including this level. With parcels on
    // the third and sixth levels, the sixth level gives 2.
    return static_cast<int>(std::ranges::count_if(all.items().first(*place + 1), hasParcel));
}

std::optional<RewardVO> MapMerchantModel::getReward(int index) const
{
    const Value all = levels();
    // `index` goes down at levels with a parcel only, and reaches 0 at the wanted one. An index of
    // 0 becomes negative at the first parcel and never matches, so `getLevelReward` returns none
    // for a level without a parcel.
    for (const Value& level : all.items())
        if (hasParcel(level) && --index == 0)
            return RewardVO::readEntries(level["rewards"]);
    return {};
}

int MapMerchantModel::getGiftLevel(int index) const
{
    // Before the player joins, this predicts the places as if the merchant came now: after level
    // 50, a parcel on his third level would lie at 53.
    int level = isActivated() ? merchantLevel() : highestWonLevel();
    const Value all = levels();
    for (const Value& each : all.items()) {
        ++level;
        if (hasParcel(each) && --index == 0)
            return level;
    }
    return 0;
}

int MapMerchantModel::totalRewards() const
{
    const Value all = levels();
    return isActivated() ? static_cast<int>(std::ranges::count_if(all.items(), hasParcel)) : 0;
}

int MapMerchantModel::wonLevelCount() const
{
    return isActivated() ? activeEvent()->maxCompletedLevel() : 0;
}

int MapMerchantModel::passedRewards() const
{
    if (!isActivated())
        return 0;
    // A finished event without any recorded victory counts all of its parcels as passed.
    if (wonLevelCount() == 0)
        return haveFinished() ? totalRewards() : 0;
    const Value all = levels();
    return static_cast<int>(std::ranges::count_if(all.items().first(static_cast<size_t>(wonLevelCount())), hasParcel));
}

int MapMerchantModel::progress() const
{
    if (!isActivated() || haveFinished())
        return 0;
    // Starts again after every parcel. With parcels on the third and sixth levels and five won
    // levels, the count runs 1, 2, 0, 1, 2, and `progressTotal` gives 3.
    int count = 0;
    const Value all = levels();
    for (const Value& level : all.items().first(static_cast<size_t>(wonLevelCount())))
        count = hasParcel(level) ? 0 : count + 1;
    return count;
}

int MapMerchantModel::progressTotal() const
{
    if (!isActivated() || haveFinished())
        return 0;
    int parcels = passedRewards(), count = 0;
    const Value all = levels();
    for (const Value& level : all.items()) {
        ++count;
        if (!hasParcel(level))
            continue;
        // Skips the parcels that were already won and stops at the next one. If none is left, the
        // loop runs out and the levels after the last parcel are returned.
        if (parcels-- == 0)
            return count;
        count = 0;
    }
    return count;
}

int MapMerchantModel::merchantLevel() const
{
    // A new victory raises both numbers by one, so the result stays the same during the event: 50
    // - 3 and 51 - 4 are both 47.
    return isActivated() ? highestWonLevel() - wonLevelCount() : 0;
}

void MapMerchantModel::resumeGame(int levelNo)
{
    // Any other level resets the mark to 0, so that replaying an old level can't count for the
    // merchant.
    _playedLevel = isActivated() && levelNo > highestWonLevel() && indexOfLevel(levelNo) ? levelNo : 0;
}

void MapMerchantModel::startGame(int levelNo)
{
    resumeGame(levelNo);
    // A marked level has an index and a joined event, so `value()` can't throw here.
    if (_playedLevel > 0)
        LiveOpsModel::current().liveOpsStartLevel(
            getEventId(), static_cast<int>(levels()[indexOfLevel(levelNo).value()]["id"].integer()));
}

/// Counts a victory for the merchant's event, unless the event has ended during the attempt or the level was won
/// before.
void MapMerchantModel::endGame(int levelNo, bool isWon, bool isFuuu)
{
    LiveOpVO* event = activeEvent();
    if (!isWon || levelNo != _playedLevel || GameModel::current().lastResult.wasLevelPassed || !isActivated() ||
        event->ack)
        return;
    // Taken by the count of won levels and not by `indexOfLevel`, whose result shifts if the
    // highest won level already includes this victory.
    const Value level = levels()[static_cast<size_t>(wonLevelCount())];
    // There is no such entry when all levels were won before. After the time has run out, a
    // victory still counts if it brings a parcel.
    if (level.isNone() || (event->hasTimedOut() && !hasParcel(level)))
        return;
    const auto step = static_cast<int>(level["id"].integer());
    // Must come before the parcel is looked up. If level 50 is now the highest won one and is the
    // merchant's third, the count has to be 3 for `merchantLevel` to give 47; with 2, the second
    // level's parcel would be found.
    event->recordLevelVictory(step);
    if (hasParcel(level) && isLevelHasReward(levelNo) == totalRewards())
        event->completed = true; // after the last parcel the event can't fail any more
    LiveOpsModel::current().liveOpsSaveData(event->event_id, step, true, isFuuu);
    StatsController& reports = StatsController::current();
    if (const auto reward = getLevelReward(levelNo)) {
        Awards::giveReward(*reward);
        if (reward->lives + reward->unlimitedLives > 0)
            later(1.5, &MapMerchantModel::reloadLives); // the server may limit the lives
        StorageManager::current().getUserData().set(UNOPENED_PARCEL_KEY, levelNo);
        reports.awardMerchantStat("coins", reward->coins);
        reports.awardMerchantStat("lives", reward->lives);
        reports.awardMerchantStat("unlimitedLives", reward->unlimitedLives);
        for (const auto& [name, amount] : reward->helpers)
            reports.awardMerchantStat(name, amount);
    }
    // `sentFailStats` tests the opposite, so an event with all levels won is not reported as
    // failed too.
    if (wonLevelCount() >= totalLevels())
        reports.merchantSpecialEventsStat("end", true);
}

/// Also returns true if the player has seen the end of the event, so that no further panel is shown.
bool MapMerchantModel::waitingReward() const
{
    const LiveOpVO* event = activeEvent();
    // Gives 0 when no parcel is waiting. The check for more than 0 below is needed because
    // `totalRewards` may be 0 as well, and the two would then be equal.
    const int parcel = isLevelHasReward(unopenedParcelLevel());
    return event && (event->isEndPanelSeen() || (parcel > 0 && parcel == totalRewards()));
}

int MapMerchantModel::unopenedParcelLevel()
{
    return static_cast<int>(StorageManager::current().getUserData()[UNOPENED_PARCEL_KEY].integer());
}

void MapMerchantModel::onGetReward()
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().remove(UNOPENED_PARCEL_KEY);
    storage.flushData();
}

void MapMerchantModel::reloadLives()
{
    LivesModel::current().getLives();
}

void MapMerchantModel::removeMerchantLevel()
{
    // The server must be told first, since the event can't be found once the id is reset.
    if (const LiveOpVO* event = activeEvent())
        LiveOpsModel::current().liveOpsAckEvent(event->event_id);
    _eventId.reset();
}

void MapMerchantModel::onEventTimeOut(int eventId)
{
    // Determined before anything changes. If another merchant is on the map, the old event is
    // closed without touching him, his statistics or the map.
    const bool isAnotherHere = activeEvent() && getEventId() != eventId;
    if (!isAnotherHere)
        sentFailStats();
    LiveOpsModel& events = LiveOpsModel::current();
    if (LiveOpVO* event = events.getOpByEventId(eventId)) {
        event->completed = true;
        events.liveOpsAckEvent(eventId);
    }
    if (isAnotherHere)
        return;
    removeMerchantLevel();
    // Sent after the id was reset, so that listeners find no merchant any more.
    _dispatcher.send(MerchantEvent::FAIL_MERCHANT);
}

void MapMerchantModel::sentFailStats() const
{
    if (isActivated() && totalLevels() > wonLevelCount())
        StatsController::current().merchantSpecialEventsStat("end", false);
}

StatsContext::SpecialEvent MapMerchantModel::eventStats() const
{
    const LiveOpVO* event = activeEvent();
    if (!event)
        return {};
    // During a level the step is that level's position, otherwise the number of won levels. For a
    // merchant who came after 47, playing 51 gives step 4, and with 10 levels 6 are left.
    const int step = _playedLevel > 0 ? _playedLevel - merchantLevel() : wonLevelCount();
    return {.type = "merchant",
            .id = std::to_string(event->event_id),
            .step = step,
            .includesCurrentLevel = event->optin && !event->ack && _playedLevel > 0,
            .secondsLeft = event->timeToOut(),
            .endTime = event->endTimeForPlayer(),
            .levels = totalLevels(),
            .levelsLeft = totalLevels() - step,
            .setNo = event->tier,
            .passedRewards = passedRewards()};
}
