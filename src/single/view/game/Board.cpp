/*
 * Holds the tiles of one board and carries out what its systems decide: removing, shuffling,
 * undoing, hinting and zooming. A tile in play is in `_tiles`, in the grid of `BoardUtils` and in
 * a `TileLayer`, and these three have to change together. The constructor sets up the tiles, and
 * `GAME_STARTED` then lets them fly in before time, hints and tutorials start. After tiles are
 * added or dealt anew, `resetTiles` restores the drawing order and `updateSelectableTiles` tells
 * which ones are free.
 */
#include "view/game/Board.h"

#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "model/attempt/PredictionLevelSystem.h"
#include "model/attempt/TimeSystem.h"
#include "services/Context.h"
#include "services/DataReaders.h"
#include "systems/board/BoardConfig.h"
#include "time/Timer.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/game/BoardHints.h"
#include "view/game/BoardTaps.h"
#include "view/game/BoardTutorials.h"
#include "view/game/TileFlights.h"
#include "view/game/systems/EndingSystem.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <sstream>
#include <tuple>

static const DataReaders::TuningReader tuningReader{[](const Value& data) {
    const auto tilesPerFrame = static_cast<int>(data["RESHUFFLE_TILES_PER_FRAME"].integer());
    // `flyTiles` divides by this number, so a value below 1 is replaced by 4.
    Board::RESHUFFLE_TILES_PER_FRAME = tilesPerFrame < 1 ? 4 : tilesPerFrame;
}};

/// The objects that handle taps, hints, boosters and so on. Their order counts, because later ones use earlier ones.
struct Board::Systems {
    // C++ creates the members in the order of their declaration below, whatever the order of this
    // list, and destroys them in reverse. The board's `_systems` is not set until this constructor
    // has returned, so the systems must not use accessors such as `boardUtils()` while they are
    // being created.
    Systems(Board& board, const LevelVO& level)
        : utils(level, GameModel::current().getDuplicate(level), board.dispatcher()),
          time(utils, board.dispatcher()),
          flights(board),
          hints(board, level),
          taps(board, level),
          tutorials(board),
          helpers(board),
          ending(board)
    {
    }
    BoardUtils utils;
    TimeSystem time;
    TileFlights flights;
    BoardHints hints;
    BoardTaps taps;
    BoardTutorials tutorials;
    HelpersSystem helpers;
    EndingSystem ending;
};

Board::Board(const LevelVO& level, EventSender& dispatcher, IGameScreen& screen)
    : _dispatcher(dispatcher),
      _screen(screen),
      _isLampOn(level.order > 1 && GameModel::current().hasUnlimitedLamp()),
      _systems(std::make_unique<Systems>(*this, level))
{
    TileView::CLICKABLE_TILES_REVEAL = GameModel::current().clickableTilesReveal();
    // The tiles stay hidden until their flight begins in `flyTiles`. Boards for which `isPoi` is
    // true show them at once, because `onGameStarted` does not let those fly in.
    for (const LevelVO::Layer& places : level.layout)
        for (const TilePlace& place : places)
            addTile(place).setVisible(isPoi());
    GameModel::current().totalTiles = static_cast<int>(_tiles.size());
    boardUtils().tasks().init(GameModel::current().tasks, PredictionLevelSystem::isEasy());
    PredictionLevelSystem::startPrediction(boardUtils());
    // `addTile` appends in the order of the layout, so the tiles have to be sorted before they are
    // shown.
    resetTiles();
    updateSelectableTiles();
    TutorialsModel::registerOrigin(TutorialsModel::BOARD_ORIGIN, *this);
    listen(_dispatcher, GameEvent::GAME_STARTED, &Board::onGameStarted);
    listen(_dispatcher, BoardEvent::BOARD_STABLE, &Board::onBoardStable);
    listen(_dispatcher, TutorialEvent::TUTORIAL_CLOSED, &Board::clearTutorialMarks);
    timer(0ms, &Board::sendBoardInited); // delayed, because the caller has to store the board first
}

Board::~Board() = default;

void Board::dispose()
{
    _systems.reset(); // also stops the timers and animations of the systems
    Container::dispose();
}

BoardUtils& Board::boardUtils() const
{
    return _systems->utils;
}
BoardTaps& Board::taps() const
{
    return _systems->taps;
}
BoardHints& Board::hints() const
{
    return _systems->hints;
}
BoardTutorials& Board::tutorials() const
{
    return _systems->tutorials;
}
HelpersSystem& Board::helpers() const
{
    return _systems->helpers;
}
TimeSystem& Board::time() const
{
    return _systems->time;
}

void Board::sendBoardInited()
{
    _dispatcher.send(GameEvent::BOARD_INITED, {.order = boardUtils().levelVO().order});
    _dispatcher.send(ScreenEvent::FORCED_LOADING_HIDE);
}

void Board::onGameStarted()
{
    // A second event would let the tiles fly in again.
    unlisten(_dispatcher, GameEvent::GAME_STARTED, &Board::onGameStarted);
    if (isPoi()) {
        startLampIfUnlimited();
        return beginTutorialsWhenUnpaused();
    }
    const int number = boardUtils().levelVO().number;
    // these levels begin with a tutorial (about matching, about gems), which waits a little longer for the tiles
    const double base = number == 1 || number == 22 ? 0.3 : 0.1;
    // The flight starts while this delay is being calculated. 100 tiles in groups of 4 give 24 *
    // 0.014 = 0.336 s, so most levels begin after 0.1 + 0.3 + 0.336 = 0.736 s, when the last tiles
    // are about to land.
    later(base + 0.3 + std::max(base, flyTiles(false)), &Board::beginLevel);
}

void Board::beginLevel()
{
    startBoard();
    // With a lamp to announce, the tutorials leave it a second.
    later(startLampIfUnlimited() ? 1 : 0, &Board::beginTutorialsWhenUnpaused);
    GameModel::current().makeMatch(0); // starts measuring the time between matches
}

/// If the player's subscription includes an unlimited lamp, announces the lamp and switches it on. Returns false
/// without such a subscription. In a house, only the first stage announces the lamp.
bool Board::startLampIfUnlimited()
{
    const bool isLit = GameModel::current().hasUnlimitedLamp();
    if (isLit) {
        _screen.helperActivateSound("lamp");
        later(HelpersSystem::TUNING->effectDelay, &Board::lamp, true);
    }
    return isLit;
}

/// Starts tutorials when no panel is open any more, since a tutorial would block the panel's buttons.
void Board::beginTutorialsWhenUnpaused()
{
    GamePause::current().callWhenUnpaused(*this, &Board::beginTutorials);
}

/// Tutorials can belong to a level, to "passed" (any level that was won before) or to no level.
void Board::beginTutorials()
{
    const auto tell = [this](const Value& value) {
        _dispatcher.send(TutorialEvent::TRIGGER_TUTORIAL, {.trigger = "gameReady", .triggerValue = value});
    };
    const int number = isPoi() ? GameModel::current().levelNo() : boardUtils().levelVO().number;
    if (!isPoi())
        tell(UserModel::current().isLevelFinished(number) ? Value("passed") : Value(number));
    tell(number);
    if (!isPoi())
        TutorialsModel::showTutorialForEvent({.trigger = "gameReady"});
    // A new pause can begin during these 300 ms, so the check waits for its end once more.
    timer(300ms,
          [this] { GamePause::current().callWhenUnpaused(tutorials(), &BoardTutorials::checkMatchTutorial, true); });
}

void Board::startBoard()
{
    time().finishInit();
    helpers().restoreLampHelpers(_screen.lampProgressNo());
    // Sent after the two steps above, so listeners find the time system initialised and the lamp
    // restored.
    _dispatcher.send(BoardEvent::BOARD_START);
    hints().restartHintTimers();
}

void Board::onPauseGame()
{
    hints().pause();
    tutorials().pauseReshuffleTimer();
}

void Board::onResumeGame()
{
    hints().resume();
    tutorials().resumeReshuffleTimer();
}

void Board::onBoardStable()
{
    hints().restartNextMatchTimer();
    tutorials().resumeReshuffleTimer();
}

// Returns true if the game ends or the tiles are reshuffled. The ending is checked first, and if
// it applies, no reshuffle is tried. The timer for the next match is cancelled in any case and
// starts again in `onBoardStable`.
bool Board::checkEndingAndReshuffle()
{
    hints().cancelNextMatchTimer();
    if (_systems->ending.checkGameEnding() || helpers().checkReshuffle())
        return true;
    tutorials().startTasksTutorial();
    return false;
}

std::string Board::traceInfo() const
{
    std::ostringstream text;
    text << std::boolalpha << "*****Board*****\ntiles: " << _tiles.size() << ", in flight: " << hasRemovedTiles()
         << "\nover: " << boardUtils().isFinished()
         << "\nrig mode: " << PredictionLevelSystem::getRigNameBy(PredictionLevelSystem::rigMode) << "\n"
         << _systems->ending.traceInfo() << helpers().traceInfo() << time().traceInfo()
         << *PredictionLevelSystem::predictionTraceInfo;
    return text.str();
}

bool Board::hasRemovedTiles() const
{
    return _systems->flights.hasRemovedTiles();
}

// Creates the missing layers up to this one, so that a layer's index equals its number: asking for
// 3 on an empty board adds 0 to 3. `number` must not be negative, as it would skip the loop and
// turn into a huge index.
TileLayer& Board::layer(int number)
{
    while (static_cast<int>(_layers.size()) <= number)
        _layers.push_back(addChild(make<TileLayer>(static_cast<int>(_layers.size()))));
    return *_layers[static_cast<size_t>(number)];
}

// The returned reference stays valid because `_tiles` keeps the tile. The new tile is last in the
// list whatever its place, so callers have to run `resetTiles` after adding.
Tile& Board::addTile(const TilePlace& place)
{
    const Ref<Tile> tile = make<Tile>(place);
    tile->lamp(_isLampOn);
    boardUtils().grid().addTile(*tile);
    _tiles.push_back(tile);
    layer(place.layer).addTile(tile);
    return *tile;
}

/// Prefers the nearest free tile. If there is none, returns the topmost blocked tile.
Tile* Board::tileAt(Point place) const
{
    constexpr double TILE_TOUCH_RADIUS = 54.82; // half a tile's diagonal
    // This is about 56.46, so a tap 55 units from the centre reaches a free tile but not a blocked
    // one.
    constexpr double FREE_TILE_TOUCH_RADIUS = 1.03 * TILE_TOUCH_RADIUS;
    Tile* found = nullptr;
    double foundDistance = 0;
    // The list is sorted from the lowest layer to the highest. In reverse, the first blocked tile
    // within reach is therefore the topmost, and only a free tile further down can replace it.
    for (const Ref<Tile>& tile : std::views::reverse(_tiles)) {
        const Point center = _layers[static_cast<size_t>(tile->place.layer)]->position() + tile->center();
        const double distance = std::hypot(center.x - place.x, center.y - place.y);
        const bool isFree = tile->selectable();
        if (distance >= (isFree ? FREE_TILE_TOUCH_RADIUS : TILE_TOUCH_RADIUS))
            continue;
        if (!found || tile->place.layer > found->place.layer ||
            (isFree && (!found->selectable() || distance < foundDistance))) {
            found = tile.get();
            foundDistance = distance;
        }
    }
    return found;
}

void Board::destroyPair(const std::vector<Tile*>& tiles)
{
    TileFlights::Tiles leaving;
    for (Tile* tile : tiles) {
        if (tile->removed())
            continue;
        leaving.push_back(tile);
        // Collected while the tile is still in the grid. Removing it can free these neighbours, so
        // they are checked again below, and the rest of the board is not.
        const TileGrid::Tiles around = boardUtils().grid().getAllSurroundTiles(*tile);
        boardUtils().grid().removeTile(*tile);
        std::erase(_tiles, tile);
        tile->deactivate();
        updateSelectableTiles(around);
    }
    addToRemovedTileCount(static_cast<int>(leaving.size()));
    if (!leaving.empty())
        _systems->flights.fly(leaving);
}

/// `tiles` is negative after an undo.
void Board::addToRemovedTileCount(int tiles)
{
    // Undoing a pair passes -2, which brings both counters back to their values before the match.
    boardUtils().removedTiles += tiles;
    GameModel::current().levelUsedTiles += tiles;
}

void Board::destroyLeftoverTiles()
{
    GameModel::current().finishedLevelTiles = boardUtils().grid().countTiles();
    boardUtils().tasks().startClearingLeftovers();
    // The flights take over the tiles and `_tiles` is left empty, so hints, lamp and taps no
    // longer find them.
    _systems->flights.removeLeftoverTiles(std::exchange(_tiles, {}));
}

void Board::reshuffle(bool mustBeDivided, const std::function<void()>& callBack)
{
    constexpr double TILE_FLIGHT_TIME = 0.7;
    // The undo steps hold the places of tiles before the shuffle, which no longer fit afterwards.
    boardUtils().clearUndo();
    hideHint();
    // The 0.7 s are longer than a flight of 0.6 s, so the tiles are dealt only when the last one
    // has left. With 100 tiles in groups of 4, this is after 0.336 + 0.7 = 1.036 s.
    later(flyTiles(true) + TILE_FLIGHT_TIME, &Board::dealAfterShuffle, mustBeDivided, callBack);
}

void Board::dealAfterShuffle(bool mustBeDivided, const std::function<void()>& callBack)
{
    // Shorter than the flight of 0.6 s, so the callback runs when the last tiles hardly move any
    // more.
    constexpr double TILE_FLIGHT_TIME = 0.5;
    if (mustBeDivided)
        boardUtils().dividePileIntoStacks();
    PredictionLevelSystem::startShufflePrediction(boardUtils(), ++_shuffleCount, GameModel::current().currentAttempt());
    resetTiles();
    updateSelectableTiles();
    later(flyTiles(false) + TILE_FLIGHT_TIME, callBack);
}

void Board::undo(const std::function<void()>& callBack)
{
    constexpr double TILE_FLIGHT_TIME = 0.8;
    BoardUtils& utils = boardUtils();
    // The callback runs even if there is nothing to undo, so a caller that waits for it can go on.
    if (!utils.hasUndoTiles())
        return callBack();
    // Moved out first, because `pop_back` destroys the element.
    const UndoStep step = std::move(utils.undoTiles.back());
    utils.undoTiles.pop_back();
    addToRemovedTileCount(-static_cast<int>(step.tiles.size()));
    GameModel::current().undoScore(step.score);

    // These references are passed on to `finishUndo` and keep the tiles alive during the 0.8 s
    // until then.
    std::vector<Ref<Tile>> back;
    for (const auto& [place, symbol, task] : step.tiles) {
        Tile& tile = addTile(place);
        tile.setSymbol(symbol);
        tile.setTask(task);
        back.push_back(&tile);
    }
    utils.makeDropTopTiles();
    resetTiles();
    updateSelectableTiles();
    _systems->flights.animateUndoneTiles(back);
    later(TILE_FLIGHT_TIME, &Board::finishUndo, back, callBack);
}

void Board::finishUndo(const std::vector<Ref<Tile>>& back, const std::function<void()>& callBack)
{
    TileGrid::Tiles tiles;
    for (const Ref<Tile>& tile : back)
        tiles.push_back(tile.get());
    // Brings the tiles back to their layer, to scale 1 and to their exact place, whatever the
    // animation has left.
    resetTiles();
    boardUtils().tasks().undo(tiles);
    time().undo(tiles);
    scaleGame(true);
    callBack();
}

/// Tiles are drawn in diagonals, from the upper left corner to the lower right one. So each tile covers the edges of
/// its neighbours to the left and above, even if they are half a tile higher or lower.
void Board::resetTiles()
{
    // The keys are layer, diagonal and row. Within a layer, the tiles at (2, 0), (0, 2) and (4, 0)
    // are drawn in this order, as their diagonals are 2, 2 and 4.
    std::ranges::sort(_tiles, {}, [](const Ref<Tile>& tile) {
        const auto& [layer, posX, posY] = tile->place;
        return std::tuple(layer, posX + posY, posY);
    });
    for (const Ref<Tile>& tile : _tiles) {
        tile->updateDisplay();
        // Adding the tiles again in sorted order is what gives the layer its drawing order.
        layer(tile->place.layer).addTile(tile);
        tile->setScale(1);
        tile->moveToPos();
    }
}

/// Lets all tiles fly in from outside the screen, or out of it. Returns the delay of the last ones in seconds. The
/// sound is long enough for the largest board and is faded out when all tiles lie still.
double Board::flyTiles(bool areLeaving)
{
    constexpr double FLIGHT_DURATION = 0.6, DELAY_BETWEEN_TILE_GROUPS = 0.014, DISTANCE_OUTSIDE_STAGE = 400;
    constexpr double VISIBLE_FLIGHT_TIME = 0.5; // seconds of a flight, without its end, where the tile hardly moves
    constexpr double SOUND_FADE_MS = 150;
    // the angle between the directions from which two consecutive tiles come
    const double angleStep = (areLeaving ? -1 : 1) * MathUtil::TWO_PI / 40;
    const Rect stage = AlignUtil::stageRect();
    const double radius = std::max(stage.width, stage.height) + DISTANCE_OUTSIDE_STAGE;
    const auto groupSize = static_cast<size_t>(*RESHUFFLE_TILES_PER_FRAME);

    SoundsManager::current().playSound(areLeaving ? "reshuffleStart" : "reshuffle");
    double lastDelay = 0;
    for (size_t i = 0; i < _tiles.size(); ++i) {
        Tile& tile = *_tiles[i];
        Tweens::current().stop(tile);                                 // stops an earlier flight
        const size_t before = areLeaving ? _tiles.size() - 1 - i : i; // the lowest tiles come first and leave last
        // The integer division forms the groups: with 4 tiles in each, 0 to 3 start at once and 4
        // to 7 after 0.014 s.
        const double delay = DELAY_BETWEEN_TILE_GROUPS * static_cast<double>(before / groupSize);
        // Consecutive tiles are 9 degrees apart, so the directions repeat after 40 tiles.
        const double angle = angleStep * static_cast<double>(i);
        // The circle lies around the stage, but a tile moves in the coordinates of its layer.
        const Point outside =
            tile.parent()->fromGlobal(stage.center() + Point{std::cos(angle), std::sin(angle)} * radius);
        if (areLeaving)
            tween(tile, FLIGHT_DURATION, {.x = outside.x, .y = outside.y}, Ease::cubicIn).after(delay);
        else {
            tile.setPosition(outside);
            tile.moveToPos(FLIGHT_DURATION, Ease::cubicOut).after(delay).atStart([&tile] { tile.setVisible(true); });
        }
        lastDelay = std::max(lastDelay, delay);
    }
    if (!areLeaving)
        later(lastDelay + VISIBLE_FLIGHT_TIME,
              [] { SoundsManager::current().fadeSound("reshuffle", 0, SOUND_FADE_MS); });
    return lastDelay;
}

void Board::updateSelectableTiles(const TileGrid::Tiles& tiles)
{
    const bool isBlanking = static_cast<bool>(Context::config()["MAKE_TILES_BLANKED"]);
    const TileGrid& grid = boardUtils().grid();
    for (ITile* one : tiles) {
        // The cast relies on the grid containing only tiles that `addTile` has made.
        auto& tile = static_cast<Tile&>(*one);
        tile.setSelectable(grid.isSelectableTile(tile));
        // Called with false as well, so that a symbol appears again once its tile is no longer
        // fully covered.
        tile.hideSymbol(isBlanking && grid.isFullCovered(tile));
    }
}

// An empty list removes the present hint. Tiles that have already left `_tiles` are not marked,
// even if they are listed.
void Board::showHint(const TileGrid::Tiles& tiles)
{
    for (const Ref<Tile>& tile : _tiles)
        if (std::ranges::find(tiles, tile.get()) != tiles.end())
            tile->hint();
        else if (tile->isHinted())
            tile->unhint();
}

void Board::lamp(bool isOn)
{
    // Stored for tiles that are added later, for example by an undo, as `addTile` lights them
    // accordingly.
    _isLampOn = isOn;
    for (const Ref<Tile>& tile : _tiles)
        tile->lamp(isOn);
}

// Marks the tiles that a bomb on the tapped one hits and returns them, without removing any. The
// result is empty if the tapped tile cannot be bombed.
std::vector<Tile*> Board::doBombClick(Tile& tapped)
{
    if (!BoardUtils::canBombRemove(tapped))
        return {};
    std::vector<Tile*> bombs;
    for (ITile* tile : boardUtils().getBombTiles(tapped))
        bombs.push_back(static_cast<Tile*>(tile));
    for (Tile* tile : bombs) {
        tile->setHelper(ITile::INCIDENTAL_BOMB);
        // Nobody would see a bomb land on a fully covered tile, so it changes at once, without a
        // flight.
        if (boardUtils().grid().isFullCovered(*tile))
            tile->updateDisplay();
        else
            throwBomb(tapped, *tile);
    }
    return bombs;
}

/// The tile shows the bomb when the flying bomb has reached it.
void Board::throwBomb(const Tile& from, Tile& tile)
{
    constexpr double BOMB_FLIGHT_TIME = 0.33; // as long as the clip and the sound
    // The tiles may be in different layers, while the clip is a child of the board, so both
    // centres are converted to the board's coordinates.
    const auto centerOf = [this](const Tile& of) { return of.parent()->matrixTo(this) * of.center(); };
    const Ref<Clip> bomb = addChild(AssetsManager::current().createClipOrEmpty("AddBomb", "GameAll"));
    bomb->setPosition(centerOf(from));
    bomb->setTouchable(false);
    bomb->setLooping(false);
    DisplayUtil::playAndDispose(*bomb);
    // The reference keeps the tile alive until the bomb arrives, even if it leaves the board
    // before.
    AlignUtil::flyPath(*this, *bomb, centerOf(tile), {.duration = BOMB_FLIGHT_TIME}).then([tile = Ref<Tile>(&tile)] {
        tile->updateDisplay();
    });
}

void Board::clearTutorialMarks()
{
    for (const Ref<Tile>& tile : _tiles)
        tile->clearTutorialMarks();
}

Point Board::scoreTextPosition(const Tile& tile)
{
    return tile.toGlobal({BoardConfig::TILE_WIDTH / 2, 0});
}

Rect Board::tilesBounds() const
{
    // Starts without a value, so that the first tile sets the bounds and the point (0, 0) is not
    // included by mistake.
    std::optional<Rect> all;
    for (const Ref<Tile>& tile : _tiles) {
        const Point place = _layers[static_cast<size_t>(tile->place.layer)]->position() + tile->crd();
        const Rect one{place.x, place.y, BoardConfig::TILE_WIDTH, BoardConfig::TILE_HEIGHT};
        all = all ? unite(*all, one) : one;
    }
    return all.value_or(Rect());
}

void Board::fitInto(const Rect& area, const Rect& space, double seconds)
{
    if (area.isEmpty())
        return;
    // An area of 800 x 600 in a space of 400 x 450 gets min(0.5, 0.75) = 0.5, unless `MAX_SCALE`
    // is lower.
    const double scale = std::min({space.width / area.width, space.height / area.height, MAX_SCALE});
    const Rect shown = matrix().boundsOf(area), inside = intersect(shown, space);
    // One unit may stick out, so that rounding does not cause a move. A call with 0 seconds places
    // the board in any case.
    const bool isInside = inside.width > shown.width - 1 && inside.height > shown.height - 1;
    if (seconds > 0 && scale == scaleX() && isInside)
        return; // the tiles stay where they are, because the player may be about to tap one
    // Puts the scaled centre of the area on that of the space: for centres at 300 and 200 and a
    // scale of 0.5, x is 200 - 150 = 50.
    const Point place = space.center() - area.center() * scale;
    // Otherwise an earlier zoom that is still running would move the board at the same time.
    _zoomTween.stop();
    _zoomTween = tween(*this, seconds, {.x = place.x, .y = place.y, .scale = scale});
}

void Board::scaleGame(bool isUndo)
{
    if (Context::config()["MOBILE_GAMEPLAY_ZOOM_FEATURE"])
        _screen.scaleBoard(isUndo);
}
