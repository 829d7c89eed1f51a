/*
 * Runs sets of endless levels: it draws each level from the set's seed, pays for victories, counts
 * failures and ends a set when it is won or its time is up. `loadData` picks the set's rules from
 * the settings, so `loadGameData` has to come first. A level goes through `run`, `startGame`,
 * `endGame` and `leaveLevel`, whose END_GAME_LOOP event brings `finishLevel`, which begins the
 * next set after the last victory. Victories advance `_currentLevel`, and changes of progress are
 * written to the "egl" record. The second-by-second clock event drives the time limit, but only
 * while the map is shown.
 */
#include "model/EndGameLoopModel.h"

#include "events/AttemptEvent.h"
#include "events/ClockEvent.h"
#include "events/GameEvent.h"
#include "events/GameInit.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/PopUpManager.h"
#include "managers/StorageManager.h"
#include "managers/ToolTipManager.h"
#include "model/Awards.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "model/attempt/RigTables.h"
#include "model/vos/RewardVO.h"
#include "service/ServerClock.h"
#include "services/CallsMap.h"
#include "services/DataReaders.h"
#include "services/MapQueue.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "systems/board/BoardUtils.h"
#include "utils/ArrayUtil.h"
#include "utils/MathUtil.h"
#include "utils/Rndm.h"

#include <algorithm>
#include <cmath>

// The lambdas look up the model only when data arrives, so it need not exist yet when these static
// objects are constructed.
static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { EndGameLoopModel::current().loadGameData(data); }};
// Progress comes under two keys: "endGame" in an answer, and "egl" in the stored data, where
// `store` writes it.
static const DataReaders::PlayerReader playerReader{
    DataReaders::EVENTS, [](const Value& answer) { EndGameLoopModel::current().loadData(answer["endGame"]); },
    [](const Value& stored) { EndGameLoopModel::current().loadData(stored["egl"]); }};

namespace {

constexpr int STARS_PER_VICTORY = 3; // every victory in an endless level has three stars, whatever the score

// Returns the first row whose range contains the level, or null. The pointer leads into `rows`, so
// it is valid only as long as that vector is unchanged.
template <class Row>
const Row* findRowForLevel(const std::vector<Row>& rows, int level)
{
    const auto found = std::ranges::find_if(
        rows, [level](const Row& row) { return MathUtil::inFullRangeArray(level, row.levelsRange); });
    return found == rows.end() ? nullptr : &*found;
}

/// Chooses an index at random by its weight. Returns 0 if all weights are 0.
size_t chooseByWeight(const std::vector<double>& chances, Rndm& generator)
{
    const size_t drawn = MathUtil::chanceQuantityFrom(chances, &generator);
    // An index behind the end means that nothing was drawn; the first entry then stands in, so
    // callers can use the result as an index of a list that is not empty.
    return drawn < chances.size() ? drawn : 0;
}

// Weights are cut to whole numbers: {10, 2.5} gives "10,2". An empty list gives no text at all, so
// `info` leaves out its line.
std::string describeWeights(const char* name, const std::vector<double>& chances)
{
    std::string text;
    for (const double chance : chances)
        text += (text.empty() ? "" : ",") + std::to_string(static_cast<int>(chance));
    return text.empty() ? "" : std::string("\n") + name + text;
}

} // namespace

EndGameLoopModel::EndGameLoopModel(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(dispatcher, GameEvent::END_GAME_LOOP, &EndGameLoopModel::finishLevel);
    listen(dispatcher, ClockEvent::SECOND_PASSED, &EndGameLoopModel::updateLevelSetTime);
}

void EndGameLoopModel::loadGameData(const Value& data)
{
    if (data.has("END_GAME"))
        _settings = fromValue<Settings>(data["END_GAME"]);
    if (data.has("LEVEL_POOL"))
        _levelPools = LevelPools(data["LEVEL_POOL"]);
}

void EndGameLoopModel::loadData(const Value& record)
{
    // Has to be reset before `generateNewSet`, which sets it again for a set that `run` must still
    // report.
    _isLevelSetUnreported = false;
    _levelRewards = {};
    // Kept for the comparison below, because `readRecord` and `generateNewSet` overwrite the seed.
    const int32_t lastSeed = _seed;
    // A record without a seed is read as an empty one, so no part of its progress is kept.
    readRecord(record["seed"] ? record : Value());
    // A set that was not started is not resumed: it gets a new seed and begins at level 1, but
    // keeps its number.
    if (!_isLevelSetRunning)
        generateNewSet(false);
    else {
        chooseLevelSetRules();
        // the game was closed after the last victory, before the next set began: one more level then ends the set
        if (_currentLevel > _levelSetRules.numLevels) {
            // With 15 levels and a stored level of 16, the set now has 16 levels, and its last
            // gift moves to level 16. `_levelSetRules` is a copy, so the settings keep their 15.
            _levelSetRules.numLevels = _currentLevel;
            if (!_levelSetRules.rewardLevels.empty())
                _levelSetRules.rewardLevels.back() = _currentLevel;
        }
    }
    _isNextLevelPanelDue = _isNextLevelPanelDue && _seed == lastSeed; // a different seed belongs to another player
    // Without a record the stored progress is emptied, not filled with the new set; `run` stores
    // that set when the player starts it.
    if (record.isRecord())
        store();
    else
        StorageManager::current().getUserData().set("egl", Value::record());
    _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
    // At most one of these two calls acts: the first needs released levels that are not won yet,
    // the second needs all of them won.
    requestLevelSetExpireTime();
    checkToExpireRemove();
}

void EndGameLoopModel::readRecord(const Value& record)
{
    constexpr int64_t MAX_LEVELS_PER_SET =
        1000; // limits the work of `chooseLevelAndTask`, which draws all levels of the set
    constexpr int64_t MAX_COMPLETED_SETS = 1'000'000;
    // One more than the limit is allowed, because the level stands one past the end of a set after
    // its last victory. A stored 5000 becomes 1001, and 0 becomes 1.
    _currentLevel = static_cast<int>(std::clamp<int64_t>(record["current_level"].integer(), 1, MAX_LEVELS_PER_SET + 1));
    // The limit also keeps the seed's digits short: six random ones and at most seven of the set
    // number fit easily into the 64 bits that `generateNewSet` parses.
    _completedSetCount =
        static_cast<int>(std::clamp<int64_t>(record["complete_sets"].integer(), 0, MAX_COMPLETED_SETS));
    _seed = static_cast<int32_t>(record["seed"].integer());
    _isLevelSetRunning = static_cast<bool>(record["active"]);
    _expireTime = record["expire"] ? record["expire"].integer() : NO_EXPIRY;
    _history.clear();
    // The place in the list gives the level. The first item of each entry, the level number that
    // `store` writes, is not read.
    for (const Value& level : record["history"].items())
        _history.push_back(
            {static_cast<bool>(level[1]), static_cast<int>(level[2].integer()), static_cast<int>(level[3].integer())});
}

void EndGameLoopModel::store() const
{
    const Value history = Value::list();
    for (size_t i = 0; i < _history.size(); ++i)
        history.add(Value::list({i + 1, _history[i].isWon ? 1 : 0, _history[i].fails, _history[i].closeFails}));
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set("egl",
                              Value::record({{"current_level", _currentLevel},
                                             {"complete_sets", _completedSetCount},
                                             {"seed", _seed},
                                             {"active", _isLevelSetRunning},
                                             {"history", history},
                                             {"expire", _expireTime == NO_EXPIRY ? Value() : Value(_expireTime)}}));
    storage.flushData();
}

// Creates missing entries. Asking for level 3 when only level 1 has one also adds an empty entry
// for level 2. Levels begin at 1, and the reference is valid only until the list grows again or is
// cleared.
EndGameLoopModel::LevelHistory& EndGameLoopModel::getLevelHistory(int level)
{
    const auto place = static_cast<size_t>(level - 1);
    if (_history.size() <= place)
        _history.resize(place + 1);
    return _history[place];
}

// Unlike `getLevelHistory`, this adds nothing: a level without an entry counts as never tried.
AttemptVO EndGameLoopModel::attempt() const
{
    const auto place = static_cast<size_t>(_currentLevel - 1);
    return place < _history.size() ? AttemptVO{.fails = _history[place].fails, .closeFails = _history[place].closeFails}
                                   : AttemptVO();
}

/// Begins a set with a new seed, whose digits end with the number of the set. Multiples of `FORBIDDEN_SEED_DIVISOR` are
/// not used, because the random generator would always return the same number for them.
void EndGameLoopModel::generateNewSet(bool increaseSet)
{
    constexpr uint32_t FORBIDDEN_SEED_DIVISOR = 2'147'483'647;
    _isLevelSetUnreported = true;
    _currentLevel = 1;
    // Counted before the seed is made and the rules are chosen, because both use the number of the
    // new set.
    _completedSetCount += increaseSet ? 1 : 0;
    // As an unsigned 32-bit number, only 0, 2147483647 and 4294967294 are refused, so a second
    // round is rare.
    do {
        // For set 7 a draw of 123456 gives 1234567. From set 1000 on there are ten digits or more,
        // which may not fit into 32 bits; they are parsed as 64 bits, and the cast keeps the low
        // 32.
        const std::string digits = std::to_string(MathUtil::randomInt(100'000, 999'999)) + std::to_string(currentSet());
        _seed = static_cast<int32_t>(std::stoull(digits));
    } while (static_cast<uint32_t>(_seed) % FORBIDDEN_SEED_DIVISOR == 0);
    _history.clear();
    chooseLevelSetRules();
}

// The first row whose range contains the set number wins. Sets outside all ranges use the last
// row, so the table need not cover every set.
void EndGameLoopModel::chooseLevelSetRules()
{
    const std::vector<EglInfoVO>& rows = _settings.info;
    const auto found = std::ranges::find_if(
        rows, [this](const EglInfoVO& row) { return MathUtil::inFullRangeArray(currentSet(), row.range); });
    _levelSetRules = rows.empty() ? EglInfoVO() : found == rows.end() ? rows.back() : *found;
}

/// Draws the current level. Each draw depends on those before it, so all earlier levels of the set are drawn, too.
int EndGameLoopModel::chooseLevelAndTask()
{
    // A new generator for each call: with the same seed, rules and pools the loop repeats the same
    // draws, so a lost level comes back unchanged. Adding, removing or reordering draws would
    // change the levels of sets that players have already begun.
    Rndm generator(static_cast<uint32_t>(_seed));
    UnusedLevels left;
    int levelNo = 0;
    for (int level = 1; level <= _currentLevel; ++level) {
        const auto place = static_cast<size_t>(level - 1);
        // A preset of 0, or none for this place, means a random level. A preset level is not taken
        // out of the pools, so a random draw can still bring it.
        const bool isPreset = place < _levelSetRules.exactPreset.size() && _levelSetRules.exactPreset[place] != 0;
        levelNo = isPreset ? _levelSetRules.exactPreset[place] : takeUnusedLevel(level, left, generator);
        const EglInfoVO::TaskChances* task = findRowForLevel(_levelSetRules.taskProbability, level);
        _taskChances = task ? task->taskChance : std::vector<double>();
        // The task is drawn for preset and earlier levels, too, because it moves the generator on.
        // For level 3 the tasks of levels 1 and 2 are drawn and then overwritten.
        _taskNo = task ? static_cast<int>(chooseByWeight(_taskChances, generator)) : 0;
    }
    return levelNo;
}

/// Draws a level from a random pool. No level comes twice until all levels of its pool were used.
int EndGameLoopModel::takeUnusedLevel(int level, UnusedLevels& left, Rndm& generator)
{
    const std::vector<EglInfoVO::DifficultyChances>& rows = _levelSetRules.difficultyProbability;
    // A level outside all ranges uses the weights of the last row.
    if (const EglInfoVO::DifficultyChances* row = findRowForLevel(rows, level); row || !rows.empty())
        _difficultyChances = (row ? *row : rows.back()).difficultyChance;
    const std::vector<int>& pool = _levelPools.pool(chooseByWeight(_difficultyChances, generator));
    // The key is the address of the pool, so difficulties that share one pool also share its
    // unused levels.
    std::vector<int>& rest = left[&pool];
    // A pool of three levels is used up after three draws; the fourth starts again with all three,
    // and may repeat the level just drawn.
    if (rest.empty())
        rest = pool;
    const int levelNo = generator.item(rest).value_or(0);
    ArrayUtil::removeValueFromArray(rest, levelNo);
    return levelNo;
}

// A running set stays playable when new levels are released; a set that was not started has to
// wait until those are won.
bool EndGameLoopModel::isAvailable() const
{
    return !_settings.info.empty() && !_levelPools.isEmpty() &&
           (_isLevelSetRunning || UserModel::current().isMaxLevelLatest());
}

int EndGameLoopModel::winCoinReward() const
{
    // The cast drops fractions: a reward of 25 with a multiplier of 1.5 pays 37 coins.
    return static_cast<int>(_levelSetRules.winCoinReward * SubscriptionModel::coinsMultiplier());
}

double EndGameLoopModel::scoreRequireMultiplier()
{
    // Outside endless levels the factor is 1 and leaves the points as they are.
    return isSetStarted() ? current()._settings.scoreRequireMultiplier : 1;
}

std::string EndGameLoopModel::info() const
{
    return std::string(23, '-') + "\ncurrSet = " + std::to_string(currentSet()) +
           "\ncurrLevel = " + std::to_string(_currentLevel) + describeWeights("taskProb = ", _taskChances) +
           describeWeights("diffProb = ", _difficultyChances);
}

// `attempts` includes the try in progress, so two failures give 3. `secondsLeft` is 0 without a
// limit; `endTime` is empty then and tells the two cases apart.
StatsContext::SpecialEvent EndGameLoopModel::eventStats() const
{
    return {.type = "endgame",
            .id = std::to_string(currentSet()),
            .step = _currentLevel,
            .includesCurrentLevel = isSetStarted(),
            .attempts = attempt().fails + 1,
            .secondsLeft = expireTimeOut(),
            .endTime = _expireTime == NO_EXPIRY ? std::nullopt : std::optional(_expireTime),
            .levels = totalLevels(),
            .levelsLeft = levelsLeft(),
            .setNo = currentSet()};
}

void EndGameLoopModel::openStartPanel()
{
    // Cleared even if no panel opens below, so the request is used up by one call.
    _isNextLevelPanelDue = false;
    LivesModel& lives = LivesModel::current();
    const auto isOpen = [](std::string_view name) { return PopUpManager::current().getPanel(name) != nullptr; };
    const bool isBusy = MapQueue::current().hasEvents() || isOpen(OpenPanelEvent::LEVEL_START_PANEL.name) ||
                        isOpen(OpenPanelEvent::POI_START_PANEL.name) ||
                        isOpen(OpenPanelEvent::EGL_LEVEL_START_PANEL.name);
    // With a life, the panel opens only if the map has no waiting events and no start panel is
    // open. `isAvailable` is passed as a callback so that it can be asked again later, as the set
    // may end before a life arrives.
    if (lives.fullLives() > 0 ? !isBusy : ToolTipManager::canDo())
        lives.openLevelStartPanel(OpenPanelEvent::EGL_LEVEL_START_PANEL, 0, [this] { return isAvailable(); });
    _dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
}

void EndGameLoopModel::run()
{
    StatsController::current().setRoundHash();
    _isLevelSetRunning = true;
    // True only for the first start of a set, so retries and later levels do not report it again.
    // `_isLevelSetRunning` is set before, because `store` writes it.
    if (std::exchange(_isLevelSetUnreported, false)) {
        CallsMap::current().startEndGame(_seed, totalLevels());
        StatsController::current().specialEventsStat("start", {});
        store();
    }
    const int levelNo = chooseLevelAndTask();
    // The task has to be set before the screen changes, since the game starts with it.
    GameModel::current().setTasksForLevel(levelNo, _taskNo);
    _dispatcher.send(ScreenEvent::CHANGE_SCREEN,
                     {ScreensMap::GAME_SCREEN, GameInit{.level = levelNo, .mode = GameModel::EGL_MODE}});
}

bool EndGameLoopModel::isSetStarted()
{
    // `exists` is asked first, so this can be called when there is no game model.
    return GameModel::exists() && GameModel::current().mode == GameModel::EGL_MODE;
}

void EndGameLoopModel::startGame(int levelNo)
{
    _dispatcher.send(GameEvent::START_GAME, {.level = levelNo, .mode = LevelVO::NORMAL_LEVEL});
    // The life is taken at the start, and `onLevelWon` adds one, so a victory costs none in the
    // end.
    LivesModel::current().removeLife(
        levelNo, PredictionLevelSystem::checkEasyModeCandidate(GameModel::current().currentAttempt()), _taskNo,
        PredictionLevelSystem::rigModeNo());
    StatsController::current().levelStartStat(levelNo);
}

void EndGameLoopModel::endGame(int levelNo, const std::string& ending, int score)
{
    _levelRewards = {};
    const bool isWon = ending == GameModel::END_SUCCESS;
    // Has to be worked out before `onLevelWon`, which raises `_currentLevel`: on level 14 of 15, a
    // later check would see 15 and take the level for the last.
    const bool isLastLevel = isWon && _currentLevel >= totalLevels();
    _isNextLevelPanelDue = isWon && !isLastLevel && _isLevelSetRunning;
    const int boardLevelNo = BoardUtils::exists() ? BoardUtils::current().levelVO().number : levelNo;
    _dispatcher.send(GameEvent::END_GAME_CALLED, {.endType = ending, .score = score, .stars = STARS_PER_VICTORY});
    if (isWon)
        onLevelWon(score, boardLevelNo);
    else
        onLevelLost(ending, boardLevelNo);
    // Sent after the result was recorded, so listeners find the new level or the new count of
    // failures.
    _dispatcher.send(AttemptEvent::RECORDED, {.levelNo = levelNo,
                                              .mode = GameModel::EGL_MODE,
                                              .ending = ending,
                                              .completed = isWon,
                                              .isLastLevel = isLastLevel,
                                              .score = score});
}

void EndGameLoopModel::leaveLevel(const GameEndVO& end)
{
    // Sent first, so that `finishLevel` can begin the next set before the map is requested.
    _dispatcher.send(GameEvent::END_GAME_LOOP);
    _dispatcher.send(GameEvent::END_GAME, {.endType = end.ending, .score = end.score, .stars = STARS_PER_VICTORY});
    _dispatcher.send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::SELECTED_MAP}});
}

Value EndGameLoopModel::identifyCurrentLevel()
{
    return isSetStarted() ? Value::record({{"seed", current()._seed}, {"level", current()._currentLevel}}) : Value();
}

void EndGameLoopModel::restoreStoredVictory(const Value& place, int score)
{
    // Once a victory is recorded, `_currentLevel` has moved on, so the same place no longer
    // matches and is not paid twice.
    if (place["seed"].integer() != _seed || place["level"].integer() != _currentLevel)
        return;
    onLevelWon(score, GameModel::current().levelNo());
    // Called directly, because no END_GAME_LOOP event is sent on this path.
    finishLevel();
}

void EndGameLoopModel::onLevelWon(int score, int boardLevelNo)
{
    const bool isLastLevel = _currentLevel >= totalLevels();
    const auto gift = std::ranges::find(_levelSetRules.rewardLevels, _currentLevel);
    // With gifts at levels 5, 10 and 15, level 10 gives index 1, which is reported as gift 2. A
    // level without a gift gives the index after the last reward level, which has to lie outside
    // `rewards`, too.
    if (const auto no = static_cast<size_t>(gift - _levelSetRules.rewardLevels.begin());
        no < _levelSetRules.rewards.size()) {
        _levelRewards = _levelSetRules.rewards[no];
        Awards::giveReward(RewardVO::read(_levelRewards));
        reportReward(static_cast<int>(no) + 1, boardLevelNo);
    }
    StatsController& reports = StatsController::current();
    if (winCoinReward() > 0) {
        reports.awardStatLevelWon(winCoinReward(), boardLevelNo);
        UserModel::current().earnCoins(winCoinReward());
    }
    LivesModel::current().addLife();
    // The call needs the number of the level just won, so it has to stay before the increment.
    CallsMap::current().completeEndGame(_seed, _currentLevel, _levelRewards, isLastLevel);
    reports.levelCompleteStat({.levelNo = boardLevelNo,
                               .score = score,
                               .stars = STARS_PER_VICTORY,
                               .tilesLeft = GameModel::current().finishedLevelTiles});
    getLevelHistory(_currentLevel).isWon = true;
    ++_currentLevel;
    if (isLastLevel) {
        // A set without a limit leaves `_isLevelSetRunning` true, so the next one can be played at
        // once. After a limited set the next is available only when all released levels are won.
        if (_expireTime != NO_EXPIRY) {
            _isLevelSetRunning = false;
            _expireTime = NO_EXPIRY;
            _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
        }
        reports.specialEventsStat("end", true);
    }
    store();
}

void EndGameLoopModel::onLevelLost(const std::string& ending, int boardLevelNo)
{
    const GameModel& game = GameModel::current();
    const bool isLeft = ending == GameModel::END_EXIT;
    const bool isClose = !isLeft && game.tilesLeft() <= RigTables::CLOSE_ATTEMPT_IS_LESS_THAN_TILES;
    // Leaving a level is reported to the statistics but is not a failure: neither the history nor
    // the server call counts it.
    if (!isLeft) {
        LevelHistory& level = getLevelHistory(_currentLevel);
        ++level.fails;
        level.closeFails += isClose ? 1 : 0;
        CallsMap::current().failEndGame(_seed, _currentLevel, isClose);
        store();
    }
    StatsController::current().levelFailedStat(
        {.levelNo = boardLevelNo, .ending = ending, .wasNearlyWon = isClose, .tilesLeft = game.tilesLeft()});
}

// Reads `_levelRewards`, so the gift has to be assigned before. Amounts of 0 are passed on as
// well.
void EndGameLoopModel::reportReward(int giftNo, int boardLevelNo) const
{
    const RewardVO gift = RewardVO::read(_levelRewards);
    const auto report = [type = "endgame_giftbox" + std::to_string(giftNo), boardLevelNo](const std::string& name,
                                                                                          int amount) {
        StatsController::current().awardStat(name, amount, type, boardLevelNo);
    };
    report("coins", gift.coins);
    report("unlimitedLives", gift.unlimitedLives);
    for (const auto& [name, amount] : gift.helpers)
        report(name, amount);
}

/// Called after the animations at the end of a level: lands all coins and lives, and begins the next set after the last
/// level.
void EndGameLoopModel::finishLevel()
{
    Awards::landAllCoinsAndLives();
    if (const RewardVO gift = RewardVO::read(_levelRewards); gift.lives + gift.unlimitedLives > 0)
        LivesModel::current().getLives();
    // `onLevelWon` has already moved the level on, so 16 of 15 means that the set was won. After a
    // defeat the level is at most 15, and the set continues.
    if (_currentLevel > totalLevels())
        generateNewSet(true);
}

int EndGameLoopModel::expireTimeOut() const
{
    // 0 can mean that there is no limit, so `expireLevelSetIfDue` also checks `_expireTime`
    // itself.
    return _expireTime == NO_EXPIRY ? 0 : static_cast<int>(ServerClock::current().secondsUntil(_expireTime));
}

void EndGameLoopModel::setMapActive(bool isActive)
{
    _isMapActive = isActive;
    // Updates at once instead of waiting for the next second.
    if (isActive)
        updateLevelSetTime();
    else
        _isNextLevelPanelDue = false;
}

void EndGameLoopModel::updateLevelSetTime()
{
    if (!_isMapActive)
        return;
    // Has to stay before the check for a limit: expiry removes the limit, and behind that check
    // the alert would not be reached. It waits until the map has no events and no open panels.
    if (_isExpiryAlertPending && !MapQueue::current().hasEvents() && PopUpManager::current().panelsNo() == 0) {
        _isExpiryAlertPending = false;
        _dispatcher.send(OpenAlertEvent::SERVER_ERROR_ALERT,
                         {.initObj = {.title = "alert_outOfTime_title", .error = "alert_endGameLoop_over"}});
    }
    if (_expireTime == NO_EXPIRY)
        return;
    expireLevelSetIfDue();
    _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
}

void EndGameLoopModel::requestLevelSetExpireTime()
{
    // A limit is requested only for a running set that has none, while released levels are still
    // to be won.
    if (!_isLevelSetRunning || _expireTime != NO_EXPIRY || UserModel::current().isMaxLevelLatest())
        return;
    StatsController::current().specialEventsStat("timed", {});
    // The answer may come after the set has changed. The seed is captured by value, so an answer
    // for an earlier set is ignored.
    CallsMap::current().setEndGameExpire(*this, levelsLeft(), [this, seed = _seed](const Value& answer) {
        if (!answer.isNumber() || answer.integer() <= 0 || seed != _seed)
            return;
        _expireTime = answer.integer();
        _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
        store();
    });
}

void EndGameLoopModel::checkToExpireRemove()
{
    if (!_isLevelSetRunning || _expireTime == NO_EXPIRY || !UserModel::current().isMaxLevelLatest())
        return;
    // The player has caught up with the released levels, so the set goes on without a limit.
    _expireTime = NO_EXPIRY;
    _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
    CallsMap::current().removeEndGameExpire();
    store();
}

/// Ends the set if its time has run out by the server's clock; the device's clock may be wrong. The player gets a new
/// set with the same number, and can play it after winning all released levels.
void EndGameLoopModel::expireLevelSetIfDue()
{
    if (!_isLevelSetRunning || _expireTime == NO_EXPIRY || expireTimeOut() > 0 ||
        !ServerClock::current().isSynchronized() || UserModel::current().isMaxLevelLatest())
        return;
    _isNextLevelPanelDue = _isLevelSetRunning = false;
    _isExpiryAlertPending = true;
    // `generateNewSet` resets neither the limit nor the running flag, so both are cleared here;
    // otherwise the new set would inherit them.
    _expireTime = NO_EXPIRY;
    _dispatcher.send(GameEvent::END_GAME_LOOP_TIME_UPDATE);
    CallsMap::current().setEndGameActive(false);
    // Reported before `generateNewSet` puts the level back to 1 and changes the seed.
    StatsController::current().specialEventsStat("end", false);
    generateNewSet(false);
    store();
}
