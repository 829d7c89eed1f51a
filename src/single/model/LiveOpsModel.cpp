/*
 * Runs the one live event that the player has open, from its map through its levels to its end.
 * `openEvent` makes an event current, `generateCurrentLevel` derives the next level from the
 * event's seed, and `runEvent` opens the game screen for it, so these three have to run in this
 * order. `startGame` then takes the price of the attempt, `endGame` records the result, and
 * `leaveLevel` leads back to the event's map. They share `_currentOp`, the level's id in the event
 * (`_eventLevelId`), the number of the board that is played for it (`_designedLevelNo`) and
 * `_taskNo`. Changes of progress are followed by `updateSO`, which stores them.
 */
#include "model/LiveOpsModel.h"

#include "events/AttemptEvent.h"
#include "events/GameEvent.h"
#include "events/GameInit.h"
#include "events/LiveOpsEvent.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "model/attempt/RigTables.h"
#include "service/ServerClock.h"
#include "services/DataReaders.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "systems/board/BoardUtils.h"
#include "utils/MathUtil.h"
#include "utils/Rndm.h"

#include <algorithm>

// Both readers are created before the game starts. They look the model up only when data arrives,
// so it need not exist yet at that time.
static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { LiveOpsModel::current().loadGameData(data); }};
// The server nests the player's record in `userData`, while a stored record has `liveOps` at its
// top level. The second function builds a new record, so the key `liveOps` is there even if
// nothing was stored.
static const DataReaders::PlayerReader playerReader{
    DataReaders::EVENTS, [](const Value& answer) { LiveOpsModel::current().loadData(answer["userData"]); },
    [](const Value& stored) { // also without events, to remove those of the last player
        LiveOpsModel::current().loadData(Value::record({{"liveOps", stored["liveOps"]}}));
    }};

namespace {

constexpr int STARS_PER_VICTORY = 3; // every victory in a live event has three stars, whatever the score
// Shared by the three methods that write, remove and read the chest. With another key, chests that
// are already stored on devices would no longer be found.
constexpr const char* UNOPENED_CHEST_KEY = "unopenedChest";

} // namespace

LiveOpsModel::LiveOpsModel(EventSender& dispatcher) : LiveOpsCalendar(dispatcher)
{
    listen(dispatcher, ScreenEvent::ON_SHOW, &LiveOpsModel::onScreenShown);
}

void LiveOpsModel::loadGameData(const Value& gameData)
{
    LiveOpsCalendar::loadGameData(gameData);
    _rigSegments = gameData["EVENT_RIG_SYSTEM_SEGMENTS"];
    _settingsByCategory = gameData["ADDITIONAL_LIVE_OPS_SETTINGS"];
    _levelPools = LevelPools(gameData["LEVEL_POOL"]);
    // `RigTables` has just lost the rows of the current event, so they are added again. Without a
    // current event, `generateCurrentLevel` does this later. The new `_rigSegments` must be set
    // before.
    if (_currentOp)
        loadRigSegments();
}

/// Adds the event's rows to `RigTables`, which loses them whenever game data is read.
void LiveOpsModel::loadRigSegments() const
{
    // Needs a current event; both callers make sure of that. A row can name several categories and
    // is used if the event's category is among them.
    for (const Value& row : _rigSegments.items()) {
        const auto categories = fromValue<std::vector<std::string>>(row["category"]);
        if (std::ranges::find(categories, _currentOp->category) != categories.end())
            RigTables::setLiveOpsRigSegment(row);
    }
}

// Clears the current event with nullptr, or sets one if there is none. A current event is never
// replaced by another directly, so a caller that passes an event has to check which one is current
// afterwards, as `openEvent` does.
void LiveOpsModel::setCurrentOpVO(LiveOpVO* op)
{
    if (_currentOp && op)
        return;
    _currentOp = op;
    _currentStep = op ? nextLevelNo() : 0;
    // Ids of levels start at 1, so 0 means that no level has been chosen yet.
    // `generateCurrentLevel` or `restoreStoredVictory` sets the id after this call.
    _eventLevelId = 0;
    currentChestLevelId = -1;
    if (op)
        EnergyModel::current().loadEnergy(op->event_id, op->lives);
}

/// Replaces the current event by its new record. After another player has signed in, there may be none.
void LiveOpsModel::onEventsLoaded()
{
    if (_currentOp) {
        LiveOpVO* renewed = getOpByEventId(_currentOp->event_id);
        // The old and the new record are linked only by the `event_id`. A new record without
        // `optin` is not kept as the current event.
        _currentOp = renewed && renewed->optin ? renewed : nullptr;
        if (_currentOp)
            EnergyModel::current().loadEnergy(_currentOp->event_id, _currentOp->lives);
    }
    // Sent last, so that listeners already find the renewed record.
    dispatcher.send(LiveOpsEvent::EVENTS_LOADED);
}

void LiveOpsModel::openEvent(int eventId)
{
    setCurrentOpVO(getOpByEventId(eventId));
    // If event 7 is current, a call for event 9 leaves 7 in place and ends here, without a change
    // of screen. A call for 7 itself shows its map again.
    if (!_currentOp || _currentOp->event_id != eventId)
        return;
    _stage = _currentOp->getCurrentStageNo();
    dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::LIVE_OP_MAP_SCREEN, LiveOpInit{eventId}});
}

void LiveOpsModel::finishOp()
{
    if (!_currentOp || _currentOp->isEndPanelSeen()) // the player has seen the panel on another device
        return;
    // The panel gets the id from the current event, so the event is cleared only afterwards.
    dispatcher.send(OpenPanelEvent::LIVE_OPS_EVENT_WIN_PANEL, {.initObj = {.eventId = _currentOp->event_id}});
    setCurrentOpVO(nullptr);
}

// Returns true for an event that has run out, whether a panel opens or not. The event stays
// current, so the caller has to leave it.
bool LiveOpsModel::checkTimeOut(bool showPanel) const
{
    if (!_currentOp || !_currentOp->hasTimedOut())
        return false;
    if (showPanel)
        openFailPanel(*_currentOp);
    return true;
}

bool LiveOpsModel::isOpened(int eventId) const
{
    return _currentOp && _currentOp->event_id == eventId;
}

// Returns the rows for the event's category whose `tierRange` fits its tier, in the order of the
// table. The list is empty without an event, which lets `passLevelCoins` and
// `shouldBeLevelNoReset` do without a check of their own.
std::vector<Value> LiveOpsModel::currentEventSettings() const
{
    std::vector<Value> found;
    if (!_currentOp)
        return found;
    const Value rows = _settingsByCategory[_currentOp->category];
    std::ranges::copy_if(rows.items(), std::back_inserter(found), [this](const Value& row) {
        return MathUtil::inFullRangeArray(_currentOp->tier, fromValue<std::vector<double>>(row["tierRange"]));
    });
    return found;
}

int LiveOpsModel::passLevelCoins() const
{
    // The first fitting row with `awardCoins` decides; later ones are ignored. The cast drops the
    // fraction: 25 coins with a multiplier of 1.5 give 37.
    for (const Value& row : currentEventSettings())
        if (row.has("awardCoins"))
            return static_cast<int>(row["awardCoins"].number() * SubscriptionModel::coinsMultiplier());
    return 0;
}

bool LiveOpsModel::shouldBeLevelNoReset() const
{
    return std::ranges::any_of(currentEventSettings(),
                               [](const Value& row) { return row["resetLevelNo"].integer() == 1; });
}

/// Repeats the choices for all levels up to the next one. Each level takes exactly three random numbers, so the same
/// seed always leads to the same levels.
bool LiveOpsModel::generateCurrentLevel()
{
    const LiveOpLevelVO* next = _currentOp ? _currentOp->level(nextLevelNo()) : nullptr;
    if (!next || _levelPools.isEmpty())
        return false;
    // The game data may have been read before this event became current, and then its rows are not
    // in `RigTables` yet.
    loadRigSegments();
    Rndm chance(_currentOp->seed);
    const auto pick = [&chance](const std::vector<double>& weights) {
        const size_t index = MathUtil::chanceQuantityFrom(weights, &chance);
        // An index beyond the list falls back to the first entry, so the result can be used as an
        // index at once.
        return index < weights.size() ? index : 0;
    };
    // Only the values of the last round are kept, but the earlier ones move the random sequence
    // on. For level 3, six numbers are used up before its own three. A draw that is left out,
    // added or moved would change the levels of running events.
    for (int id = 1; id <= next->id; ++id) {
        const LiveOpLevelVO& level = *_currentOp->level(id);
        _designedLevelNo = *chance.item(_levelPools.pool(pick(level.difficultyProbability)));
        _taskNo = static_cast<int>(pick(level.taskProbability));
    }
    _eventLevelId = next->id;
    // `setTasksForLevel` has the last word: its result replaces the task that was drawn.
    _taskNo = GameModel::current().setTasksForLevel(_designedLevelNo, _taskNo);
    // The pointer turns into true or false: the call succeeds only if the chosen board exists.
    return currentLevelVO();
}

const LevelVO* LiveOpsModel::currentLevelVO() const
{
    return currentLevelData() ? LevelsModel::current().getLevel(_designedLevelNo) : nullptr;
}

int LiveOpsModel::currentLevelNo() const
{
    return shouldBeLevelNoReset() ? *CURRENT_LEVEL_INDEX : _eventLevelId;
}

// True for the first level after a chest and for level 1. If level 5 has a chest, levels 1 and 6
// are first.
bool LiveOpsModel::isCurrentLevelFirst() const
{
    const LiveOpLevelVO* level = currentLevelData();
    return level && (level->id == 1 || _currentOp->isChestLevel(level->id - 1));
}

// Without a reset of the numbers, a player who has reached the chest of level 5 goes back to level
// 6.
int LiveOpsModel::resetToLevel() const
{
    return !_currentOp || shouldBeLevelNoReset() ? 1 : _currentOp->lastReachedChestLevel() + 1;
}

bool LiveOpsModel::showResetWarning()
{
    // On the first level after a chest there is no warning, since `resetToLevel` would lead to
    // that same level.
    return isActive() && current()._currentOp && current()._currentOp->isTraining() && !current().isCurrentLevelFirst();
}

void LiveOpsModel::runEvent()
{
    // While a game in live event mode exists, no second one is started.
    if (isActive())
        return dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT,
                               {.initObj = {.error = "alert_serverError_eventRuns"}});
    if (!currentLevelVO())
        return;
    StatsController::current().setRoundHash();
    dispatcher.send(ScreenEvent::CHANGE_SCREEN,
                    {ScreensMap::GAME_SCREEN, GameInit{.level = _designedLevelNo, .mode = GameModel::LIVE_OP_MODE}});
}

bool LiveOpsModel::isActive()
{
    return GameModel::exists() && GameModel::current().mode == GameModel::LIVE_OP_MODE;
}

// Clearing the event here lets `openEvent` open a different one next, because `setCurrentOpVO`
// refuses to switch directly.
void LiveOpsModel::onScreenShown(const ScreenEvent& event)
{
    if (event.screenName == ScreensMap::MAP_SCREEN) // also if the event's own map could not be shown
        setCurrentOpVO(nullptr);
}

void LiveOpsModel::startGame(int levelNo)
{
    // Kept for the reports of the whole attempt; `eventStats` reads it until `endGame` moves it
    // on.
    _currentStep = nextLevelNo();
    if (const LiveOpLevelVO* level = currentLevelData())
        liveOpsStartLevel(_currentOp->event_id, level->id);
    dispatcher.send(GameEvent::START_GAME,
                    {.level = levelNo, .mode = LevelVO::NORMAL_LEVEL}); // creates and deals the board
    payForAttempt(levelNo);
    if (_currentOp)
        _currentOp->resetCurrentStage();
    StatsController::current().levelStartStat(levelNo);
    // Stored last, so that the stored events include the reset of the stage.
    updateSO();
}

// `recordVictory` gives back what is taken here. Both choose between lives and energy by
// `useRegularLives`, so the two branches have to be changed together.
void LiveOpsModel::payForAttempt(int levelNo) const
{
    if (EnergyModel::useRegularLives())
        LivesModel::current().removeLife(
            levelNo, PredictionLevelSystem::checkEasyModeCandidate(GameModel::current().currentAttempt()), _taskNo,
            PredictionLevelSystem::rigModeNo());
    else
        EnergyModel::current().removeEnergy();
}

void LiveOpsModel::startAttempt(bool isEasyModeCandidate)
{
    if (!_currentOp)
        return;
    const Value cell = _currentOp->getOrCreateLevelProgress(nextLevelNo());
    // The time of the first start is written once and then stays. The time of the last start is
    // renewed by each attempt, except that a candidate for the easy mode keeps the earlier time.
    if (!cell[LiveOpVO::FIRST_START_INDEX])
        cell.set(LiveOpVO::FIRST_START_INDEX, ServerClock::current().now());
    if (!isEasyModeCandidate)
        cell.set(LiveOpVO::LAST_START_INDEX, ServerClock::current().now());
}

/// Records nothing if the event has disappeared during the attempt.
void LiveOpsModel::endGame(int levelNo, const std::string& ending, int score)
{
    const GameModel& game = GameModel::current();
    const bool isWon = ending == GameModel::END_SUCCESS, isLeft = ending == GameModel::END_EXIT;
    // Only a loss on the board can be close: a victory or an attempt that the player has left
    // never counts as one.
    const bool isClose = !isWon && !isLeft && game.tilesLeft() <= RigTables::CLOSE_ATTEMPT_IS_LESS_THAN_TILES;
    const int boardLevelNo = BoardUtils::exists() ? BoardUtils::current().levelVO().number : levelNo;
    const LiveOpLevelVO* level = currentLevelData();
    // An attempt that the player has left is not sent to the server, though `recordLoss` still
    // reports it to the statistics.
    if (level && !isLeft)
        liveOpsSaveData(_currentOp->event_id, level->id, isWon, isClose);
    dispatcher.send(GameEvent::END_GAME_CALLED, {.endType = ending, .score = score, .stars = STARS_PER_VICTORY});
    if (level && isWon)
        recordVictory(*level, score, boardLevelNo);
    else if (level)
        recordLoss(*level, ending, isClose, boardLevelNo);
    // Sent after the result was recorded, so that `maxCompletedLevel` already includes a victory.
    dispatcher.send(
        AttemptEvent::RECORDED,
        {.levelNo = maxCompletedLevel(), .mode = GameModel::LIVE_OP_MODE, .ending = ending, .completed = isWon});
    if (level && isWon && level->id == _currentOp->levelCount())
        completeCurrentEvent();
    // Moved on only now, so that the reports above still carry the step that was played.
    _currentStep = nextLevelNo();
    updateSO();
}

// `restoreStoredVictory` reads the same three keys, so both have to change together.
Value LiveOpsModel::identifyCurrentLevel()
{
    if (!isActive() || !current()._currentOp)
        return {};
    return Value::record(
        {{"event", current()._currentOp->event_id}, {"level", current()._eventLevelId}, {"task", current()._taskNo}});
}

/// Makes the event the current one only for the duration of this call.
void LiveOpsModel::restoreStoredVictory(const Value& place, int score)
{
    // No other event may be current here, because `setCurrentOpVO` would keep it. The level and
    // the task are set after this call, since it resets `_eventLevelId` to 0.
    setCurrentOpVO(getOpByEventId(static_cast<int>(place["event"].integer())));
    _eventLevelId = static_cast<int>(place["level"].integer());
    _taskNo = static_cast<int>(place["task"].integer());
    if (const LiveOpLevelVO* level = currentLevelData()) {
        liveOpsSaveData(_currentOp->event_id, level->id, true, false);
        recordVictory(*level, score, GameModel::current().levelNo());
        if (level->id == _currentOp->levelCount())
            completeCurrentEvent();
        Awards::landAllCoinsAndLives();
        updateSO();
    }
    setCurrentOpVO(nullptr);
}

/// Gives the life or energy for the attempt back, and all rewards. The player has them at once, but sees them only when
/// they land or when the chest is opened.
void LiveOpsModel::recordVictory(const LiveOpLevelVO& level, int score, int boardLevelNo)
{
    StatsController& reports = StatsController::current();
    if (EnergyModel::useRegularLives())
        LivesModel::current().addLife();
    else
        EnergyModel::current().addEnergy();
    const int coins = passLevelCoins();
    UserModel::current().earnCoins(coins);
    if (level.isChestLevel()) {
        currentChestLevelId = level.id;
        storeUnopenedChest(level);
        for (const Value& reward : level.rewards.items()) {
            // Lives of the event go to its own energy, with an amount and a time without limit;
            // other rewards take the general way through `Awards`.
            if (reward["name"] == "liveops_life")
                EnergyModel::current().awardOfflineEnergy(static_cast<int>(reward["amount"].integer()),
                                                          static_cast<int>(reward["unlimitedFor"].integer()));
            else
                Awards::giveReward(RewardVO::readEntry(reward));
            reports.awardLiveOpStat(reward, boardLevelNo);
        }
    }
    if (coins > 0)
        reports.awardStatLevelWon(coins, boardLevelNo);
    reports.levelCompleteStat({.levelNo = boardLevelNo,
                               .score = score,
                               .stars = STARS_PER_VICTORY,
                               .tilesLeft = GameModel::current().finishedLevelTiles});
    // Recorded after the reports, so that figures taken for them, such as those of
    // `formatAttempt`, still belong to the level just won.
    _currentOp->recordLevelVictory(level.id);
}

// Keeps only what is needed to show the chest later, even without the event's record;
// `recordVictory` gives the rewards themselves. There is one key, so a newer chest replaces an
// older one. A level without `chest` data stores nothing.
void LiveOpsModel::storeUnopenedChest(const LiveOpLevelVO& level) const
{
    if (level.chest)
        StorageManager::current().getUserData().set(
            UNOPENED_CHEST_KEY, Value::record({{"clip", level.chest->clipName()},
                                               {"bundle", level.chest->bundleName(_currentOp->category)},
                                               {"rewards", level.rewards}}));
}

void LiveOpsModel::removeUnopenedChest()
{
    StorageManager& storage = StorageManager::current();
    storage.getUserData().remove(UNOPENED_CHEST_KEY);
    // Written at once, so that a chest that has been opened does not appear again after a restart.
    storage.flushData();
}

std::optional<LiveOpRewardInit> LiveOpsModel::unopenedChest()
{
    const Value chest = StorageManager::current().getUserData()[UNOPENED_CHEST_KEY];
    if (!chest.isRecord())
        return {};
    return LiveOpRewardInit{
        .clip = chest["clip"].text(), .bundle = chest["bundle"].text(), .rewards = chest["rewards"]};
}

void LiveOpsModel::recordLoss(const LiveOpLevelVO& level, const std::string& ending, bool isClose, int boardLevelNo)
{
    StatsController::current().levelFailedStat(
        {.levelNo = boardLevelNo,
         .ending = ending,
         .wasNearlyWon = isClose,
         .tilesLeft = BoardUtils::exists() ? static_cast<int>(BoardUtils::current().grid().countTiles()) : 0});
    // An attempt that the player has left does not change the level's progress, so it does not
    // count as a failure.
    if (ending != GameModel::END_EXIT)
        _currentOp->updateLevelProgress(level.id, {0, 1, 0, isClose, 0, 0, 0});
}

// The event is marked before `updateActiveOps`, which updates the running events and stores them,
// and listeners are told last. The event stays current until `finishOp` has asked for its panel.
void LiveOpsModel::completeCurrentEvent()
{
    sendStat(_currentOp->event_id, "end", true);
    _currentOp->completed = _currentOp->awarded = true;
    updateActiveOps();
    dispatcher.send(LiveOpsEvent::EVENT_FINISHED);
}

void LiveOpsModel::leaveLevel(const GameEndVO& end) const
{
    dispatcher.send(GameEvent::END_GAME,
                    {.endType = end.ending, .score = GameModel::current().score, .stars = STARS_PER_VICTORY});
    // The event can have disappeared during the attempt; then the player goes to the general map.
    if (_currentOp)
        dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::LIVE_OP_MAP_SCREEN, LiveOpInit{_currentOp->event_id}});
    else
        dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{LevelsModel::SELECTED_MAP}});
}

AttemptVO LiveOpsModel::formatAttempt() const
{
    // Uses `findLevelProgress` instead of `getOrCreateLevelProgress`, because a mere report should
    // not create progress for a level.
    const Value cell = _currentOp ? _currentOp->findLevelProgress(nextLevelNo()) : Value();
    return {.fails = static_cast<int>(cell[LiveOpVO::FAILS_INDEX].integer()),
            .closeFails = static_cast<int>(cell[LiveOpVO::CLOSE_FAILS_INDEX].integer()),
            .firstAttemptTime = cell[LiveOpVO::FIRST_START_INDEX].integer(),
            .lastAttemptTime = cell[LiveOpVO::LAST_START_INDEX].integer()};
}

std::string LiveOpsModel::currentTasksForStat() const
{
    constexpr const char* TASK_LABELS[] = {" - Green Gems", " - Marbled Tiles", " - All Tiles"};
    // A negative number becomes a huge one here and so fails the check of the range. Task 1 in a
    // category "spring" gives "spring - Marbled Tiles"; task 3 has no label and gives "3".
    const auto task = static_cast<size_t>(_taskNo);
    return _currentOp && task < std::size(TASK_LABELS) ? _currentOp->category + TASK_LABELS[task]
                                                       : std::to_string(_taskNo);
}

StatsContext::SpecialEvent LiveOpsModel::eventStats() const
{
    if (!_currentOp)
        return {};
    StatsContext::SpecialEvent state = eventStatsOf(*_currentOp);
    state.step = _currentStep;
    state.includesCurrentLevel = isActive();
    state.taskNames = currentTasksForStat();
    // Counts the attempt that is running or comes next: after two failures it is the third.
    state.attempts = formatAttempt().fails + 1;
    state.secondsLeft = getTimeToExp();
    return state;
}
