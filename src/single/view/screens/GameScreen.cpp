/*
 * Runs one level on screen: it builds the board and its bars, starts play, and lays everything out
 * again whenever the stage changes. `show()` creates the children, subscribes to events and fills
 * `_levelStartQueue`, which stands still until the loading curtain is gone; the goal alert or the
 * first POI stage then hands over to `startBoard()`. Positions come from `onResize()`, which
 * starts from the layout and then applies the hidden states again, so code that moves bars away
 * also sets a flag for it. `removeChildrenOfLevel()` empties the references, and the getters for
 * tutorials treat an empty reference as "no level shown".
 */
#include "view/screens/GameScreen.h"

#include "clip/Clip.h"
#include "controller/SetupMap.h"
#include "controller/SoundsMap.h"
#include "controller/VoiceLines.h"
#include "events/BoardEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "managers/SoundsManager.h"
#include "model/AssetsMap.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/FunnelController.h"
#include "services/ScreensMap.h"
#include "services/StatsController.h"
#include "systems/tasks/TasksSystem.h"
#include "time/Clock.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/bars/ChestKeyBar.h"
#include "view/bars/CurrentLevelBar.h"
#include "view/bars/EglBar.h"
#include "view/bars/HelpersBar.h"
#include "view/bars/LiveOpsBar.h"
#include "view/bars/ScoreBar.h"
#include "view/bars/SettingsBar.h"
#include "view/bars/StarsBar.h"
#include "view/bars/TasksBar.h"
#include "view/bars/TimeLeftBar.h"
#include "view/bars/UserBalanceBar.h"
#include "view/game/Background.h"
#include "view/game/BoardHints.h"
#include "view/game/FlowersTime.h"
#include "view/game/Game.h"
#include "view/game/elements/TileClips.h"
#include "view/game/systems/EndingSystem.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/LevelTools.h"
#include "view/screens/PoiStages.h"

#include <algorithm>

static const ScreensMap::Route<GameScreen> route{ScreensMap::GAME_SCREEN};

namespace {

constexpr double BARS_SLIDE_TIME = 0.3;
constexpr double BAR_HIGHLIGHT_CORNER_RADIUS = 24;
// the next world's music is loaded this many levels before a world ends
constexpr int LEVELS_LEFT_FOR_MUSIC_PRELOAD = 5;
// Both limits are inclusive and are compared with `_level.number`, so level 10 still reports taps
// and level 11 doesn't. POI levels use the second limit.
constexpr int LAST_LEVEL_WITH_REPORTED_TAPS = 10, LAST_HOUSE_LEVEL_WITH_REPORTED_TAPS = 30009;
constexpr int REPORTED_TAP_COUNTS[] = {2, 6, 12};

// Layouts differ by orientation, so the prefix has to be built at each use; a stored one would be
// wrong after a rotation.
std::string layoutPrefix()
{
    return LayoutManager::keyForOrientation("GameScreen") + ".";
}

} // namespace

GameScreen::GameScreen() : _dispatcher(Context::dispatcher()) {}

// Defined here because the types behind `_sharedTileClips` and `_poiStages` are complete in this
// file, which deleting them requires.
GameScreen::~GameScreen() = default;

std::vector<std::string> GameScreen::getRequiredAssets(const InitObject& init)
{
    const auto game = init.as<GameInit>();
    const std::string mode = LevelsModel::current().getMode(game.level);
    AssetsMap::Paths paths = AssetsMap::getCommonAssets();
    const AssetsMap::Paths own = AssetsMap::getGameAssets(
        LevelsModel::SELECTED_MAP, Background::getBackgroundForLevel(game.level, mode), mode == LevelVO::POI_LEVEL);
    paths.insert(paths.end(), own.begin(), own.end());
    return paths;
}

// Names only the level's own assets, so the common ones that `getRequiredAssets()` adds aren't
// listed for unloading. It depends on `_level` and `_backgroundName`, which `hide()` and
// `dispose()` leave filled, so it can still be called after them.
std::vector<std::string> GameScreen::getAssetsToUnload()
{
    return AssetsMap::getGameAssets(LevelsModel::SELECTED_MAP, _backgroundName, _level.mode == LevelVO::POI_LEVEL);
}

void GameScreen::show(const InitObject& init)
{
    Screen::show(init);
    const auto wanted = init.as<GameInit>();
    const LevelVO* level = LevelsModel::current().getLevel(wanted.level);
    // The order of the two tests matters: an unknown level returns before `_isShown` is set, so a
    // later call can still show a level. A second call while a level is shown stops here and
    // doesn't build the children twice.
    if (!level || std::exchange(_isShown, true))
        return;
    _level = *level;
    _backgroundName = Background::getBackgroundForLevel(_level.number, _level.mode);
    const bool isPoi = _level.mode == LevelVO::POI_LEVEL;
    VoiceLines::rechargeSounds();
    if (!SetupMap::FIRST_RUN)
        _dispatcher.send(ScreenEvent::FORCED_LOADING_SHOW); // keeps the loading curtain closed until the board is dealt
    if (SubscriptionModel::hasUnlimitedLamp())
        StatsController::current().helperStat({.helper = "lamp_subscribe"});
    GameModel& game = GameModel::current();
    // An empty mode in the init means the level's own mode. A different one goes to `GameModel`
    // only; the choice of bars, tasks and start actions here follows `_level.mode`.
    game.mode = wanted.mode.empty() ? _level.mode : wanted.mode;
    createChildren();
    setupListeners();

    // Outside POI levels, tasks that the model already holds are kept, and the level's own are set
    // only if there are none.
    if (isPoi)
        game.setTasksForLevel(-1);
    else if (game.tasks.empty())
        game.setTasksForLevel(_level.number);
    updateActiveBars();
    // The queue holds two steps: an opening and then `startBoard()`. `onLoadingHided()` runs the
    // first, and the opening calls `executeNext()` when it is done, so the board can't start
    // behind the curtain or the alert.
    _levelStartQueue.clearActions();
    if (isPoi)
        _levelStartQueue.pushAction([this] { _poiStages->openFirstStage(); });
    else
        _levelStartQueue.pushAction([this] { openLevelGoalAlert(); });
    _levelStartQueue.pushAction([this] { startBoard(); });
    game.startGame(_level.number);
    onResize();
    preloadNextMusic();
}

void GameScreen::hide()
{
    // Sent while the bars still exist, because the highlights given out by this screen point at
    // them.
    _dispatcher.send(TutorialEvent::CLOSE_TUTORIAL);
    _isShown = false;
    Screen::hide();
    removeChildrenOfLevel();
}

void GameScreen::dispose()
{
    Screen::dispose();
    // May follow `hide()`: the second pass only finds references that are already empty.
    removeChildrenOfLevel();
}

// Children added later are drawn over earlier ones, so the board lies at the bottom and the bars
// above it. Moving a line here changes what covers what.
void GameScreen::createChildren()
{
    _sharedTileClips = std::make_unique<TileClips>();
    _playground = addChild(make<Container>());
    // Taps on the board stay off until `onBoardStart()`.
    _playground->setTouchable(false);
    _background = _playground->addChild(make<Background>(_dispatcher));
    _game = _playground->addChild(make<Game>(_dispatcher, *this));
    _boostersBackground = addChild(make<Image>());
    _topBar = addChild(make<Container>());
    _topBarBackground = _topBar->addChild(make<Image>(AssetsManager::current().getTexture("bars/topBarSupport")));
    _topBarBackground->name = "topSheet";
    _topBarBackground->setTouchable(false);
    _boostersBackground->setTouchable(false);
    _starsBar = _topBar->addChild(make<StarsBar>(_dispatcher));
    _scoreBar = _topBar->addChild(make<ScoreBar>(_dispatcher));
    _chestKeyBar = _topBar->addChild(make<ChestKeyBar>(_dispatcher));
    if (ENABLE_CURRENT_LEVEL)
        _currentLevelBar = _topBar->addChild(make<CurrentLevelBar>(_dispatcher));
    if (EndGameLoopModel::isSetStarted())
        createEndlessLevelBar();
    // This bar belongs to the screen and not to `_topBar`, so it doesn't move or scale with the
    // others; `onResize()` and `hideBars()` handle it separately.
    _timeLeftBar = addChild(make<TimeLeftBar>(_dispatcher));
    _helpersBar = addChild(make<HelpersBar>(_dispatcher));
    listen(*_helpersBar, HelpersBar::Event::UPDATED, &GameScreen::showUserBalance);
    createSettingsBar();
    _liveOpsBar = addChild(make<LiveOpsBar>(_dispatcher));
    _levelTools = addChild(make<LevelTools>(_dispatcher, *_game));
    if (_level.mode != LevelVO::POI_LEVEL)
        return;
    // The board is passed as a function because there may be none yet when the stages are created.
    // `onFirstStageOpened` does for POI levels what closing the goal alert does for the others: it
    // lets the queue go on to `startBoard()`.
    _poiStages = std::make_unique<PoiStages>(
        _dispatcher, _level.level,
        PoiStages::Screen{.board = [this] { return _game->board(); },
                          .positionClip = [this](DisplayObject& clip) { _background->setLikeBg(clip); },
                          .onFirstStageOpened = [this] { _levelStartQueue.executeNext(); },
                          .hideBars = [this](double seconds) { hideBars(seconds, true); },
                          .restoreBars = [this] { restoreBars(); }});
    _game->onNextStage = [this](const LevelVO& next) { _poiStages->endStage(next); };
}

/// Creates the bar of endless levels. After a victory, the bar's animation replaces the board.
void GameScreen::createEndlessLevelBar()
{
    // Only records the wish and lets `showUserBalance()` decide, so the balance stays after the
    // coins have landed if the boosters still show a cost.
    const auto showCoins = [this](bool areShown) {
        _hasFlyingCoins = areShown;
        showUserBalance();
    };
    _endlessLevelBar = _topBar->addChild(
        make<EglBar>(_dispatcher, EglBar::ScreenCallbacks{.setTouchable = [this](bool isOn) { setTouchable(isOn); },
                                                          .showBarOnly =
                                                              [this] {
                                                                  moveToTop(*_topBar);
                                                                  _topBar->moveToTop(*_endlessLevelBar);
                                                                  _game->setVisible(false);
                                                              },
                                                          .showUserBalance = [this, showCoins]() -> UserBalanceBar& {
                                                              showCoins(true);
                                                              // The reference is valid because `_hasFlyingCoins`
                                                              // is true at this point, which makes
                                                              // `showUserBalance()` create the bar if it is
                                                              // absent.
                                                              return *_userBalanceBar;
                                                          },
                                                          .hideUserBalance = [showCoins] { showCoins(false); }}));
    _endlessLevelBar->setActive(true);
}

void GameScreen::createSettingsBar()
{
    const auto showPause = [this](bool isOn) {
        setBlur(isOn);
        _levelTools->showRigInfo();
    };
    _settingsBar = addChild(make<SettingsBar>(
        SettingsBar::LevelActions{.canPause = [this] { return isGameActive(); }, .showPause = showPause}));
}

// Has to run after `createChildren()`, since one listener is attached to `_playground`.
void GameScreen::setupListeners()
{
    listen(_dispatcher, GameEvent::START_GAME, &GameScreen::onStartGame);
    listen(_dispatcher, BoardEvent::BOARD_START, &GameScreen::onBoardStart);
    listen(_dispatcher, BoardEvent::BOARD_STOP, &GameScreen::onBoardStop);
    listen(_dispatcher, GameEvent::END_GAME_INITIATED, &GameScreen::onChangeGameEnable);
    listen(_dispatcher, GameEvent::GOLD_FOUND_ANIMATION, &GameScreen::onChangeGameEnable);
    listen(_dispatcher, GameEvent::START_FLOWERS_TIME, &GameScreen::onStartFlowersTime);
    listen(_dispatcher, GameEvent::END_FLOWERS_TIME, &GameScreen::onEndFlowersTime);
    listen(_dispatcher, ScreenEvent::LOADING_HIDED, &GameScreen::onLoadingHided);
    listen(_dispatcher, ScreenEvent::RESIZE, &GameScreen::onResize);
    listen(*_playground, TouchEvent::TOUCH, &GameScreen::onTouch);
}

void GameScreen::removeChildrenOfLevel()
{
    // The queued actions use `_poiStages`, and the callbacks of the stages use the board and the
    // background, so they are dropped in this order, before the children.
    _levelStartQueue.clearActions();
    _poiStages.reset();
    _playground = _topBar = nullptr;
    _topBarBackground = _boostersBackground = nullptr;
    _background = nullptr;
    _game = nullptr;
    _starsBar = nullptr;
    _scoreBar = nullptr;
    _chestKeyBar = nullptr;
    _currentLevelBar = nullptr;
    _endlessLevelBar = nullptr;
    // A flag left on would bring up the balance in the next level without any coins in flight.
    _hasFlyingCoins = false;
    _tasksBar = nullptr;
    _timeLeftBar = nullptr;
    _liveOpsBar = nullptr;
    _helpersBar = nullptr;
    _userBalanceBar = nullptr;
    _flowersTime = nullptr;
    _blurredBoardImage = nullptr;
    _settingsBar = nullptr;
    _levelTools = nullptr;
    // Otherwise the first `onResize()` of the next level would move its new bars off the screen.
    _areAllBarsHidden = false;
    SettingsBar::clearPanel();
    // Created first and dropped last, so the clips outlive this screen's reference to the board.
    _sharedTileClips.reset();
}

/// Activates the bars for this kind of level. The time for the level's chest only runs in normal levels.
void GameScreen::updateActiveBars()
{
    const bool isPoi = _level.mode == LevelVO::POI_LEVEL;
    // The chest bar gives way to the POI timer, to endless levels and to live ops, so it is never
    // active together with `_timeLeftBar` or `_liveOpsBar`.
    _chestKeyBar->setActive(!isPoi && !EndGameLoopModel::isSetStarted() && !LiveOpsModel::isActive());
    _starsBar->setActive(!isPoi);
    _scoreBar->setActive(!isPoi);
    _timeLeftBar->setActive(isPoi);
    _liveOpsBar->setActive(LiveOpsModel::isActive());
    if (_currentLevelBar)
        _currentLevelBar->setVisible(!isPoi);
}

void GameScreen::onLoadingHided()
{
    _levelStartQueue.executeFirst();
}

// The start of the level waits here until the player closes the alert. The alert gets copies of
// the tasks, not the model's own objects.
void GameScreen::openLevelGoalAlert()
{
    std::vector<TaskVO> tasks;
    for (const auto& [type, task] : GameModel::current().tasks)
        tasks.push_back(*task);
    _dispatcher.send(
        OpenAlertEvent::LEVEL_GOAL_ALERT,
        {.initObj = {.tasks = tasks, .onClose = [this] { _levelStartQueue.executeNext(); }}, .offset = Point{0, -30}});
}

void GameScreen::startBoard()
{
    // Set before the event, so that listeners which ask `isGameActive()` or the model already find
    // the game running.
    GameModel::current().playing = true;
    _dispatcher.send(GameEvent::GAME_STARTED);
}

// Prepares the bars for a new attempt. The flag for the flowers must be cleared before
// `onResize()`, which would otherwise hide the bars again instead of bringing them back. The tasks
// bar is replaced, so pointers from `taskCounter()` don't last beyond one attempt.
void GameScreen::onStartGame()
{
    _areBarsHiddenForFlowers = false;
    if (_tasksBar)
        _tasksBar->dispose();
    _tasksBar = _topBar->addChild(make<TasksBar>(_dispatcher));
    _tasksBar->setActive(_level.mode != LevelVO::POI_LEVEL);
    _helpersBar->restore();
    onResize();
}

void GameScreen::onBoardStart()
{
    _playground->setTouchable(true);
    _tapsBesideTiles = 0;
}

void GameScreen::onBoardStop()
{
    // During the flowers the playground keeps taking taps even if the board stops.
    if (!_flowersTime)
        _playground->setTouchable(false);
}

// Works out the state afresh from both conditions, so the end of one doesn't unlock the board
// while the other still holds. This lock is on `_game` and is separate from the one on
// `_playground`; a tap needs both open.
void GameScreen::onChangeGameEnable()
{
    _game->setTouchable(!EndingSystem::isLevelEnding() &&
                        !(TasksSystem::exists() && TasksSystem::current().goldenAnimationRun()));
}

// Looks only at the start of a touch, so a drag or release isn't counted again. A tap also counts
// as beside the tiles when there is no board.
void GameScreen::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*_playground, Touch::Phase::BEGAN);
    const Board* board = _game->board();
    if (touch && !(board && board->tileAt(board->fromGlobal(touch->position))))
        countTapBesideTiles();
}

/// Reports taps beside the tiles in the first levels, where they show that a player does not know what to do.
void GameScreen::countTapBesideTiles()
{
    constexpr int64_t MIN_TAP_INTERVAL_MS = 300; // quicker taps count as one
    const int64_t now = Clock::current().now();
    // The interval runs from the last counted tap, not from the last tap: of taps at 0, 200 and
    // 400 ms, the second is dropped and the third counts. A gap of exactly 300 ms is still too
    // short.
    if (now - _lastTapBesideTilesTime <= MIN_TAP_INTERVAL_MS)
        return;
    _lastTapBesideTilesTime = now;
    // The model counts these taps in all levels, while `_tapsBesideTiles` grows only in the levels
    // that report them.
    ++GameModel::current().empty_clicks;
    const bool isPoi = _level.mode == LevelVO::POI_LEVEL;
    if (_level.number > (isPoi ? LAST_HOUSE_LEVEL_WITH_REPORTED_TAPS : LAST_LEVEL_WITH_REPORTED_TAPS))
        return;
    // The counter is raised inside the condition, so the report below uses the new value. The
    // sixth tap finds 6 in the list and sends a name ending in "6"; the seventh sends nothing.
    // `onBoardStart()` resets the counter, which lets the same numbers be reported again.
    if (std::ranges::count(REPORTED_TAP_COUNTS, ++_tapsBesideTiles) > 0)
        FunnelController::funnel(LangManager::current().setKeywords(isPoi ? FunnelController::FUNNEL_POI_X_CLICKS
                                                                          : FunnelController::FUNNEL_LEVEL_X_CLICKS,
                                                                    isPoi ? _level.level : _level.number) +
                                 std::to_string(_tapsBesideTiles));
}

// Tells the settings bar whether the game may be paused. Bars hidden only for the flowers don't
// prevent it, because `hideBars()` sets `_areAllBarsHidden` just when the top bars go, too.
bool GameScreen::isGameActive() const
{
    return _isShown && GameModel::current().playing && !EndingSystem::isLevelEnding() && !_areAllBarsHidden &&
           !(_poiStages && _poiStages->isDoorShown());
}

void GameScreen::onStartFlowersTime()
{
    _areBarsHiddenForFlowers = true;
    hideBarsForFlowers(BARS_SLIDE_TIME);
    // Called directly to open the playground again, in case the board has stopped before the
    // flowers begin.
    onBoardStart();
    _flowersTime = addChild(make<FlowersTime>(_level.number, _dispatcher));
    _game->isFlowersTime = true;
}

void GameScreen::onEndFlowersTime()
{
    _game->isFlowersTime = false;
    _game->onBoardStable();
    // The member is emptied before the fade, so the flowers count as over at once, while the local
    // reference keeps the object alive for the call. The bars stay away:
    // `_areBarsHiddenForFlowers` is cleared by the next `onStartGame()`.
    if (const Ref<FlowersTime> flowers = std::exchange(_flowersTime, nullptr))
        DisplayUtil::fade(*flowers);
}

/// Moves all bars off the screen except for those with the score, until the next attempt begins.
void GameScreen::hideBarsForFlowers(double seconds)
{
    hideBars(seconds, false);
    tween(*_settingsBar, seconds, {.y = AlignUtil::STAGE_HEIGHT + 20 + _settingsBar->height()});
    // The top bar stays and may be scaled, so the target of 40 beyond the right edge is converted
    // to its coordinates. With a stage 600 wide, the bar at x 0 and a scale of 0.8, x becomes 640
    // / 0.8 = 800.
    if (_currentLevelBar)
        tween(*_currentLevelBar, seconds, {.x = (AlignUtil::STAGE_WIDTH + 40 - _topBar->x()) / _topBar->scaleX()});
}

// Accepts null, because some bars exist only in certain levels or only for a while.
void GameScreen::placeBar(DisplayObject* bar, const char* name) const
{
    if (bar)
        LayoutManager::position(bar, layoutPrefix() + name);
}

void GameScreen::onResize()
{
    // The event can arrive without a level. The bars are created and dropped together, so
    // `_topBar` stands for those used below without a check.
    if (!_topBar)
        return;
    const Point layout = LayoutManager::getDefaultLayoutSize(Context::isLandscape());
    // The top bar shrinks on narrow stages but doesn't grow on wide ones. For a layout 750 wide, a
    // stage of 600 gives a scale of 0.8 and x 0; a stage of 900 gives a scale of 1 and x 75, which
    // centres it.
    const double scale = std::min(1.0, AlignUtil::STAGE_WIDTH / layout.x);
    placeBar(_starsBar.get(), "starsBar");
    placeBar(_scoreBar.get(), "scoreBar");
    placeBar(_chestKeyBar.get(), "chestKeyBar");
    placeBar(_currentLevelBar.get(), "currentLevelBar");
    placeBar(_endlessLevelBar.get(), "eglBar");
    placeBar(_tasksBar.get(), "tasksBar");
    LayoutManager::apply(_userBalanceBar.get(), layoutPrefix() + "userBalance");
    placeBarBackgrounds();
    _topBar->setScale(scale);
    _topBar->setPosition((AlignUtil::STAGE_WIDTH - layout.x * scale) / 2, DisplayUtil::notchOffset());
    placeBar(_timeLeftBar.get(), "timeLeftBar");
    // `placeBar()` has just reset x to the layout's value, so the shift to the centre doesn't add
    // up over repeated calls.
    _timeLeftBar->setPosition(_timeLeftBar->x() + (AlignUtil::STAGE_WIDTH - layout.x) / 2, _topBar->y());
    placeBar(_settingsBar.get(), "settingsBar");
    // Keeps the layout's distance from the lower edge: with a layout 1000 high and y 920, a stage
    // of 1200 gives 1200 - 80 = 1120.
    _settingsBar->setY(AlignUtil::STAGE_HEIGHT - (layout.y - _settingsBar->y()));
    _settingsBar->updateLayout();
    placeHelpersBar();
    // The lines above have put the bars back in view, so bars hidden for the flowers have to leave
    // again, this time without a visible slide.
    if (_areBarsHiddenForFlowers)
        hideBarsForFlowers(0);
    if (_poiStages)
        _poiStages->positionDoor();
    if (_endlessLevelBar)
        _endlessLevelBar->positionTree();
    if (_areAllBarsHidden)
        hideBars(0, true);
    if (_blurredBoardImage)
        AlignUtil::fit(AlignUtil::stageRect(), _blurredBoardImage.get(), {.shrinkOnly = false, .invertFit = true});
}

/// Positions the pictures of the sea that lie behind the upper bars and behind the boosters.
void GameScreen::placeBarBackgrounds()
{
    const bool isWide = Context::isLandscape();
    const char* name = isWide ? "sideBarSupport" : "bottomBarSupport";
    const Point layout = LayoutManager::getDefaultLayoutSize(isWide);
    placeBar(_topBarBackground.get(), "topBarSupport");
    _boostersBackground->setTexture(AssetsManager::current().getTexture(std::string("bars/") + name));
    placeBar(_boostersBackground.get(), name);
    // Held upright, the picture is centred and keeps its distance from the lower edge. Held wide,
    // the layout's position stands as it is.
    if (!isWide)
        _boostersBackground->setPosition(_boostersBackground->x() + (AlignUtil::STAGE_WIDTH - layout.x) / 2,
                                         _boostersBackground->y() + AlignUtil::STAGE_HEIGHT - layout.y);
}

/// The boosters are at the lower edge of the screen, or at the left edge if the device is held wide.
void GameScreen::placeHelpersBar()
{
    const bool isWide = Context::isLandscape();
    const Point layout = LayoutManager::getDefaultLayoutSize(isWide);
    placeBar(_helpersBar.get(), "helpersBar");
    // The same shift as for the picture in `placeBarBackgrounds()`; both must change together, or
    // the boosters drift off their background.
    if (!isWide)
        _helpersBar->setPosition(_helpersBar->x() + (AlignUtil::STAGE_WIDTH - layout.x) / 2,
                                 _helpersBar->y() + AlignUtil::STAGE_HEIGHT - layout.y);
}

void GameScreen::showUserBalance()
{
    // Compares the wanted state with the actual one, so repeated calls change nothing. The bar is
    // wanted as long as at least one of its two reasons holds.
    if ((_helpersBar->hasCost() || _hasFlyingCoins) == static_cast<bool>(_userBalanceBar))
        return;
    if (_userBalanceBar) {
        // The reference is cleared before the fade, so a new request during these 0.15 seconds
        // creates a fresh bar instead of reusing the vanishing one.
        DisplayUtil::fade(*std::exchange(_userBalanceBar, nullptr), 0.15);
        return;
    }
    _userBalanceBar = _topBar->addChild(make<UserBalanceBar>(_dispatcher));
    _userBalanceBar->name = "userBalance";
    LayoutManager::apply(_userBalanceBar.get(), layoutPrefix() + "userBalance");
    tweenFrom(*_userBalanceBar, 0.3, {.alpha = 0}, Ease::linear);
}

void GameScreen::restoreBars()
{
    // Must come before `onResize()`, which would otherwise move the bars out again.
    _areAllBarsHidden = false;
    onResize();
}

/// Moves the boosters off the screen. With `withTopBars` all bars leave it, and stay away after a rotation, too.
void GameScreen::hideBars(double seconds, bool withTopBars)
{
    _areAllBarsHidden = withTopBars;
    _helpersBar->hide();
    // The tiles that an undo would bring back stand above the bar, and have to leave the screen, too.
    const double above = _helpersBar->y() - _helpersBar->bounds().y;
    // A slide that is still running would go on changing y against the new one, so it is stopped
    // first.
    const auto slide = [this, seconds](DisplayObject& bar, double y) {
        Tweens::current().stop(bar);
        tween(bar, seconds, {.y = y});
    };
    // For a bar at y 900 whose bounds begin at 780, `above` is 120. On a stage 1000 high the
    // target is 1140, which puts its highest tile at 1020, just below the edge.
    slide(*_helpersBar, AlignUtil::STAGE_HEIGHT + 20 + above);
    if (!withTopBars)
        return;
    for (DisplayObject* bar : std::initializer_list<DisplayObject*>{_topBar.get(), _timeLeftBar.get()})
        slide(*bar, -bar->height() - 50);
    slide(*_settingsBar, AlignUtil::STAGE_HEIGHT + 20 + _settingsBar->height());
    Tweens::current().stop(*_boostersBackground);
    // The picture leaves over the edge it lies on: left if the device is held wide, otherwise the
    // lower one.
    if (Context::isLandscape())
        tween(*_boostersBackground, seconds, {.x = -_boostersBackground->width() - 20});
    else
        tween(*_boostersBackground, seconds, {.y = AlignUtil::STAGE_HEIGHT + 20});
}

void GameScreen::setBlur(bool isOn)
{
    // The image itself serves as the state, so asking twice for the same state does nothing.
    if (isOn == static_cast<bool>(_blurredBoardImage))
        return;
    if (!isOn) {
        DisplayUtil::fade(*std::exchange(_blurredBoardImage, nullptr));
        return;
    }
    _blurredBoardImage = addChild(make<Image>(AssetsManager::current().getTexture("pauseDisabler")));
    tweenFrom(*_blurredBoardImage, 0.3, {.alpha = 0});
    // The new image covers everything, so the settings bar is raised above it to stay visible and
    // usable during the pause. `onResize()` then fits the image to the stage.
    moveToTop(*_settingsBar);
    onResize();
}

// Null when no level is shown, and also when `Game` has no board at the moment.
Board* GameScreen::board() const
{
    return _game ? _game->board() : nullptr;
}

DisplayObject* GameScreen::pauseButton() const
{
    return _settingsBar ? _settingsBar->childByName("settingsButton") : nullptr;
}

BubbleVO GameScreen::getTutorialBubblesForTimeLeft() const
{
    // This bar is checked only as a sign that the level's bars exist; outside POI levels the
    // highlight is on the chest bar.
    if (!_timeLeftBar)
        return {};
    return {.bounds =
                _level.mode == LevelVO::POI_LEVEL ? _timeLeftBar->asTutorialBubble() : _chestKeyBar->asTutorialBubble(),
            .rectRadius = BAR_HIGHLIGHT_CORNER_RADIUS};
}

BubbleVO GameScreen::getHelperAsTutorialBubble(const std::string& helper) const
{
    constexpr double HIGHLIGHT_CORNER_RADIUS = 46;
    if (!_helpersBar)
        return {};
    // The clock is the one helper whose button isn't in the boosters' bar but in the countdown of
    // the level, so it is handled below.
    if (helper != HelpersModel::CLOCK)
        return {.bounds = _helpersBar->getHelperAsTutorialBubble(helper),
                .rectRadius = HIGHLIGHT_CORNER_RADIUS,
                .target = _helpersBar->find(helper)};
    // The cast gives both branches a common type; the two bars are different classes.
    CountdownBar& countdown =
        _level.mode == LevelVO::POI_LEVEL ? static_cast<CountdownBar&>(*_timeLeftBar) : *_chestKeyBar;
    // With the button hidden the bounds are empty, but the target is still set, so a caller has to
    // look at the bounds.
    return {.bounds = countdown.isClockButtonVisible() ? countdown.getHelperAsTutorialBubble() : Rect(),
            .rectRadius = HIGHLIGHT_CORNER_RADIUS,
            .target = &countdown};
}

// Before the first `onStartGame()` there is no tasks bar, and the bubble has empty bounds.
BubbleVO GameScreen::getTaskAsTutorialBubble(const std::string& task) const
{
    return {.bounds = _tasksBar ? _tasksBar->getTaskAsTutorialBubble(task) : Rect(),
            .rectRadius = BAR_HIGHLIGHT_CORNER_RADIUS};
}

BubbleVO GameScreen::getFlowerAsTutorialBubble() const
{
    return {.type = BubbleVO::Type::ELLIPSE,
            .bounds = _flowersTime ? _flowersTime->getFlowerAsTutorialBubble() : Rect(),
            .target = _flowersTime.get()};
}

void GameScreen::enableHelperTooltips(bool isEnabled, double seconds)
{
    // A waiting change is dropped first, so the latest call wins: switching off in 2 seconds and
    // then on at once leaves the tooltips on.
    cancelLater(&GameScreen::enableHelperTooltipsNow);
    if (seconds > 0)
        later(seconds, &GameScreen::enableHelperTooltipsNow, isEnabled);
    else
        enableHelperTooltipsNow(isEnabled);
}

void GameScreen::enableHelperTooltipsNow(bool areEnabled)
{
    // A delayed call can arrive after the level is gone.
    if (_helpersBar)
        _helpersBar->enableTooltip(areEnabled);
}

void GameScreen::pauseHelperHint()
{
    // A board implies that the level's bars exist as well, so `_helpersBar` needs no check of its
    // own.
    if (!board())
        return;
    _helpersBar->pauseHint();
    board()->hints().pauseHelperHint();
}

void GameScreen::restoreHelperHint()
{
    if (!board())
        return;
    _helpersBar->restoreHint();
    board()->hints().restoreHelperHint();
}

// This method and those from `showHelperHint()` to `undoButtonTilesBounds()` may only be called
// while a level is shown, since they use its children directly.
void GameScreen::scaleBoard(bool isUndo)
{
    _game->scaleBoard(isUndo);
}

bool GameScreen::showHelperHint(const std::string& helper)
{
    return _helpersBar->showHint(helper);
}

void GameScreen::hideHelperHint()
{
    _helpersBar->hideHint();
}

int GameScreen::lampProgressNo() const
{
    return _helpersBar->lampProgressNo();
}

std::array<Rect, 2> GameScreen::undoButtonTilesBounds() const
{
    return _helpersBar->undoButtonTilesBounds();
}

Container* GameScreen::taskCounter() const
{
    return _tasksBar ? _tasksBar->tileFlightTarget() : nullptr;
}

/// The animation lies above a panel from which the booster was used, but below a tutorial that follows.
void GameScreen::playHelperAnimation(const std::string& helper)
{
    VoiceLines::playHelperSound();
    SoundsManager::current().playSound("useHelper");
    // Despite the name, both sounds have been started by now; these helpers only go without the
    // clip.
    const bool isQuiet =
        helper == "bombIncidental" || helper == HelpersModel::REFILL_LIVES || helper == HelpersModel::REFILL_ENERGY;
    const Ref<Clip> clip =
        isQuiet ? nullptr : AssetsManager::current().createBundleAnimation("Helper_" + helper, "GameAll");
    if (!clip)
        return;
    // While it plays, the clip takes the taps that would reach what lies below, except for
    // "extraTime".
    clip->setTouchable(helper != "extraTime");
    clip->setLooping(false);
    const bool isOnBoard = PopUpManager::current().panelsNo() == 0;
    LayersManager::current().addChild(clip, isOnBoard ? LayersManager::BARS_LAYER : LayersManager::TOP_LAYER);
    DisplayUtil::fixAnimationPlace(*clip);
    // The listener holds a plain pointer, because a counted reference stored in the clip's own
    // listener would keep the clip alive. Touches are switched off before the fade, so the
    // vanishing clip doesn't block taps for another second.
    clip->addListener<ClipEvent>(ClipEvent::COMPLETE, *clip, [clip = clip.get()](const ClipEvent&) {
        clip->stop();
        clip->setTouchable(false);
        DisplayUtil::fade(*clip, 1);
    });
    clip->playFrom(1);
}

/// Loads the next world's music shortly before the player gets there.
void GameScreen::preloadNextMusic() const
{
    const int last = LevelsModel::current().getMaxLevelForMap(_level.map);
    const int completed = UserModel::current().maxCompletedLevel();
    // If the world ends with level 100, the music is loaded once 95 to 100 levels are completed.
    // With 94 it is too early, and with 101 the player is replaying an old world. The last world
    // has no successor to load.
    if (_level.map < SetupMap::MAPS && last - LEVELS_LEFT_FOR_MUSIC_PRELOAD <= completed && completed <= last)
        SoundsMap::current().loadMusicByMap(_level.map + 1);
}
