#include "view/game/Game.h"

#include "events/BoardEvent.h"
#include "events/HelperEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/UserModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "text/TextField.h"
#include "time/Timer.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/bars/TasksBar.h"
#include "view/game/elements/CometTail.h"

#include <algorithm>
#include <sstream>

static const DataReaders::TuningReader tuningReader{
    [](const Value& data) { Game::LEVEL_AUTO_ZOOM_TIME = data["LEVEL_AUTO_ZOOM_TIME"].number(); }};

namespace {

// The board is scaled again only if the width or height of all tiles together has changed by more than this.
constexpr double MIN_BOARD_SIZE_CHANGE_TO_ZOOM = 40;
constexpr double NEXT_STAGE_DELAY = 1.7;   // seconds from the end of a stage until the next board is created
constexpr double STAGE_REPORT_DELAY = 0.5; // seconds from the creation of a stage's board until its start is reported
constexpr int LAST_HOUSE_WITH_REPORTED_STAGES = 3; // the stages of the first houses are reported, up to this one
constexpr int MAX_REPORTED_HOUSE_SECONDS = 1200;

} // namespace

Game::Game(EventSender& dispatcher, IGameScreen& screen) : _dispatcher(dispatcher), _screen(screen)
{
    listen(_dispatcher, GameEvent::START_GAME, &Game::onStartGame);
    listen(_dispatcher, GameEvent::END_GAME_CALLED, &Game::onEndGameCalled);
    listen(_dispatcher, GameEvent::END_GAME, &Game::onEndGame);
    listen(_dispatcher, GameEvent::PAUSE_GAME, &Game::onPauseGame);
    listen(_dispatcher, GameEvent::RESUME_GAME, &Game::onResumeGame);
    listen(_dispatcher, HelperEvent::ACTIVATE_HELPER, &Game::onPauseGame);
    listen(_dispatcher, HelperEvent::HELPER_USED, &Game::onHelperUsed);
    listen(_dispatcher, HelperEvent::HELPER_REFUSED, &Game::onHelperUsed);
    listen(_dispatcher, BoardEvent::BOARD_STABLE, &Game::onBoardStable);
    listen(_dispatcher, ScoreEvent::SCORE_UPDATE, &Game::onScoreUpdate);
    listen(_dispatcher, ScreenEvent::RESIZE, &Game::onResize);
}

void Game::dispose()
{
    CometTail::current().clean();
    Container::dispose();
}

void Game::onStartGame(const GameEvent::AttemptStart& event)
{
    CometTail::current().clean();
    isFlowersTime = false;
    if (const LevelVO* level = LevelsModel::current().getLevel(event.level))
        startBoard(*level);
}

void Game::startBoard(const LevelVO& level)
{
    GameModel& game = GameModel::current();
    PredictionLevelSystem::checkRigMode(level, game.currentAttempt());
    const bool isCandidate = PredictionLevelSystem::isEasyModeCandidate;
    if (LiveOpsModel::isActive())
        LiveOpsModel::current().startAttempt(isCandidate);
    else
        UserModel::current().startAttempt(isCandidate, level.number, game.currentChestsNo());
    UserModel::current().recordBoardStartTime(level.number);
    game.activeHelper.clear();
    game.poiStage = std::max(0, level.order - 1);
    _board = addChild(make<Board>(level, _dispatcher, _screen));
    _board->setVisible(level.order <= 1); // later stages stay hidden until the door between two stages has closed
    fit(0);
    _dispatcher.send(GameEvent::TASKS_UPDATED);
}

void Game::removeBoard()
{
    _screen.hideHelperHint();
    if (const Ref<Board> board = std::exchange(_board, nullptr))
        board->dispose();
}

/// The tiles that are left stay visible until the curtain has closed, but are no longer part of a board.
void Game::onEndGame()
{
    if (_board)
        for (const Ref<DisplayObject>& layer : std::vector(_board->children()))
            addChildKeepingPosition(*layer);
    removeBoard();
}

void Game::onEndGameCalled()
{
    cancelLater(&Game::startHouseStageWhenUnpaused);
    cancelLater(&Game::reportLevelStart);
    _screen.hideHelperHint();
}

void Game::onPauseGame()
{
    if (_board)
        _board->onPauseGame();
}

/// The pause may have been an offer of more moves that the player has declined, so the board checks again what to do.
void Game::onResumeGame()
{
    if (!_board)
        return;
    _board->onResumeGame();
    if (!_board->boardUtils().hasNextMatch())
        onBoardStable();
}

void Game::onHelperUsed()
{
    if (_board && !GamePause::isOn())
        _board->onResumeGame();
    timer(100ms, &Game::sendBoardStable);
}

void Game::sendBoardStable()
{
    _dispatcher.send(BoardEvent::BOARD_STABLE);
}

void Game::onBoardStable()
{
    GamePause::current().callWhenUnpaused(*this, &Game::continueAttemptAfterAnimations);
}

void Game::continueAttemptAfterAnimations()
{
    const GameModel& game = GameModel::current();
    if (!_board || !game.playing)
        return;
    const bool isEmpty = _board->boardUtils().tilesLeft() == 0;
    if (isEmpty || game.checkTaskDone(false))
        _dispatcher.send(BoardEvent::BOARD_STOP);
    if (isAnimationRunning() && (isEmpty || game.timeLeft() > 0))
        return;
    if (!(game.isPOI() && isEmpty && tryToStartNextStage()))
        checkEndingAndReshuffle();
}

/// Some animations that delay the end are still running. Each of them calls `onBoardStable` when it ends.
bool Game::isAnimationRunning() const
{
    return isFlowersTime || _visiblePointsTextCount > 0 || TasksBar::HAS_RUNNING_ANIMATION ||
           _board->boardUtils().tasks().hasAnimation() || _board->hasRemovedTiles();
}

void Game::checkEndingAndReshuffle()
{
    if (_board && !_board->checkEndingAndReshuffle())
        _dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL,
                         {.trigger = "stableBoard", .triggerValue = GameModel::current().levelNo()});
}

/// Starts the change to the next stage of the house. Returns false if there is none.
bool Game::tryToStartNextStage()
{
    const LevelVO& level = _board->boardUtils().levelVO();
    const LevelVO* next = LevelsModel::current().getPoiLevels(level.level, level.order + 1);
    if (level.level <= LAST_HOUSE_WITH_REPORTED_STAGES)
        FunnelController::funnel(LangManager::current().setKeywords(FunnelController::FUNNEL_POI_X_STAGE_Y_FINISH,
                                                                    level.level, level.order));
    if (!next)
        return false;
    reportStageEnd(level);
    removeBoard();
    if (onNextStage)
        onNextStage(*next);
    later(NEXT_STAGE_DELAY, &Game::startHouseStageWhenUnpaused, *next);
    return true;
}

void Game::startHouseStageWhenUnpaused(const LevelVO& level)
{
    GamePause::current().callWhenUnpaused(*this, &Game::startHouseStage, level);
}

void Game::startHouseStage(const LevelVO& level)
{
    startBoard(level);
    later(STAGE_REPORT_DELAY, &Game::reportLevelStart, level.number);
}

void Game::reportStageEnd(const LevelVO& level) const
{
    GameModel& game = GameModel::current();
    game.sendClickStat(level.number);
    StatsController::current().levelCompleteStat({.levelNo = level.number,
                                                  .score = game.score,
                                                  .poiTime = std::min(game.timePlayed(), MAX_REPORTED_HOUSE_SECONDS)});
}

void Game::reportLevelStart(int levelNo)
{
    const GameModel& game = GameModel::current();
    StatsController::current().setRoundHash();
    StatsController::current().levelStartStat(levelNo,
                                              game.isInfinityTime() ? StatsController::NO_TIME_LIMIT : game.timeLeft());
}

/// The layout describes the board's area for one size of the display stage. On larger or smaller stages, the area
/// changes by the same amount. Wide stages have an area of their own for houses, whose clock hangs in the middle.
Rect Game::availableBoardArea() const
{
    const bool isWide = Context::isLandscape();
    Rect space = LayoutManager::askRectangle(!isWide                        ? "GameScreen_Portrait.boardSpace"
                                             : GameModel::current().isPOI() ? "GameScreen.boardSpacePoi"
                                                                            : "GameScreen.boardSpace");
    const Point layout = LayoutManager::getDefaultLayoutSize(isWide);
    space.width += AlignUtil::STAGE_WIDTH - layout.x;
    space.height += AlignUtil::STAGE_HEIGHT - layout.y;
    const double notch = DisplayUtil::notchOffset(DisplayUtil::IPHONE_Y_OFFSET_N);
    space.y += notch;
    space.height -= notch;
    return space;
}

void Game::onResize()
{
    if (_board)
        fit(0);
}

void Game::scaleBoard(bool isUndo)
{
    if (!_board || (!isUndo && _board->scaleX() >= Board::MAX_SCALE))
        return;
    const Rect area = _board->tilesBounds();
    if (std::abs(area.width - _lastTilesBounds.width) > MIN_BOARD_SIZE_CHANGE_TO_ZOOM ||
        std::abs(area.height - _lastTilesBounds.height) > MIN_BOARD_SIZE_CHANGE_TO_ZOOM)
        fit(LEVEL_AUTO_ZOOM_TIME);
}

/// Without any tiles, the last area is kept: after a victory, animations still show tiles there.
void Game::fit(double seconds)
{
    if (const Rect area = _board->tilesBounds(); !area.isEmpty())
        _lastTilesBounds = area;
    _board->fitInto(_lastTilesBounds, availableBoardArea(), seconds);
}

void Game::stopScale()
{
    if (_board)
        _board->stopZoom();
}

void Game::onScoreUpdate(const ScoreEvent::Score& event)
{
    if (!GameModel::current().isPOI() && Context::config()["MOBILE_SHOW_TILE_MATCH_POINTS"])
        for (const Point& place : event.pos)
            showPoints(event.score / static_cast<int>(event.pos.size()), place);
}

void Game::showPoints(int points, Point place)
{
    const Ref<TextField> text =
        addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("GameScreen.txtScoreHint")));
    text->setText(std::to_string(points));
    AlignUtil::pivotCenter(text.get());
    text->setPosition(fromGlobal(place));
    text->setScale(0);
    ++_visiblePointsTextCount;
    timeline()
        .add(tween(*text, 0.3, {.scale = 1}))
        .add(tween(*text, 0.6, {.y = text->y() - 30}), 0.2)
        .add(tween(*text, 0.3, {.alpha = 0}), 0.7)
        .then([this, text] {
            text->dispose();
            onPointsHidden();
        });
}

void Game::onPointsHidden()
{
    if (--_visiblePointsTextCount == 0)
        later(0.1, &Game::onBoardStable);
}

std::string Game::traceInfo() const
{
    const GameModel& game = GameModel::current();
    std::ostringstream text;
    text << std::boolalpha << "playing: " << game.playing << ", paused: " << GamePause::isOn()
         << "\nflowers: " << isFlowersTime << "\npoints in the air: " << _visiblePointsTextCount << "\n";
    return text.str() + (_board ? _board->traceInfo() : "no board");
}
