/*
 * Runs an attempt at a level from its start to the recorded result, and keeps its score, clock,
 * tasks and click counters. startGame resets this state and has the board dealt; matches then come
 * in through scoreUpdate and makeMatch, and performGameEnding or a leaving player leads to
 * endGame. Regular levels are written to the player record by recordAttemptEnd, while endless and
 * event levels are handed to their own models. A certain victory is also stored on the device, and
 * recordSavedVictory books it at a later start if the attempt was cut off. setTasksForLevel
 * belongs before startGame, which reads the tasks for the time limit.
 */
#include "model/GameModel.h"

#include "events/AttemptEvent.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/MapInit.h"
#include "events/ScoreEvent.h"
#include "events/ScreenEvent.h"
#include "events/SoundEvent.h"
#include "managers/LangManager.h"
#include "managers/PopUpManager.h"
#include "managers/StorageManager.h"
#include "model/CustomDataModel.h"
#include "model/DailyBonusModel.h"
#include "model/DealsModel.h"
#include "model/EndGameLoopModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "model/attempt/CoinAwards.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "model/attempt/RigTables.h"
#include "model/attempt/ScoreRules.h"
#include "model/attempt/TimeLimits.h"
#include "service/ServerClock.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "systems/board/BoardUtils.h"
#include "systems/tasks/TasksSystem.h"
#include "time/Clock.h"
#include "tween/Tween.h"
#include "utils/MathUtil.h"

static const DataReaders::TuningReader tuningReader{CoinAwards::readTuning};

namespace {

void restoreStoredVictory(const Value&)
{
    GameModel::current().restoreStoredVictory();
}
const DataReaders::PlayerReader playerReader{DataReaders::OFFERS, restoreStoredVictory, restoreStoredVictory};

constexpr int CHESTS_PER_LEVEL = static_cast<int>(TasksSystem::ORDER_BY_CHESTS.size());
constexpr int LAST_LEVEL_WITH_REPORTED_START = 50;
constexpr const char* SAVED_VICTORY_KEY =
    "victory"; // key in the player's store for a victory, until the attempt has ended

void removeSavedVictory()
{
    StorageManager::current().getUserData().set(SAVED_VICTORY_KEY, Value());
}

} // namespace

GameModel::GameModel(EventSender& dispatcher) : _dispatcher(dispatcher), _attemptClock(dispatcher)
{
    // The board may stop many times in an attempt; saveVictory itself checks whether the victory
    // is certain and not stored yet.
    listen(_dispatcher, BoardEvent::BOARD_STOP, &GameModel::saveVictory);
}

void GameModel::setMapStarted(bool isStarted)
{
    mode = NORMAL_MODE;
    setState(isStarted ? State::MAP : State::NONE, false);
}

void GameModel::setState(State state, bool isStoryOn)
{
    _state = state;
    _isStoryOn = isStoryOn;
    playing = playing && gameStarted(); // a sign-in may have closed the level
    _dispatcher.send(SoundEvent::UPDATE_SCREEN);
}

void GameModel::startGame(int levelNo)
{
    if (gameStarted())
        return;
    MapMerchantModel::current().startGame(levelNo);
    match_clicks = deselect_other_tile_clicks = deselect_clicks = empty_clicks = unselectable_clicks = 0;
    _matchTimes = {};
    finishedLevelTiles = 0;
    HelpersModel::current().refundUnusedHelpers();
    HelpersModel::current().clearBoughtHelpers();
    HelpersModel::current().restoreAllCosts();
    StatsController::current().setStatsData("movesLeftAtEnding", 0);
    StatsController::current().setStatsData("movesAdded", 0);

    const LevelsModel& levels = LevelsModel::current();
    _levelNo = levelNo;
    score = 0;
    multiplier = 1;
    activeHelper.clear();
    _hasUnlimitedLamp = SubscriptionModel::hasUnlimitedLamp();
    ++gameSessionsCounter;
    poiStage = 0;
    // These flags let endGame and saveVictory do their work once for each attempt, so a new
    // attempt has to clear them.
    playing = _hasAttemptEnded = _isVictorySaved = false;
    // Endless and event levels leave this method below without setting a limit here, so the clock
    // starts without one. A regular level replaces it with its own limit further down.
    startClock(INFINITY_TIME);
    setGameStarted(true);
    levelUsedTiles = 0;
    _levelTotalTiles = levels.getLevelTotalTiles(levelNo);

    // The rest of this method, with the first start time, the life and the start statistics, is
    // for regular levels; the other two kinds leave it here.
    if (EndGameLoopModel::isSetStarted())
        return EndGameLoopModel::current().startGame(levelNo);
    if (LiveOpsModel::isActive())
        return LiveOpsModel::current().startGame(levelNo);
    if (int64_t& first = UserModel::current().user()->levels[levelNo].firstStartTime; first == 0)
        first = ServerClock::current().now();
    StatsController::current().setRoundHash();
    // Done before the start is reported, because the report reads timeLeft().
    if (const LevelVO* level = levels.getLevel(levelNo))
        startClock(timeLimit(*level));

    _dispatcher.send(GameEvent::START_GAME, {.level = levelNo, .mode = mode}); // creates and deals the board

    LivesModel::current().removeLife(levelNo, PredictionLevelSystem::checkEasyModeCandidate(currentAttempt()),
                                     currentChestsNo(), PredictionLevelSystem::rigModeNo());
    StatsController::current().levelStartStat(levelNo, isInfinityTime() ? StatsController::NO_TIME_LIMIT : timeLeft());
    if (levelNo == 1)
        FunnelController::funnel(FunnelController::FUNNEL_LEVEL_STARTED1);
    else if (levelNo <= LAST_LEVEL_WITH_REPORTED_START)
        FunnelController::funnel(FunnelController::FUNNEL_START_LEVEL + std::to_string(levelNo));
}

void GameModel::boardStable()
{
    later(0.01, &GameModel::sendBoardStableEvent);
}

void GameModel::sendBoardStableEvent()
{
    _dispatcher.send(BoardEvent::BOARD_STABLE);
}

void GameModel::performGameEnding()
{
    if (!playing)
        return;
    // An empty board wins a level with isPOI(); any other level also needs its tasks done. Tasks
    // that are done win even with tiles left. If neither holds and the time is 0, the attempt
    // stays open and listeners only hear that the time is up.
    const bool isEmpty = BoardUtils::current().grid().countTiles() == 0;
    if (isEmpty || checkTaskDone())
        endGame(isPOI() || checkTaskDone() ? END_SUCCESS : END_TASKS_LOSE);
    else if (timeLeft() == 0)
        _dispatcher.send(GameEvent::TIME_IS_UP);
}

/// If the player leaves the level when the victory is certain, the level is won nevertheless.
void GameModel::endGame(const std::string& wanted)
{
    // The flag is set by the first call, so a second call, even one that comes while the panels
    // are closing, changes nothing. The order matters: without a started level the flag stays as
    // it is.
    if (!gameStarted() || std::exchange(_hasAttemptEnded, true))
        return;
    // isWon() and scoreLeftoverTiles() both need the flag playing to be true, so they come before
    // it is cleared.
    const bool isLeftAsWinner = wanted == END_EXIT && isWon();
    const std::string ending = isLeftAsWinner ? END_SUCCESS : wanted;
    if (isLeftAsWinner)
        scoreLeftoverTiles();
    playing = false;
    lastResult = {.gateUnlockedNo = -1};
    removeSavedVictory();
    HelpersModel::current().refundUnusedHelpers();
    _pause.clear();
    PopUpManager::current().closeAllPanels();
    if (EndGameLoopModel::isSetStarted())
        return EndGameLoopModel::current().endGame(_levelNo, ending, score);
    if (LiveOpsModel::isActive())
        return LiveOpsModel::current().endGame(_levelNo, ending, score);
    const LevelVO* level = LevelsModel::current().getLevel(_levelNo);
    if (!level)
        return;
    recordAttemptEnd(ending, *level, _matchTimes.timeToFinish(tilesLeft()));
}

void GameModel::leaveLevel(const GameEndVO& end)
{
    // The mode comes from the result and not from the model, whose own mode may have changed since
    // the attempt ended: recordSavedVictory, for one, sets it back to normal as soon as the result
    // is recorded.
    if (end.mode == EGL_MODE)
        return EndGameLoopModel::current().leaveLevel(end);
    if (end.mode == LIVE_OP_MODE)
        return LiveOpsModel::current().leaveLevel(end);
    _dispatcher.send(GameEvent::ADS);
    _dispatcher.send(GameEvent::END_GAME, {.endType = end.ending, .score = end.score, .stars = end.stars});
    _dispatcher.send(ScreenEvent::CHANGE_SCREEN,
                     {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::current().getMap(end.levelNo)}});
}

/// Writes all results and rewards to the player record, before any animation shows them.
void GameModel::recordAttemptEnd(const std::string& ending, const LevelVO& level, double timeToFinish)
{
    UserModel& user = UserModel::current();
    const bool isWon = ending == END_SUCCESS;
    const int stars = isWon ? starsForCurrentScore(_levelNo) : 0;
    user.endAttempt(ending, _levelNo, currentChestsNo());
    _dispatcher.send(GameEvent::END_GAME_CALLED, {.endType = ending, .score = score, .stars = stars});
    PopUpManager::current().closeAllPanels();
    // Taken before the chest item and saveUserScore below change the record, so these results say
    // what the player had before this victory was saved.
    lastResult.allItemsCollected = itemsCollectedNo() == CHESTS_PER_LEVEL;
    lastResult.wasZonePassed = user.isZonePassedByLevel(_levelNo);
    lastResult.wasLevelPassed = user.isLevelFinished(_levelNo);

    const double coinsMultiplier = SubscriptionModel::coinsMultiplier();
    // Two values depend on the order: scoreDone uses the score that was reached, since a loss sets
    // it to 0 only further down, and bestScore is still the one before this attempt is saved.
    GameEndVO end{.levelNo = _levelNo,
                  .mode = mode,
                  .ending = ending,
                  .completed = isWon,
                  .stars = stars,
                  .prize = user.getStarsPrize(user.getStarsWon(_levelNo, stars), coinsMultiplier),
                  .scoreDone = score >= LevelsModel::current().getLevelThreshold(1, _levelNo),
                  .tasksDone = !isPOI() && (isWon || checkTaskDone()),
                  .timeLeft = timeLeft(),
                  .bestScore = user.getBestScore(_levelNo),
                  .overallScore = user.getOverallScore()};
    for (const auto& [type, task] : tasks)
        end.taskResults.push_back({type, task->achieved >= task->amount, task->amount});
    const int boardLevelNo = BoardUtils::exists() ? BoardUtils::current().levelVO().number : _levelNo;
    const int tilesLeftOver = tilesLeft();
    const bool isClose = countIfCloseLoss(ending);
    if (isWon)
        giveVictoryCoins(boardLevelNo);
    else {
        ++_lostAttemptCount;
        score = 0;
    }
    end.score = score;
    // Compared with the best score before this attempt: 500 after 500 is no high score, 501 is.
    // After a loss, 0 is compared.
    end.isHighScore = score > end.bestScore;
    end.fails = _lostAttemptCount;
    end.totalAwardCoinsNo = lastResult.totalAwardCoinsNo;
    const int starCoins = hasWonNoLevel() ? 0 : end.prize; // these coins fly together with the coins for the victory
    const int paceKept = isWon ? static_cast<int>(timeToFinish) : 0;
    reportAttemptEnd(end, boardLevelNo, isClose, tilesLeftOver);
    if (isWon) {
        LivesModel::current().addLife();
        if (isPOI() && HelpersModel::current().getAmount(HelpersModel::INFINITY_TIME) > 0)
            HelpersModel::current().useHelper(HelpersModel::INFINITY_TIME);
        // Has to come before the next line, which reads the chest item chosen here.
        end.showChestPanel = prepareChestsPanel(level);
        end.showFlyingItemsPanel = isPOI() || end.showChestPanel || starCoins > 0 ||
                                   (user.maxCompletedLevel() != 1 && !lastResult.chestItem.name.empty());
    }
    user.saveUserScore(ending,
                       {.levelNo = _levelNo,
                        .score = score,
                        .stars = stars,
                        .isLost = !isWon,
                        .isFuuu = isClose,
                        .boosters_used = helpersUsed,
                        .difficulty = currentChestsNo(),
                        .rigMode = PredictionLevelSystem::rigModeNo(),
                        .ttf = paceKept},
                       coinsMultiplier);
    user.hideCoinsUntilLanded(starCoins);
    if (isPOI())
        savePoiTime(ending, level.level, paceKept);
    StatsController::current().sendStatsEvents();
    MapMerchantModel::current().endGame(_levelNo, isWon, isClose);
    EndGameLoopModel::current().checkToExpireRemove();
    DealsModel::current().getProgressiveSale();
    if (!isWon || isPOI())
        StatsController::current().clearRoundHash();
    _dispatcher.send(AttemptEvent::RECORDED, end);
}

/// If all tiles have to be removed, the remaining ones are counted here, because the task counts a tile only after its
/// animation.
bool GameModel::isWon() const
{
    const bool isForAllTiles = isPOI() || tasks.contains(TaskVO::COLLECT_TILES_TASK);
    // If not all tiles have to go, only the tasks that finish the level have to be done;
    // performGameEnding asks for all tasks instead.
    return playing && (isForAllTiles ? tilesLeft() == 0 : checkTaskDone(false));
}

/// Scores the tiles that are still on the board, so that the level can end before their animations do.
void GameModel::scoreLeftoverTiles()
{
    // The board is counted once before the loop, and each call stands for one tile without a
    // position. scoreUpdate moves the multiplier on each time, so later tiles can give more than
    // the first.
    for (int tiles = BoardUtils::exists() ? BoardUtils::current().grid().countTiles() : 0; tiles > 0; --tiles)
        scoreUpdate({});
}

/// Stores the victory on the device as soon as it is certain, because the game could be closed during the animations
/// that follow. Later changes are not stored: they are only points for the flowers that fall after a victory, and the
/// level ends right after them.
void GameModel::saveVictory()
{
    if (!isWon() || std::exchange(_isVictorySaved, true))
        return;
    // Points for the tiles still on the board are added in advance, with the multiplier as it is
    // now: 4 tiles at 10 points and a multiplier of 3 add 120. The score of the running attempt
    // does not change.
    const int leftovers = BoardUtils::current().grid().countTiles() *
                          ScoreRules::points(UserModel::current().getLevelWins(_levelNo)) * multiplier;
    StorageManager& storage = StorageManager::current();
    storage.getUserData().set(SAVED_VICTORY_KEY, Value::record({{"levelNo", _levelNo},
                                                                {"chests", _taskNo},
                                                                {"score", score + leftovers},
                                                                {"timeLeft", timeLeft()},
                                                                {"timeToFinish", _matchTimes.timeToFinish(tilesLeft())},
                                                                {"endGame", EndGameLoopModel::identifyCurrentLevel()},
                                                                {"liveOp", LiveOpsModel::identifyCurrentLevel()}}));
    storage.flushData();
}

/// Waits for the next frame, when all models have read the player record.
void GameModel::restoreStoredVictory()
{
    later(0, &GameModel::recordSavedVictory);
}

void GameModel::recordSavedVictory()
{
    const Value victory = StorageManager::current().getUserData()[SAVED_VICTORY_KEY];
    const auto whole = [&victory](const char* name) { return static_cast<int>(victory[name].integer()); };
    const LevelVO* level = victory.isRecord() ? LevelsModel::current().getLevel(whole("levelNo")) : nullptr;
    if (!level || gameStarted())
        return;
    const Value endlessPlace = victory["endGame"], eventPlace = victory["liveOp"];
    _levelNo = level->number;
    mode = endlessPlace ? EGL_MODE : eventPlace ? LIVE_OP_MODE : level->mode;
    // The number of chests comes from the stored victory, so that the level gets the task it was
    // played with and not one from the current item count. -1 leaves a level with isPOI() without
    // tasks.
    setTasksForLevel(isPOI() ? -1 : _levelNo, whole("chests"));
    // The victory was certain, so the tasks count as done; recordAttemptEnd compares these numbers
    // for the task results.
    for (const auto& [type, task] : tasks)
        task->achieved = task->amount;
    score = whole("score");
    // Starting the clock with the seconds that were left makes timeLeft() give them again, which
    // the coins for time depend on.
    startClock(whole("timeLeft"));
    lastResult = {.gateUnlockedNo = -1};
    // Removed before the results are booked, so that the same victory is not booked again.
    removeSavedVictory();
    if (endlessPlace)
        EndGameLoopModel::current().restoreStoredVictory(endlessPlace, score);
    else if (eventPlace)
        LiveOpsModel::current().restoreStoredVictory(eventPlace, score);
    else {
        MapMerchantModel::current().resumeGame(_levelNo);
        recordAttemptEnd(END_SUCCESS, *level, victory["timeToFinish"].number());
    }
    tasks.clear();
    mode = NORMAL_MODE;
}

/// Each victory has at least one star, even with a low score: tiles that are removed by a single tap give no points.
int GameModel::starsForCurrentScore(int levelNo) const
{
    // Goes down from 3 until the score reaches the threshold of that number. With thresholds of
    // 200 for two stars and 300 for three, a score of 250 gives 2. The threshold for one star is
    // not asked.
    int stars = 3;
    while (stars > 1 && score < LevelsModel::current().getLevelThreshold(stars, levelNo))
        --stars;
    return stars;
}

/// Counts a loss with only a few tiles left. Returns false if the attempt did not end like that.
bool GameModel::countIfCloseLoss(const std::string& ending)
{
    // A number of tiles equal to the limit still counts as close.
    if (ending == END_EXIT || ending == END_SUCCESS || tilesLeft() > RigTables::CLOSE_ATTEMPT_IS_LESS_THAN_TILES)
        return false;
    UserVO& user = *UserModel::current().user();
    ++user.levels[_levelNo].closeFails;
    ++user.attempt(_levelNo, currentChestsNo()).closeFails;
    return true;
}

/// New players have not seen the map yet, so their coins are added at once. For other players, coins fly to the purse
/// on the map.
bool GameModel::hasWonNoLevel()
{
    return UserModel::current().maxCompletedLevel() == 0;
}

void GameModel::giveVictoryCoins(int boardLevelNo)
{
    const int base = coinAward();
    // A base of 0 also stops the coins for time. Once all items of a level are collected, its
    // victories bring no coins, except with isPOI().
    if ((lastResult.allItemsCollected && !isPOI()) || base == 0)
        return;
    lastResult.awardCoinsNo = base;
    // The multiplier applies to the sum, and the fraction is dropped: a base of 20 with 5 for time
    // and a multiplier of 1.5 gives 37.
    lastResult.totalAwardCoinsNo = static_cast<int>((base + coinsPerSec()) * SubscriptionModel::coinsMultiplier());
    StatsController::current().awardStatLevelWon(lastResult.totalAwardCoinsNo, boardLevelNo);
    UserModel& user = UserModel::current();
    if (hasWonNoLevel())
        user.creditSilently({.coins = lastResult.totalAwardCoinsNo});
    else
        user.earnCoins(lastResult.totalAwardCoinsNo);
}

/// Chooses the item for the victory, and returns true if the panel with the chests is shown. Some levels give their
/// first item without that panel.
bool GameModel::prepareChestsPanel(const LevelVO& level)
{
    if (isPOI())
        return static_cast<bool>(Context::config()["SHOW_TREASURE_POI_PANEL"]);
    if (lastResult.allItemsCollected)
        return false;
    lastResult.chestItem = ChestItem::giveChestItem(level);
    lastResult.gotNeededItem = lastResult.chestItem.isNeededForHouse;
    // A level that was passed before shows the panel; at a first victory, levels that collect
    // their first item automatically skip it. The flag wasLevelPassed was read before this victory
    // was saved.
    return lastResult.wasLevelPassed || !LevelsModel::current().isAutoCollectFirstItem(level.number);
}

void GameModel::reportAttemptEnd(const GameEndVO& end, int boardLevelNo, bool isClose, int tilesLeftOver)
{
    constexpr int MAX_REPORTED_POI_SECONDS = 1200, LAST_LEVEL_WITH_VICTORY_STATISTICS = 50,
                  LAST_POI_WITH_VICTORY_STATISTICS = 3;
    StatsController& reports = StatsController::current();
    // Sent ahead of the early return, so that the click counters are reported and reset after a
    // loss too.
    sendClickStat(boardLevelNo);
    if (!end.completed)
        return reports.levelFailedStat(
            {.levelNo = boardLevelNo, .ending = end.ending, .wasNearlyWon = isClose, .tilesLeft = tilesLeftOver});
    reports.levelCompleteStat({.levelNo = boardLevelNo,
                               .score = end.score,
                               .stars = end.stars,
                               .poiTime = isPOI() ? std::min(timePlayed(), MAX_REPORTED_POI_SECONDS) : 0,
                               .tilesLeft = finishedLevelTiles});
    // Levels with isPOI() are reported by this number, up to 3, and other levels by their level
    // number, up to 50.
    const int poi = LevelsModel::current().getPoiLevel(end.levelNo);
    if (isPOI() ? poi <= LAST_POI_WITH_VICTORY_STATISTICS : end.levelNo <= LAST_LEVEL_WITH_VICTORY_STATISTICS)
        FunnelController::funnel(LangManager::current().setKeywords(isPOI() ? FunnelController::FUNNEL_POI_X_FINISH
                                                                            : FunnelController::FUNNEL_LEVEL_X_WON,
                                                                    isPOI() ? poi : end.levelNo));
}

void GameModel::savePoiTime(const std::string& ending, int poi, int timeToFinish) const
{
    constexpr int MAX_SAVED_POI_SECONDS = 1200, LAST_POI_STAGE = 2;
    CustomDataModel& times = CustomDataModel::current();
    // Starts from the stored record, so an attempt that changes nothing writes it back as it was.
    // A victory after 1500 seconds is saved as 1200; a timeout counts as an entry from stage 2 on.
    PoiTimeVO record = times.getPoiTime(poi);
    if (ending == END_SUCCESS)
        record.time = std::min(timeToFinish, MAX_SAVED_POI_SECONDS);
    if (ending == END_TIMEOUT && poiStage >= LAST_POI_STAGE)
        ++record.entries;
    times.updatePoiTime(record);
}

int GameModel::attempts() const
{
    const bool isHouse = LevelsModel::current().getMode(_levelNo) == POI_MODE; // `isPOI` is false once the map is shown
    // The record counts losses, so 2 fails make this the third attempt. They are counted
    // separately for each number of chests; a house level uses 0 there.
    return UserModel::current().user()->attempt(_levelNo, isHouse ? 0 : _taskNo).fails + 1;
}

CurrentAttempt GameModel::currentAttempt() const
{
    const int task = currentChestsNo();
    return {mode, _levelNo, task,
            EndGameLoopModel::isSetStarted() ? EndGameLoopModel::current().attempt()
            : LiveOpsModel::isActive()       ? LiveOpsModel::current().formatAttempt()
                                             : UserModel::current().user()->attempt(_levelNo, task)};
}

const LevelVO::Symbols& GameModel::getDuplicate(const LevelVO& level) const
{
    // There are three sets of symbols, each with an easy version. Endless and event levels take
    // the gold set whatever the task is; otherwise task 0 takes gold, task 2 and levels of the
    // mode POI_LEVEL take tiles, and the rest take suits.
    const bool isEasy = PredictionLevelSystem::isEasy();
    const bool isEndlessOrEvent = EndGameLoopModel::isSetStarted() || LiveOpsModel::isActive();
    if (!isEndlessOrEvent && (level.mode == LevelVO::POI_LEVEL || _taskNo == 2))
        return isEasy ? level.easyTilesDuplicate : level.tilesDuplicate;
    if (isEndlessOrEvent || _taskNo == 0)
        return isEasy ? level.easyGoldDuplicate : level.goldDuplicate;
    return isEasy ? level.easySuitsDuplicate : level.suitsDuplicate;
}

bool GameModel::clickableTilesReveal() const
{
    const Value config = Context::config();
    if (_hasUnlimitedLamp) // the lamp marks free tiles itself
        return false;
    if (config["CLICKABLE_TILES_REVEAL"])
        return true;
    // With a limit of 5, a regular level shows free tiles while the highest completed level is 4
    // or less, so this help ends once level 5 is won.
    return isPOI() ? 0 < _levelNo && _levelNo <= config["FREE_LAMP_EFFECT_FIRST_X_POI_LEVELS"].integer()
                   : UserModel::current().maxCompletedLevel() < config["FREE_LAMP_EFFECT_FIRST_X_LEVELS"].integer();
}

bool GameModel::checkPoiReady(int levelNo)
{
    const LevelVO* level = LevelsModel::current().getLevel(levelNo);
    return !level || std::ranges::all_of(level->requiredItems, [&](const RequiredItem& item) {
        // The offset is taken off first: with 7 items, an offset of 5 and 2 needed, 2 are left and
        // the level is ready. An unknown level counts as ready.
        return ItemsModel::current().getAmount(item.name) - level->itemOffset(item.name) >= item.amount;
    });
}

int GameModel::setTasksForLevel(int levelNo, int openedChests)
{
    tasks.clear();
    // -1 asks for no tasks: the old ones are gone, and _taskNo keeps its value.
    if (levelNo == -1)
        return -1;
    if (openedChests < 0)
        openedChests = ItemsModel::current().collectedAmountForLevel(levelNo);
    // Once all chests are open there is no next task, so one is drawn at random. Either way
    // _taskNo can be used as an index into ORDER_BY_CHESTS.
    _taskNo = openedChests < CHESTS_PER_LEVEL ? openedChests : MathUtil::randomInt(0, CHESTS_PER_LEVEL - 1);
    if (const LevelVO* level = LevelsModel::current().getLevel(levelNo)) {
        const auto task = level->tasks.find(TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(_taskNo)]);
        if (task != level->tasks.end()) {
            // The attempt gets a task object of its own, so that progress does not touch the
            // level's definition, which later attempts read again.
            tasks[task->first] = std::make_shared<TaskVO>(task->second);
            tasks[task->first]->achieved = 0;
        }
    }
    return _taskNo;
}

int GameModel::itemsCollectedNo() const
{
    return ItemsModel::current().collectedAmountForLevel(_levelNo);
}

bool GameModel::checkTaskDone(bool includeAllTasks) const
{
    // Without a TasksSystem no task counts as done. A stored victory may be booked without a
    // board, so recordAttemptEnd looks at the ending before it asks here.
    if (isPOI() || !TasksSystem::exists())
        return false;
    const TasksSystem& board = TasksSystem::current();
    return includeAllTasks ? board.isAllTasksDone() : board.isFinishTasksDone();
}

void GameModel::tasksUpdate(const std::vector<std::string>& taskTypes, bool isFinish)
{
    if (playing)
        _dispatcher.send(ScoreEvent::TASKS_UPDATE, {.taskTypes = taskTypes, .isFinish = isFinish});
}

std::string GameModel::currentTasksForStatCompleted() const
{
    struct Label {
        const char *type, *first, *again;
    };
    static constexpr Label TASK_LABELS[] = {
        {TaskVO::COLLECT_GOLDEN_TASK, "Easy - Green Gems", " - Green Gems"},
        {TaskVO::COLLECT_GEMS_TASK, "Medium - Marbled Tiles", " - Marbled Tiles"},
        {TaskVO::COLLECT_TILES_TASK, "Hard - All Tiles", " - All Tiles"},
    };
    // Endless levels come before completed ones. With a prefix, the second label is used:
    // COLLECT_TILES_TASK gives "Hard - All Tiles" at first and "Completed - All Tiles" once all
    // items are collected.
    const char* prefix = EndGameLoopModel::isSetStarted()         ? "End Game"
                         : itemsCollectedNo() == CHESTS_PER_LEVEL ? "Completed"
                                                                  : nullptr;
    for (const auto& [type, first, again] : TASK_LABELS)
        if (tasks.contains(type))
            return prefix ? std::string(prefix) + again : first;
    return POI_MODE;
}

void GameModel::startClock(int seconds)
{
    _levelTotalTime = seconds;
    _attemptClock.start(seconds);
}

int GameModel::timeLimit(const LevelVO& level) const
{
    if (isPOI())
        return ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, level.level)
                   ? INFINITY_TIME
                   : TimeLimits::getPoiTime(level);
    const int stage = itemsCollectedNo();
    // Has to come before the lookup, because the stage is the index into ORDER_BY_CHESTS, which
    // has one entry for each chest.
    if (stage >= CHESTS_PER_LEVEL)
        return INFINITY_TIME;
    const auto task = tasks.find(TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(stage)]);
    // A time in the task itself wins. Without one, the first chest has no limit, and later chests
    // get theirs from TimeLimits.
    if (task != tasks.end() && task->second->time > 0)
        return task->second->time;
    return stage == 0 ? INFINITY_TIME : TimeLimits::getChestTimeLimit(level, stage);
}

void GameModel::makeMatch(int tiles)
{
    _matchTimes.add(Clock::current().now(), tiles, Context::config()["MAX_TIME_BETWEEN_MATCH"].number());
}

std::string GameModel::matchTimesInfo() const
{
    return _matchTimes.traceInfo(tilesLeft(), Context::config()["MAX_TIME_BETWEEN_MATCH"].number());
}

int GameModel::coinAward() const
{
    return isPOI() ? CoinAwards::TUNING->poiCoins : CoinAwards::forChest(itemsCollectedNo());
}

int GameModel::coinsPerSec() const
{
    return isInfinityTime() ? 0 : CoinAwards::forTimeLeft(timeLeft(), isPOI());
}

int GameModel::scoreUpdate(const std::vector<Point>& positions, bool usedBomb)
{
    if (!playing)
        return 0;
    // Updated first, so the match that comes now already counts with the new multiplier, which
    // moves on even if the points turn out to be 0.
    multiplier = ScoreRules::multiplier(multiplier);
    const UserModel& user = UserModel::current();
    const int points = ScoreRules::points(user.getLevelWins(_levelNo)) * multiplier;
    if (points == 0)
        return 0;
    score += points;
    const BoardUtils& board = BoardUtils::current();
    sendScoreUpdate(points, positions, board.tilesLeft(), board.completePercent(), usedBomb);
    return points;
}

void GameModel::undoScore(int points)
{
    // Takes points with the multiplier already included, as scoreUpdate returns them. The
    // multiplier stays as it is, and the event carries the negative number.
    score -= points;
    const BoardUtils& board = BoardUtils::current();
    sendScoreUpdate(-points, {}, board.tilesLeft(), board.completePercent(), false);
}

void GameModel::updateFlowersScore(int points, const std::vector<Point>& positions)
{
    if (!playing)
        return;
    // These points are added as given, without the multiplier, and the event reports 0 tiles.
    score += points;
    sendScoreUpdate(points, positions, 0, BoardUtils::current().completePercent(), false);
}

void GameModel::sendScoreUpdate(int points, const std::vector<Point>& positions, int countTiles, int percent,
                                bool usedBomb)
{
    _dispatcher.send(
        ScoreEvent::SCORE_UPDATE,
        {.pos = positions, .score = points, .percent = percent, .countTiles = countTiles, .usedBomb = usedBomb});
}

StatsContext GameModel::statsContext() const
{
    // attempts() looks up the level in the player record, so it is asked only for a level number
    // above 0; otherwise 1 is reported. A level without a time limit reports no value for the time
    // left.
    return {.maxLevel = UserModel::current().maxCompletedLevel(),
            .levelNo = _levelNo,
            .levelMode = LevelsModel::current().getMode(_levelNo),
            .attempts = _levelNo > 0 ? attempts() : 1,
            .taskNames = currentTasksForStatCompleted(),
            .timeLeft = isInfinityTime() ? std::nullopt : std::optional(timeLeft()),
            .isRigged = PredictionLevelSystem::isRigged(),
            .isEasy = PredictionLevelSystem::isEasy(),
            .tilesLeft = tilesLeft(),
            .hasBoughtHelpers = HelpersModel::current().hasBoughtHelpers(),
            .areZoneItemsCollected = ItemsModel::current().needItemsForZoneByLevel(_levelNo).empty(),
            .levelHasNeededItem = ItemsModel::current().hasLevelNeededItem(_levelNo),
            .coinsMultiplier = SubscriptionModel::coinsMultiplier(),
            .dailyBonusDay = DailyBonusModel::current().getSequentialDay(),
            .endlessLevels = EndGameLoopModel::current().eventStats(),
            .liveOp = LiveOpsModel::current().eventStats(),
            .merchant = MapMerchantModel::current().eventStats()};
}

void GameModel::sendClickStat(int levelNo)
{
    // The pairs hold references to the counters, so setting the count to 0 clears the member
    // itself for the next attempt.
    for (auto& [name, count] :
         std::initializer_list<std::pair<const char*, int&>>{{"match_clicks", match_clicks},
                                                             {"deselect_other_tile_clicks", deselect_other_tile_clicks},
                                                             {"deselect_clicks", deselect_clicks},
                                                             {"empty_clicks", empty_clicks},
                                                             {"unselectable_clicks", unselectable_clicks}}) {
        StatsController::current().clickStat(levelNo, name, count);
        count = 0;
    }
}
