#include "model/GameModel.h"

#include "controller/Context.h"
#include "controller/FunnelController.h"
#include "controller/StatsController.h"
#include "controller/Wiring.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/ScoreEvent.h"
#include "events/SoundEvent.h"
#include "managers/PopUpManager.h"
#include "model/EndGameLoopModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "systems/attempt/CoinAwards.h"
#include "systems/attempt/ScoreRules.h"
#include "systems/attempt/TimeLimits.h"
#include "systems/board/BoardUtils.h"
#include "systems/difficulty/PredictionLevelSystem.h"
#include "systems/tasks/TasksSystem.h"
#include "time/Clock.h"
#include "tween/Tween.h"
#include "utils/MathUtil.h"

static const Wiring::Tuning tuning{CoinAwards::readTuning};

namespace {

constexpr int CHESTS = static_cast<int>(TasksSystem::ORDER_BY_CHESTS.size()); // of each level
constexpr int LAST_REPORTED_START = 50;

} // namespace

void GameModel::setState(State state)
{
    _state = state;
    _dispatcher.send(SoundEvent::UPDATE_SCREEN);
}

// ---- its course

void GameModel::startGame(int levelNo)
{
    if (gameStarted())
        return;
    match_clicks = deselect_other_tile_clicks = deselect_clicks = empty_clicks = unselectable_clicks = 0;
    _matchTimes = {};
    _timeToFinish = 0;
    finishedLevelTiles = 0;
    UserModel& user = UserModel::current();
    user.currentLevel = levelNo;
    StatsController::current().setStatsData("movesLeftAtEnding", 0);
    StatsController::current().setStatsData("movesAdded", 0);

    const LevelsModel& levels = LevelsModel::current();
    _levelNo = levelNo;
    mode = levels.getMode(levelNo);
    score = 0;
    multiplier = 1;
    activeHelper.clear();
    ++gameSessionsCounter;
    _isPaused = false;
    _isInfinityTime = true;
    _timeLeft = _levelTotalTime = INFINITY_TIME;
    setGameStarted(true);
    levelUsedTiles = 0;
    _levelTotalTiles = levels.getLevelTotalTiles(levelNo);

    if (int64_t& firstAttempt = user.user()->levelFirstAttempts[levelNo]; firstAttempt == 0)
        firstAttempt = user.user()->currentTime;
    StatsController::current().setRoundHash();
    if (const LevelVO* level = levels.getLevel(levelNo))
        chooseTime(*level);

    _dispatcher.send(GameEvent::START_GAME, {.level = levelNo, .mode = mode}); // the board is built and dealt here

    StatsController::current().levelStartStat(PredictionLevelSystem::isRigged(), PredictionLevelSystem::isEasy(),
                                              _isInfinityTime ? -1 : _timeLeft, levelNo);
    if (levelNo == 1)
        FunnelController::funnel(FunnelController::FUNNEL_LEVEL_STARTED1);
    else if (levelNo <= LAST_REPORTED_START)
        FunnelController::funnel(FunnelController::FUNNEL_START_LEVEL + std::to_string(levelNo));
}

void GameModel::pauseGame(bool lockBoard)
{
    if (!gameStarted())
        return;
    _isPaused = true;
    _dispatcher.send(GameEvent::PAUSE_GAME, {.level = UserModel::current().currentLevel, .lockBoard = lockBoard});
}

void GameModel::resumeGame()
{
    _isPaused = false;
    if (gameStarted())
        _dispatcher.send(GameEvent::RESUME_GAME, {.level = UserModel::current().currentLevel});
}

void GameModel::boardStable(bool immediately)
{
    later(immediately ? 0.01 : 0.5, &GameModel::tellStable);
}

void GameModel::tellStable()
{
    _dispatcher.send(BoardEvent::BOARD_STABLE);
}

void GameModel::performGameEnding()
{
    if (!gameStarted() || !playing)
        return;
    pauseGame();
    const bool isEmpty = BoardUtils::current().grid().countTiles() == 0;
    if (isPOI() && isEmpty)
        later(0.033, &GameModel::endGame, std::string(END_SUCCESS));
    else if (!isPOI() && (isEmpty || checkTaskDone()))
        endGame(checkTaskDone() ? END_SUCCESS : END_TASKS_LOSE);
}

void GameModel::endGame(const std::string& ending)
{
    if (!gameStarted() || !playing)
        return;
    pauseGame();
    playing = false;
    PopUpManager::current().closeAllPanels();
    gateUnlockedNo = -1;
    wasLevelPassed = UserModel::current().isLevelFinished(_levelNo);
    _dispatcher.send(GameEvent::END_GAME_CALLED, {.endType = ending, .score = score});
    sendClickStat(_levelNo);
}

// ---- the level

int GameModel::attempts() const
{
    return UserModel::current().user()->attempt(UserModel::current().currentLevel, currentChestsNo()).fails + 1;
}

const LevelVO::Symbols& GameModel::getDuplicate(const LevelVO& level) const
{
    const bool isEasy = PredictionLevelSystem::isEasy();
    const bool isOtherRoad = EndGameLoopModel::isSetStarted() || LiveOpsModel::isActive();
    if (!isOtherRoad && (level.mode == LevelVO::POI || _stage == 2))
        return isEasy ? level.easyTilesDuplicate : level.tilesDuplicate;
    if (isOtherRoad || _stage == 0)
        return isEasy ? level.easyGoldDuplicate : level.goldDuplicate;
    return isEasy ? level.easySuitsDuplicate : level.suitsDuplicate;
}

bool GameModel::clickableTilesReveal() const
{
    const Value config = Context::config();
    if (config["CLICKABLE_TILES_REVEAL"] || SubscriptionModel::hasUnlimitedLamp())
        return true;
    return isPOI() ? 0 < _levelNo && _levelNo <= config["FREE_LAMP_EFFECT_FIRST_X_POI_LEVELS"].whole()
                   : UserModel::current().maxCompletedLevel() < config["FREE_LAMP_EFFECT_FIRST_X_LEVELS"].whole();
}

bool GameModel::checkPoiReady(int levelNo)
{
    const LevelVO* level = LevelsModel::current().getLevel(levelNo);
    return !level || std::ranges::all_of(level->requiredItems, [&](const RequiredItem& item) {
        const auto offset = level->requiredItemsOffset.find(item.name);
        const int spent = offset == level->requiredItemsOffset.end() ? 0 : offset->second;
        return ItemsModel::current().getAmount(item.name) - spent >= item.amount;
    });
}

// ---- what it plays for

int GameModel::setTasksForLevel(int levelNo, int openedChests)
{
    tasks.clear();
    if (levelNo == -1)
        return -1;
    if (openedChests == -1)
        openedChests = ItemsModel::current().collectedAmountForLevel(levelNo);
    _stage = openedChests < CHESTS ? openedChests : MathUtil::randomInt(0, CHESTS - 1);
    if (const LevelVO* level = LevelsModel::current().getLevel(levelNo)) {
        const auto task = level->tasks.find(TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(_stage)]);
        if (task != level->tasks.end()) {
            tasks[task->first] = std::make_shared<TaskVO>(task->second);
            tasks[task->first]->achieved = 0;
        }
    }
    return _stage;
}

int GameModel::itemsCollectedNo() const
{
    return ItemsModel::current().collectedAmountForLevel(_levelNo);
}

bool GameModel::checkTaskDone(bool includeAllTasks) const
{
    const auto isDone = [](const auto& task) { return task.second->achieved >= task.second->amount; };
    return !isPOI() && (includeAllTasks || !tasks.empty()) && std::ranges::all_of(tasks, isDone);
}

void GameModel::tasksUpdate(const std::vector<std::string>& taskTypes, bool isFinish)
{
    if (gameStarted() && playing)
        _dispatcher.send(ScoreEvent::TASKS_UPDATE, {.taskTypes = taskTypes, .isFinish = isFinish});
}

std::string GameModel::currentTasksForStatCompleted() const
{
    struct Label {
        const char *type, *first, *again;
    };
    static constexpr Label LABELS[] = {
        {TaskVO::COLLECT_GOLDEN_TASK, "Easy - Green Gems", " - Green Gems"},
        {TaskVO::COLLECT_GEMS_TASK, "Medium - Marbled Tiles", " - Marbled Tiles"},
        {TaskVO::COLLECT_TILES_TASK, "Hard - All Tiles", " - All Tiles"},
    };
    const char* prefix = EndGameLoopModel::isSetStarted() ? "End Game"
                         : itemsCollectedNo() == CHESTS   ? "Completed"
                                                          : nullptr;
    for (const auto& [type, first, again] : LABELS)
        if (tasks.contains(type))
            return prefix ? std::string(prefix) + again : first;
    return POI_MODE;
}

// ---- time

void GameModel::setTimeLeft(int seconds)
{
    _timeLeft = std::max(seconds, 0);
    if (_timeLeft == 0)
        tellStable();
}

void GameModel::chooseTime(const LevelVO& level)
{
    _levelTotalTime = _timeLeft = timeLimit(level);
    _isInfinityTime = _timeLeft == INFINITY_TIME;
}

int GameModel::timeLimit(const LevelVO& level) const
{
    if (isPOI())
        return ItemsModel::current().hasGotForLevel(ItemsModel::INFINITY_TIME, level.level) ? INFINITY_TIME
                                                                                            : level.time;
    const int stage = itemsCollectedNo();
    if (stage >= CHESTS)
        return INFINITY_TIME;
    const auto task = tasks.find(TasksSystem::ORDER_BY_CHESTS[static_cast<size_t>(stage)]);
    if (task != tasks.end() && task->second->time > 0)
        return task->second->time;
    return stage == 0 ? INFINITY_TIME : TimeLimits::getStageTime(level, stage);
}

void GameModel::makeMatch(bool allTaskDone)
{
    _matchTimes.add(Clock::current().now(), Context::config()["MAX_TIME_BETWEEN_MATCH"].number());
    if (allTaskDone)
        _timeToFinish = _matchTimes.timeToFinish(tilesLeft());
}

int GameModel::coinAward() const
{
    return isPOI() ? CoinAwards::TUNING->poi : CoinAwards::forChest(itemsCollectedNo());
}

int GameModel::coinsPerSec() const
{
    return _isInfinityTime ? 0 : CoinAwards::forTime(_timeLeft, isPOI());
}

// ---- points

int GameModel::scoreUpdate(const std::string& type, const std::vector<Point>& positions, bool usedBomb)
{
    if (!gameStarted() || !playing)
        return 0;
    multiplier = ScoreRules::multiplier(multiplier);
    const UserModel& user = UserModel::current();
    const int points = ScoreRules::points(type, user.getLevelWins(user.currentLevel)) * multiplier;
    if (points == 0)
        return 0;
    score += points;
    const BoardUtils& board = BoardUtils::current();
    tellScore(points, positions, board.tilesLeft(), board.completePercent(), usedBomb);
    return points;
}

void GameModel::undoScore(int points)
{
    score -= points;
    tellScore(-points, {}, tilesLeft(), _levelTotalTiles == 0 ? 0 : 100 * levelUsedTiles / _levelTotalTiles, false);
}

void GameModel::updateFlowersScore(int points, const std::vector<Point>& positions)
{
    if (!gameStarted() || !playing)
        return;
    score += points;
    tellScore(points, positions, 0, BoardUtils::current().completePercent(), false);
}

void GameModel::tellScore(int points, const std::vector<Point>& positions, int countTiles, int percent, bool usedBomb)
{
    _dispatcher.send(
        ScoreEvent::SCORE_UPDATE,
        {.pos = positions, .score = points, .percent = percent, .countTiles = countTiles, .usedBomb = usedBomb});
}

// ---- reports

void GameModel::sendClickStat(int levelNo)
{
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
