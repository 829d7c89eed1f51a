// The steps of tutorials that are shown during a level, about its board and its boosters.
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/TutorialStep.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/attempt/HelperAvailability.h"
#include "model/vos/TaskVO.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "systems/board/TileSymbols.h"
#include "utils/AlignUtil.h"
#include "view/alerts/level/NoPossibleMovesAlert.h"
#include "view/game/Board.h"
#include "view/game/BoardTutorials.h"
#include "view/game/Game.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/screens/GameScreen.h"

#include <algorithm>
#include <numbers>

namespace {

using Bubbles = std::vector<BubbleVO>;
using Tiles = std::vector<Tile*>;
using Side = TutorialStep::Side;

/// Null if the player has left the level.
GameScreen* gameScreen()
{
    return ScreensManager::currentScreenAs<GameScreen>();
}
/// Null if there is no board, or if the tasks of the level are done.
BoardTutorials* board()
{
    const GameScreen* level = gameScreen();
    return level && level->board() && !GameModel::current().checkTaskDone() ? &level->board()->tutorials() : nullptr;
}

/// The player can tap tiles: no panel covers the board, and no booster is being applied. Otherwise the tutorial would
/// highlight something that can't be tapped, and the player could not close what covers it.
bool canTapTiles()
{
    return board() && PopUpManager::current().panelsNo() == 0 && !gameScreen()->isPaused() &&
           !gameScreen()->board()->helpers().helperInProgress();
}

/// The player has activated the bomb, and the next tap on a tile will throw it.
bool isBombActive()
{
    return canTapTiles() && gameScreen()->board()->helpers().isBombArmed();
}

/// Like `canTapTiles`, but false while the bomb is active, because the next tap would throw it.
bool canUseBoosters()
{
    return canTapTiles() && !isBombActive();
}

/// There is a pair, or a tile that needs only a single tap. Otherwise the player could not do what the tutorial asks
/// for, and the tutorial would delay the shuffle that the game is about to offer.
bool canMatchTiles()
{
    return canUseBoosters() && gameScreen()->board()->boardUtils().hasNextMatch();
}

Bubbles toHighlights(const std::vector<Rect>& tiles)
{
    Bubbles bubbles;
    for (const Rect& place : tiles)
        bubbles.push_back({.type = BubbleVO::Type::TILE, .bounds = place, .target = &gameScreen()->playground()});
    return bubbles;
}

Bubbles highlightsAround(const Tiles& tiles)
{
    return board() ? toHighlights(board()->getTutorialBubblesForTiles(tiles)) : Bubbles();
}

std::vector<Tiles> freePairs(const char* task)
{
    return board() ? board()->getTilesForTutorial(task) : std::vector<Tiles>();
}

/// Highlights a pair that can be matched, with an arrow at each tile. Prefers two ordinary tiles with the same symbol,
/// because golden pairs may be needed for the level's task.
void highlightPair(TutorialVO& step, const char* task)
{
    auto pairs = freePairs(task);
    std::ranges::stable_sort(pairs, {}, [](const Tiles& pair) {
        return std::pair(pair.front()->isGolden(), pair.front()->symbol() != pair.back()->symbol());
    });
    if (pairs.empty() || !TutorialStep::highlight(step, highlightsAround(pairs.front())))
        return;
    const std::vector<Point> tips = board()->getTutorialArrowsForTiles(pairs.front(), false);
    for (size_t i = 0; i < tips.size(); ++i)
        step.arrows.push_back({.position = tips[i], .target = step.bubbles[i].bounds});
}

std::function<bool()> hasPair(const char* task)
{
    return [task] { return canMatchTiles() && !freePairs(task).empty(); };
}

/// Centers the message horizontally, at this distance below the left one of the highlighted tiles.
void placeMessageBelow(TutorialVO& step, double distance)
{
    if (step.bubbles.empty())
        return;
    const BubbleVO& left = *std::ranges::min_element(step.bubbles, {}, [](const auto& each) { return each.bounds.x; });
    TutorialStep::placeMessage(step, Side::BELOW, {AlignUtil::STAGE_WIDTH / 2, left.bounds.bottom() + distance});
}

/// Lets the player tap all tiles, but nothing else. The next match closes the step.
void allowTouchesOnBoard(TutorialVO& step)
{
    if (board())
        step.touchBubbles = {{.type = BubbleVO::Type::RECT,
                              .bounds = gameScreen()->playground().bounds(Context::stage()),
                              .target = &gameScreen()->playground()}};
}

/// The player may also match a different pair than the highlighted one.
void prepareMatchStep(TutorialVO& step)
{
    highlightPair(step, "");
    placeMessageBelow(step, 50);
    allowTouchesOnBoard(step);
}

void prepareGoldenPairStep(TutorialVO& step)
{
    highlightPair(step, TaskVO::COLLECT_GOLDEN_TASK);
    placeMessageBelow(step, 20);
}

void highlightBoard(TutorialVO& step)
{
    if (!board())
        return;
    gameScreen()->getGame()->stopScale();
    Tiles tiles;
    for (const Ref<Tile>& tile : gameScreen()->board()->allTiles())
        tiles.push_back(tile.get());
    TutorialStep::highlight(step, highlightsAround(tiles));
}

void highlightBoardAndPauseButton(TutorialVO& step)
{
    highlightBoard(step);
    allowTouchesOnBoard(step);
    // the pause button is highlighted, too
    if (DisplayObject* pause = board() ? gameScreen()->pauseButton() : nullptr)
        step.touchBubbles.insert(step.touchBubbles.begin(), BubbleVO::aroundObject(*pause, {}, 0));
}

void prepareShuffleMessage(TutorialVO& step)
{
    highlightBoard(step);
    step.touchBubbles.clear();
    TutorialStep::placeMessage(step, Side::BELOW, {AlignUtil::STAGE_WIDTH / 2, 20});
}

/// Used to explain the lamp booster, which highlights the same tiles.
void highlightFreeTiles(TutorialVO& step)
{
    Tiles free;
    for (const Ref<Tile>& tile : board() ? gameScreen()->board()->allTiles() : std::vector<Ref<Tile>>())
        if (tile->selectable())
            free.push_back(tile.get());
    TutorialStep::highlight(step, highlightsAround(free));
}

/// Highlights the top tiles of the highest piles. Any tap closes the step; a tap on a free tile also selects it.
void highlightHighestPiles(TutorialVO& step)
{
    if (!board())
        return;
    const std::vector<TileGrid::Tiles> piles = gameScreen()->board()->boardUtils().grid().piles();
    size_t highest = 2;
    for (const TileGrid::Tiles& pile : piles)
        highest = std::max(highest, pile.size());
    Tiles tops;
    for (const TileGrid::Tiles& pile : piles)
        if (pile.size() == highest)
            tops.push_back(static_cast<Tile*>(pile.front()));
    TutorialStep::highlight(step, highlightsAround(tops));
    std::erase_if(tops, [](const Tile* tile) { return !tile->selectable(); });
    step.touchBubbles = highlightsAround(tops);
}

Tiles specialTiles(std::string_view kind)
{
    return board() ? board()->getSpecialTilesForTutorial(std::string(kind)) : Tiles();
}

/// The player can remove these tiles: either two that match or one that needs only a single tap. Single tiles can be
/// taken even while the bomb is active.
bool canRemoveTiles(const Tiles& tiles)
{
    return !tiles.empty() && (tiles.front()->isSingleTapTile() ? canTapTiles() : tiles.size() > 1 && canMatchTiles());
}

/// Of tiles that need only a single tap, one is highlighted, because the message is about one tile.
void highlightSpecialTiles(TutorialVO& step, std::string_view kind)
{
    Tiles tiles = specialTiles(kind);
    if (!tiles.empty() && tiles.front()->isSingleTapTile())
        tiles.resize(1);
    TutorialStep::highlight(step, highlightsAround(tiles));
}

/// A step about a type of tile that the player sees for the first time.
TutorialStep specialTilesStep(const char* id, std::string_view kind, const char* shown = nullptr)
{
    return {.id = id,
            .isDue = [kind] { return canRemoveTiles(specialTiles(kind)); },
            .funnelStepWhenShown = shown,
            .prepare = [kind](TutorialVO& step) { highlightSpecialTiles(step, kind); }};
}

bool hasNoFreePair()
{
    return canUseBoosters() && !canMatchTiles();
}

/// Explains why a tile is blocked (part 1) and which tiles are free (part 2). Tiles that the message is not about are
/// darkened one by one.
std::function<void(TutorialVO&)> prepareBlockedTiles(int part)
{
    return [part](TutorialVO& step) {
        if (!board())
            return;
        if (part == 1)
            gameScreen()->pauseHelperHint();
        step.disablerAlpha = 0.75;
        TutorialStep::highlight(step, toHighlights(board()->getTutorialBubblesForUnselectableTiles(part)));
        step.panel.x = step.panel.y = 10;
    };
}

void reportTutorialClick(const char* click)
{
    StatsController::current().clickStat(GameModel::current().levelNo(), click, 1);
}

void restoreBoosterHint()
{
    if (gameScreen())
        gameScreen()->restoreHelperHint();
}

void finishFirstBlockedTilesStep()
{
    reportTutorialClick("bad_click_tutorial1_clicked");
    if (!TutorialsModel::getTutorial("bad_tiles_click2"))
        restoreBoosterHint();
}

void finishSecondBlockedTilesStep()
{
    reportTutorialClick("bad_click_tutorial2_clicked");
    restoreBoosterHint();
}

/// The booster costs nothing during its tutorial.
void highlightBooster(TutorialVO& step, const char* helper)
{
    HelpersModel::current().makeZeroCost(helper);
    if (gameScreen())
        TutorialStep::highlight(step, {gameScreen()->getHelperAsTutorialBubble(helper)});
}

void prepareBoosterStep(TutorialVO& step, const char* helper)
{
    constexpr double SPACE_FOR_ARROW = 150;
    if (gameScreen())
        gameScreen()->enableHelperTooltips(false);
    highlightBooster(step, helper);
    if (step.bubbles.empty())
        return;
    const bool isWide = Context::isLandscape(); // then the boosters are in a column at the left edge
    step.arrows = {{.direction = isWide ? "right" : "up"}};
    step.panel.offsets = isWide ? Point{SPACE_FOR_ARROW, 0} : Point{0, SPACE_FOR_ARROW};
}

void finishBoosterStep()
{
    constexpr double TOOLTIP_DELAY = 2;
    if (gameScreen())
        gameScreen()->enableHelperTooltips(true, TOOLTIP_DELAY);
    HelpersModel::current().restoreAllCosts();
}

void prepareShuffleStep(TutorialVO& step)
{
    TutorialsModel::isBoosterReshuffleStart = true;
    HelpersModel::current().makeZeroCost(HelpersModel::SHUFFLE);
    const auto* alert = PopUpManager::current().getPanel<NoPossibleMovesAlert>();
    if (!alert || !TutorialStep::highlight(step, {alert->getUseButtonAsTutorialBubble()}))
        return;
    const Rect& button = step.bubbles.front().bounds;
    step.arrows = {{.position = {button.x, button.y}, .rotation = -std::numbers::pi / 4}};
}

/// Gives the player as many of these boosters as the game data says.
void giveBoosters(const char* helper)
{
    HelpersModel& helpers = HelpersModel::current();
    if (const HelperVO* record = helpers.getHelper(helper))
        helpers.addHelpers(helper, record->rewardNo());
}

/// The booster's button is visible, and the booster would have an effect now.
std::function<bool()> canUseBooster(const char* helper)
{
    return [helper] {
        return canUseBoosters() && HelperAvailability::isUseful(helper) &&
               !gameScreen()->getHelperAsTutorialBubble(helper).bounds.isEmpty();
    };
}

TutorialStep boosterStep(const char* id, const char* helper, const char* shown, const char* closed)
{
    return {.id = id,
            .isDue = canUseBooster(helper),
            .helper = helper,
            .funnelStepWhenShown = shown,
            .funnelStepWhenClosed = closed,
            .prepare = [helper](TutorialVO& step) { prepareBoosterStep(step, helper); },
            .onRead = [helper] { giveBoosters(helper); },
            .onEnd = finishBoosterStep};
}

/// The player owns the booster from this step on.
TutorialStep withGivenBooster(TutorialStep step)
{
    step.givenHelper = step.helper;
    return step;
}

/// A tap anywhere closes the step, because the player does not need the booster and may just have found a match.
TutorialStep asOptional(TutorialStep step)
{
    step.isOptional = true;
    return step;
}

void highlightUsableBoosters(TutorialVO& step)
{
    Bubbles boosters;
    for (const char* helper :
         {HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::BOMB, HelpersModel::SHUFFLE, HelpersModel::UNDO})
        if (HelperAvailability::state(helper) == HelperAvailability::State::AVAILABLE && canUseBooster(helper)())
            boosters.push_back(gameScreen()->getHelperAsTutorialBubble(helper));
    TutorialStep::highlight(step, boosters);
}

void prepareClockStep(TutorialVO& step)
{
    highlightBooster(step, HelpersModel::CLOCK);
    if (!step.bubbles.empty()) {
        const Rect clock = step.bubbles.front().bounds; // at the upper edge of the screen
        step.arrows = {{.position = {clock.center().x, clock.bottom()}, .rotation = std::numbers::pi}};
        step.bubbles.push_back(gameScreen()->getTutorialBubblesForTimeLeft()); // the booster adds to this time
    }
    if (const HelperVO* clock = HelpersModel::current().getHelper(HelpersModel::CLOCK))
        step.textParams = {std::to_string(clock->extraTime())};
}

void prepareBombStep(TutorialVO& step)
{
    TutorialsModel::isBoosterBombStart = true;
    prepareBoosterStep(step, HelpersModel::BOMB);
}

/// The tile that the bomb has hit. Null if the bomb was not thrown or if the tile has been removed.
Tile* bombTile()
{
    Tile* tile = board() ? gameScreen()->board()->helpers().currentTile() : nullptr;
    return tile && !tile->removed() && tile->helper() == ITile::INCIDENTAL_BOMB ? tile : nullptr;
}

void highlightBombTile(TutorialVO& step)
{
    if (Tile* tile = bombTile())
        TutorialStep::highlight(step, highlightsAround({tile}));
}

bool hasTimeLimit()
{
    return canMatchTiles() && !GameModel::current().isInfinityTime();
}

void highlightTimeLeft(TutorialVO& step)
{
    if (hasTimeLimit())
        TutorialStep::highlight(step, {gameScreen()->getTutorialBubblesForTimeLeft()});
    step.touchBubbles.clear();
}

std::function<void(TutorialVO&)> highlightTask(const char* type)
{
    return [type](TutorialVO& step) {
        if (gameScreen())
            TutorialStep::highlight(step, {gameScreen()->getTaskAsTutorialBubble(type)});
    };
}

std::function<bool()> hasTask(const char* type)
{
    return [type] { return canMatchTiles() && GameModel::current().tasks.contains(type); };
}

/// The second chest of a level is won by collecting gems.
bool hasPlayerWonGems()
{
    return std::ranges::any_of(UserModel::current().user()->levels, [](const auto& level) {
        return ItemsModel::current().collectedAmountForLevel(level.first) > 1;
    });
}

/// Highlights all visible tiles with gems, so that the player recognises them, but allows taps only on free ones.
void highlightGems(TutorialVO& step)
{
    if (!board())
        return;
    const TileGrid& grid = gameScreen()->board()->boardUtils().grid();
    Tiles seen, free;
    for (const Ref<Tile>& tile : gameScreen()->board()->allTiles())
        if (tile->hasGem() && !tile->removed() && grid.above(*tile).empty())
            seen.push_back(tile.get());
    for (const Tiles& group : board()->getTilesForTutorial(TaskVO::COLLECT_GEMS_TASK))
        free.insert(free.end(), group.begin(), group.end());
    const BubbleVO counter = gameScreen()->getTaskAsTutorialBubble(TaskVO::COLLECT_GEMS_TASK);
    const auto places = [&counter](const Tiles& tiles) {
        Bubbles places = highlightsAround(tiles);
        places.push_back(counter);
        return places;
    };
    if (TutorialStep::highlight(step, places(seen)))
        step.touchBubbles = places(free);
}

void highlightFlower(TutorialVO& step)
{
    if (!gameScreen() || !TutorialStep::highlight(step, {gameScreen()->getFlowerAsTutorialBubble()}))
        return;
    const Rect& flower = step.bubbles.front().bounds;
    TutorialStep::placeMessage(step, Side::BELOW, {flower.center().x, flower.bottom() + 50});
}

bool isFirstFlowersLevel()
{
    return GameModel::current().levelNo() == Context::config()["MIN_FLOWER_TIME_LEVEL"].integer();
}

bool isFlowerVisible()
{
    return gameScreen() && !gameScreen()->getFlowerAsTutorialBubble().bounds.isEmpty();
}

using Funnel = FunnelController;
using Helpers = HelpersModel;

const TutorialStep::Registration levelSteps{
    {.id = "level1_1_match",
     .isDue = hasPair(""),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL1_1,
     .prepare = prepareMatchStep},
    {.id = "level1_2_match",
     .isDue = hasTask(TaskVO::COLLECT_GOLDEN_TASK),
     .delay = 0.3,
     .prepare = highlightBoardAndPauseButton},
    {.id = "level1_goldenTiles",
     .isDue = hasPair(TaskVO::COLLECT_GOLDEN_TASK),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL1_2,
     .prepare = prepareGoldenPairStep},
    {.id = "level8_1_goldenTiles",
     .isDue = hasTask(TaskVO::COLLECT_GOLDEN_TASK),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL8_1,
     .prepare = highlightTask(TaskVO::COLLECT_GOLDEN_TASK)},
    {.id = "level8_2_goldenTiles",
     .isDue = hasPair(TaskVO::COLLECT_GOLDEN_TASK),
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL8_2,
     .prepare = prepareGoldenPairStep},
    {.id = "level3_1_helper",
     .isDue = hasNoFreePair,
     .leadsToPanel = true,
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE1_PLAY,
     .prepare = prepareShuffleMessage},
    {.id = "level3_2_helper",
     .isDue = [] { return dynamic_cast<NoPossibleMovesAlert*>(PopUpManager::current().getTopPanel<Panel>()); },
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_PLAY,
     .funnelStepWhenClosed = Funnel::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE2_CLICK,
     .prepare = prepareShuffleStep,
     .onEnd = finishBoosterStep},
    {.id = "bad_tiles_click1",
     .isDue = [] { return canMatchTiles() && board()->hasUnexplainedBlockedTile(); },
     .isRepeatable = true,
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_BAD_TILES_CLICK1,
     .prepare = prepareBlockedTiles(1),
     .onEnd = finishFirstBlockedTilesStep},
    {.id = "bad_tiles_click2",
     .isDue = canMatchTiles,
     .isRepeatable = true,
     .replacesPreviousStep = true,
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_BAD_TILES_CLICK2,
     .prepare = prepareBlockedTiles(2),
     .onEnd = finishSecondBlockedTilesStep},
    {.id = "idle_tutorial", .isDue = canUseBooster(Helpers::MAG_GLASS), .isRepeatable = true},

    {.id = "level3_0_advance", .isDue = canMatchTiles, .isOptional = true, .prepare = highlightHighestPiles},
    {.id = "level4_1_helper", .isDue = canMatchTiles, .givenHelper = Helpers::BOMB, .prepare = highlightUsableBoosters},
    {.id = "poi_3_1_helper", .isDue = canMatchTiles, .givenHelper = Helpers::BOMB},
    {.id = "poi_3_2_helper", .isDue = canMatchTiles, .givenHelper = Helpers::BOMB},
    {.id = "level9_0_fullScreen", .isDue = [] { return false; }}, // this tutorial is only shown in browsers

    specialTilesStep("meet_seasons", TileSymbols::TYPE_SEASONS, Funnel::FUNNEL_TUTORIAL_SEASONS),
    specialTilesStep("meet_flowers", TileSymbols::TYPE_PLANTS, Funnel::FUNNEL_TUTORIAL_FLOWERS),
    specialTilesStep("meet_incidental_time", "t"),
    specialTilesStep("meet_incidental_hint", "h"),
    specialTilesStep("meet_incidental_bomb", "b"),
    {.id = "level2_3_flowers", // shown after the level has been won
     .isDue = isFlowerVisible,
     .isPlayerFarEnough = isFirstFlowersLevel,
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL_FLOWER,
     .funnelStepWhenClosed = Funnel::FUNNEL_TUTORIAL_FLOWER_CLICK,
     .prepare = highlightFlower},

    {.id = "level_passed_ready",
     .isDue = hasTimeLimit,
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL_READY_PASSED,
     .prepare = highlightTimeLeft},
    {.id = "level_passed_task",
     .isDue = hasTask(TaskVO::COLLECT_GEMS_TASK),
     .isPlayerFarEnough = [] { return !TutorialsModel::hasCompletedTutorial("level22_1_collectGems"); },
     .funnelStepWhenShown = Funnel::FUNNEL_MAP_TUTORIAL_TASK_PASSED,
     .prepare = highlightTask(TaskVO::COLLECT_GEMS_TASK)},
    {.id = "level22_1_collectGems",
     .isDue = hasTask(TaskVO::COLLECT_GEMS_TASK),
     .isPlayerFarEnough = [] { return !hasPlayerWonGems(); },
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL22_1,
     .prepare = highlightGems},
    {.id = "level22_2_collectGems",
     .isDue = hasTask(TaskVO::COLLECT_GEMS_TASK),
     .isRepeatable = true,
     .funnelStepWhenShown = Funnel::FUNNEL_TUTORIAL22_2,
     .prepare = highlightTask(TaskVO::COLLECT_GEMS_TASK)},
    {.id = "poi_2_ready",
     .isDue = hasTimeLimit,
     .funnelStepWhenShown = Funnel::FUNNEL_POI2_TUTORIAL_TIME_PLAY,
     .prepare = highlightTimeLeft},
    {.id = "poi_2_1_helper",
     .isDue = hasTimeLimit,
     .funnelStepWhenShown = Funnel::FUNNEL_POI2_TUTORIAL_TIME_PLAY,
     .prepare = highlightTimeLeft},
    {.id = "poi_2_2_helper",
     .isDue = canUseBooster(Helpers::BOMB),
     .givenHelper = Helpers::BOMB,
     .sameContentStepId = "level_helper_bomb",
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_BOMB2_PLAY,
     .funnelStepWhenClosed = Funnel::FUNNEL_BOOSTER_TUTORIAL_BOMB2_CLICK,
     .prepare = prepareBombStep,
     .onRead = [] { giveBoosters(Helpers::BOMB); },
     .onEnd = finishBoosterStep},

    withGivenBooster(boosterStep("level2_1_helper", Helpers::MAG_GLASS, Funnel::FUNNEL_BOOSTER_TUTORIAL_MAG_GLASS1_PLAY,
                                 Funnel::FUNNEL_BOOSTER_TUTORIAL_MAG_GLASS2_PLAY)),
    {.id = "level2_2_1_helper",
     .isDue = canUseBooster(Helpers::LAMP),
     .leadsToPanel = true,
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_LAMP0_PLAY,
     .prepare = highlightFreeTiles},
    withGivenBooster(boosterStep("level2_2_2_helper", Helpers::LAMP, Funnel::FUNNEL_BOOSTER_TUTORIAL_LAMP1_PLAY,
                                 Funnel::FUNNEL_BOOSTER_TUTORIAL_LAMP2_PLAY)),
    withGivenBooster(boosterStep("level4_1_undo", Helpers::UNDO, Funnel::FUNNEL_BOOSTER_TUTORIAL_UNDO1_PLAY,
                                 Funnel::FUNNEL_BOOSTER_TUTORIAL_UNDO2_PLAY)),
    asOptional(boosterStep("level_helper_shuffle", Helpers::SHUFFLE,
                           Funnel::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE_BUTTON1_PLAY,
                           Funnel::FUNNEL_BOOSTER_TUTORIAL_RESHUFFLE_BUTTON2_PLAY)),
    boosterStep("level23_1_helper", Helpers::GET_ALL_GEMS, nullptr, Funnel::FUNNEL_BOOSTER_TUTORIAL_SUITS),
    {.id = "level16_1_helper",
     .isDue = canMatchTiles,
     .funnelStepWhenClosed = Funnel::FUNNEL_BOOSTER_TUTORIAL_HAMMER,
     .onRead = [] { giveBoosters(Helpers::UNLOCK_ALL_LOCKS); },
     .onEnd = finishBoosterStep},
    {.id = "level_clock_helper",
     .isDue = canUseBooster(Helpers::CLOCK),
     .helper = Helpers::CLOCK,
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_CLOCK1_PLAY,
     .funnelStepWhenClosed = Funnel::FUNNEL_BOOSTER_TUTORIAL_CLOCK2_PLAY,
     .prepare = prepareClockStep,
     .onEnd = finishBoosterStep},
    {.id = "level_helper_bomb",
     .isDue = canUseBooster(Helpers::BOMB),
     .helper = Helpers::BOMB,
     .funnelStepWhenShown = Funnel::FUNNEL_BOOSTER_TUTORIAL_BOMB2_PLAY,
     .funnelStepWhenClosed = Funnel::FUNNEL_BOOSTER_TUTORIAL_BOMB2_CLICK,
     .prepare = prepareBombStep,
     .onRead = [] { giveBoosters(Helpers::BOMB); },
     .onEnd = finishBoosterStep},
    {.id = "level1_helper_bomb",
     .isDue = isBombActive,
     .delay = 0.6,
     .prepare = [](TutorialVO& step) { highlightPair(step, ""), step.arrows.clear(); }},
    {.id = "level2_helper_bomb", .isDue = bombTile, .delay = 0.9, .prepare = highlightBombTile},
};

} // namespace
