/*
 * Turns touches on the playground into moves: selecting and matching tiles, removing single-tap
 * tiles, using an armed bomb and refusing blocked tiles. `isRepeatedTap` and `onTap` drop unwanted
 * taps; the others go to `tileClicked` or to the board's bomb. The selected tile links one tap to
 * the next. Both `removeSingleTile` and `makeMatch` update the tasks before `destroyPair` and end
 * in `onTilesRemoved`, which informs the rest of the game.
 */
#include "view/game/BoardTaps.h"

#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/TutorialEvent.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/attempt/TimeSystem.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "touch/Touch.h"
#include "tween/Tween.h"
#include "utils/Fields.h"
#include "utils/MathUtil.h"
#include "view/game/Board.h"
#include "view/game/BoardHints.h"
#include "view/game/BoardTutorials.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>
#include <array>

BoardTaps::BoardTaps(Board& board, const LevelVO& level) : _board(board)
{
    // The rising and falling match sound starts again only for an order of 1 or less. Otherwise
    // pitch and direction keep the values they have.
    if (level.order <= 1)
        _matchSoundPitch = 1, _matchSoundPitchDirection = 1;
    listen(board.screen().playground(), TouchEvent::TOUCH, &BoardTaps::onTouchTile);
    listen(board.dispatcher(), HelperEvent::ACTIVATE_HELPER, &BoardTaps::deselect);
}

/// Several fingers may touch the board at the same time.
void BoardTaps::onTouchTile(const TouchEvent& event)
{
    // The phase is checked first because `isRepeatedTap` records each touch it is given; moves and
    // releases must not reach it.
    for (const Touch* touch : event.findTouches(_board.screen().playground()))
        if (touch->phase == Touch::Phase::BEGAN && !isRepeatedTap(*touch))
            onTap(touch->position);
}

/// Many players tap everything two or more times. Quick taps in the same position count as one: otherwise the second
/// would deselect the tile or select the one below.
bool BoardTaps::isRepeatedTap(const Touch& touch)
{
    constexpr double MAX_DOUBLE_TAP_INTERVAL = 0.3; // a tap that follows later, in seconds, counts separately
    constexpr double MAX_DISTANCE = 36;             // half the width of a tile
    const Point position = _board.fromGlobal(touch.position);
    const bool isDouble =
        touch.time - _lastTapTime < MAX_DOUBLE_TAP_INTERVAL && (position - _lastTapPosition).length() < MAX_DISTANCE;
    // Stored even for a repeated tap, so the interval counts from the latest one: of taps at 0,
    // 0.2 and 0.4 seconds in one position, only the first is handled.
    _lastTapPosition = position;
    _lastTapTime = touch.time;
    return isDouble;
}

void BoardTaps::onTap(Point place)
{
    if (_board.helpers().helperInProgress() || _board.tutorials().isTutorialPending())
        return;
    if (TutorialsModel::isTutorialDisplayed() && !TutorialsModel::isLocationPermitted(place))
        return;
    Tile* tile = _board.tileAt(_board.fromGlobal(place));
    if (!tile)
        return;
    // If a tutorial is shown, it asks for this tap, since it blocks all others.
    const bool isTutorialShown = TutorialsModel::isTutorialDisplayed();
    // An armed bomb is bypassed for single-tap tiles and, while a tutorial asks for this tap, for
    // tiles that the bomb can't remove.
    if (!_board.helpers().isBombArmed() || tile->isSingleTapTile() ||
        (isTutorialShown && !BoardUtils::canBombRemove(*tile)))
        tileClicked(*tile);
    else if (_board.doBombClick(*tile).empty())
        shakeTile(*tile);
    else {
        finishShownTutorial();
        _board.helpers().onActivateBomb(*tile);
    }
}

/// The player has done what the current tutorial explains, so it closes. Called before the effects of the tap, which
/// could open another tutorial.
void BoardTaps::finishShownTutorial()
{
    // The id is kept now, because another tutorial could be displayed when the delayed call closes
    // this one.
    const std::string tutorial = TutorialsModel::displayedTutorialId();
    if (tutorial.empty())
        return;
    _board.dispatcher().send(TutorialEvent::TUTORIAL_READ);
    later(0.1, &BoardTaps::closeTutorial, tutorial);
}

void BoardTaps::closeTutorial(const std::string& tutorial)
{
    _board.dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = tutorial});
}

// Handles taps that no bomb takes. Removed, blocked and single-tap tiles are dealt with first, so
// only tiles that can be taken and need a partner are compared with the selected one.
void BoardTaps::tileClicked(Tile& tile)
{
    if (tile.removed())
        return;
    if (!tile.selectable())
        return rejectTap(tile);
    if (tile.isSingleTapTile())
        return removeSingleTile(tile);

    GameModel& game = GameModel::current();
    Tile* selected = _selectedTile.get();
    if (selected == &tile) {
        deselect();
        ++game.deselect_clicks;
        return;
    }
    SoundsManager::current().playSound("tileClick");
    if (selected && selected->matches(tile)) {
        tile.select();
        // Cleared before the match, so that a `deselect` during it finds nothing. The local
        // pointer still leads to the tile.
        _selectedTile = nullptr;
        ++game.match_clicks;
        if (!TutorialsModel::isTutorialDisplayed()) // otherwise these tiles are explained after the current tutorial
            clickedUnselectableTiles.clear();
        return makeMatch(*selected, tile);
    }
    if (selected) {
        ++game.deselect_other_tile_clicks;
        deselect();
        _board.hints().restartNextMatchTimer();
    }
    tile.select();
    _selectedTile = &tile;
}

void BoardTaps::deselect()
{
    if (Tile* selected = std::exchange(_selectedTile, nullptr).get())
        selected->deselect();
}

void BoardTaps::shakeTile(Tile& tile)
{
    SoundsManager::current().playSound("invalidSwap");
    tile.errorShake(0, 0.1, 7);
}

/// Shakes a blocked tile and the tiles that block it.
void BoardTaps::rejectTap(Tile& tile)
{
    const BoardUtils& utils = _board.boardUtils();
    const TileGrid& grid = utils.grid();
    ++GameModel::current().unselectable_clicks;
    shakeTile(tile);
    for (const TileGrid::Tiles& tiles : {grid.leftOf(tile), grid.rightOf(tile), grid.getStackOfAllTiles(tile)})
        for (ITile* holding : tiles)
            static_cast<Tile*>(holding)->errorShake(0.01, 0.1, 3);

    const auto ranges =
        fromValue<std::vector<std::vector<double>>>(Context::config()["BAD_CLICK_TUTORIAL_APPEAR_LEVEL_RANGE"]);
    const bool isTaught = std::ranges::any_of(
        ranges, [&](const auto& range) { return MathUtil::inFullRangeArray(utils.levelVO().number, range); });
    // Only tiles with nothing above them, which are held from the sides, count for the tutorial.
    // The value sent is the length of the list, so a third such tap sends 3, even if it hits the
    // same tile again.
    if (isTaught && grid.above(tile).empty()) {
        clickedUnselectableTiles.push_back(&tile);
        _board.dispatcher().send(
            TutorialEvent::TRIGGER_TUTORIAL,
            {.trigger = "clickBadTile", .triggerValue = static_cast<int>(clickedUnselectableTiles.size())});
    }
    // Checked after the trigger: if that has opened a tutorial, this tap does not count towards
    // the magnifying glass.
    if (!TutorialsModel::isTutorialDisplayed())
        _board.hints().countTapOnBlockedTile();
}

/// Removes a tile that needs no second one: it contains a booster or gives extra time.
void BoardTaps::removeSingleTile(Tile& tile)
{
    finishShownTutorial();
    // Otherwise a tile selected earlier would stay selected and could match the next one tapped.
    deselect();
    if (tile.extraTime())
        addExtraTime(tile);
    updateTaskProgress({&tile});
    _board.destroyPair({&tile});
    _board.helpers().runIncidentalHelper(tile);
    onTilesRemoved({&tile});
}

void BoardTaps::addExtraTime(Tile& tile)
{
    StatsController::current().setStatsData("levelNo", _board.boardUtils().levelVO().number);
    StatsController::current().helperStat({.helper = "incidental_time"});
    _board.dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                             {.seconds = TimeSystem::secondsPerTimeTile(), .tiles = {&tile}});
}

void BoardTaps::makeMatch(Tile& one, Tile& other)
{
    finishShownTutorial();
    ++_matchCount;
    reportMatch();
    playMatchSound();
    // The score comes first because `saveUndo` takes it together with the pair, and that has to
    // happen before `destroyPair` removes the tiles.
    const int score =
        GameModel::current().scoreUpdate({_board.scoreTextPosition(one), _board.scoreTextPosition(other)});
    _board.boardUtils().saveUndo({&one, &other}, score);
    updateTaskProgress({&one, &other});
    // Runs while the pair is still on the board, so `suggestUndo` has to exclude both tiles from
    // its candidates.
    suggestUndo(one, other);

    std::vector<Tile*> pair{&one, &other};
    // Sorts by `posX`, then `posY`, whichever tile was tapped first: (6, 2) and (4, 8) become (4,
    // 8) and (6, 2).
    std::ranges::sort(pair, {}, [](const Tile* tile) { return std::pair(tile->place.posX, tile->place.posY); });
    _board.destroyPair(pair);
    onTilesRemoved(pair);
}

void BoardTaps::updateTaskProgress(const std::vector<Tile*>& tiles)
{
    const auto types = _board.boardUtils().tasks().checkTasks({tiles.begin(), tiles.end()}, true);
    GameModel::current().tasksUpdate(types);
}

void BoardTaps::onTilesRemoved(const std::vector<Tile*>& tiles)
{
    const BoardUtils& utils = _board.boardUtils();
    _board.hints().hideHints();
    _board.scaleGame();
    _board.tutorials().checkTutorialsAfterMove();
    _board.dispatcher().send(GameEvent::MAKE_PAIR, {.tiles = {tiles.begin(), tiles.end()}});
    GameModel::current().makeMatch(static_cast<int>(tiles.size()));
    // Asked only after the tiles are removed and `GameModel` has counted them, so that the last
    // move can stop the board.
    if (utils.isFinished())
        _board.dispatcher().send(BoardEvent::BOARD_STOP);
    if (_board.time().makeMatch())
        _board.tutorials().checkIncidentalHelperTutorial();
}

void BoardTaps::playMatchSound()
{
    constexpr int HIGHEST_MATCH_SOUND_PITCH = 8;
    int number = GameModel::current().multiplier;
    if (GameModel::current().isPOI()) {
        number = _matchSoundPitch;
        // The pitch turns round at both ends without repeating them. Going up at 8, 9 would be too
        // high, so 8 is played, the direction changes and 7 is stored. Going down at 1, 2 follows.
        if (_matchSoundPitch + _matchSoundPitchDirection > HIGHEST_MATCH_SOUND_PITCH ||
            _matchSoundPitch + _matchSoundPitchDirection < 1)
            _matchSoundPitchDirection = -_matchSoundPitchDirection;
        _matchSoundPitch = _matchSoundPitch + _matchSoundPitchDirection;
    }
    SoundsManager::current().playSound("match" + std::to_string(number));
}

/// Reports matches of new players: in the first two levels every match, later only some.
void BoardTaps::reportMatch() const
{
    constexpr int LAST_LEVEL_WITH_REPORTED_MATCHES = 10, LAST_HOUSE_STAGE_WITH_REPORTED_MATCHES = 9,
                  LAST_FULLY_REPORTED_LEVEL = 2;
    constexpr std::array REPORTED_MATCH_COUNTS{1, 3, 5, 7, 10};
    const LevelVO& level = _board.boardUtils().levelVO();
    const bool isPoi = level.mode == LevelVO::POI_LEVEL;
    const int number = isPoi ? level.number - LevelsModel::MIN_POI_NO : level.number;
    // In level 2, match 4 is reported; in level 5, only matches 1, 3, 5, 7 and 10 are. Houses use
    // this short list from the first stage on.
    const bool isReported = (!isPoi && number <= LAST_FULLY_REPORTED_LEVEL) ||
                            std::ranges::find(REPORTED_MATCH_COUNTS, _matchCount) != REPORTED_MATCH_COUNTS.end();
    if (!isReported || number > (isPoi ? LAST_HOUSE_STAGE_WITH_REPORTED_MATCHES : LAST_LEVEL_WITH_REPORTED_MATCHES))
        return;
    const char* step = isPoi ? FunnelController::FUNNEL_POI_X_MATCH : FunnelController::FUNNEL_LEVEL_X_MATCH;
    FunnelController::funnel(LangManager::current().setKeywords(step, isPoi ? level.level : number) +
                             std::to_string(_matchCount));
}

/// If another tile would have been the better match, highlights it and lets the undo button flash.
void BoardTaps::suggestUndo(const Tile& one, const Tile& other)
{
    if (!HelpersSystem::TUNING->flashesUndo)
        return;
    const TileGrid& grid = _board.boardUtils().grid();
    // flowers match each other, so `other` can have another symbol than `one`
    PredictPairSystem::rateFreeTiles(grid, other.symbol());
    const auto tiles = PredictPairSystem::getBestMatchesFor(grid, one.symbol());
    const auto better = std::ranges::find_if(tiles, [&](const ITile* tile) { return tile != &one && tile != &other; });
    // Undo is not suggested if the other tile has no useful value or if both matched tiles have
    // one. With values 2 and 0 for the pair and 1 for the other tile, it is.
    if (better == tiles.end() || (*better)->usefulValue == 0 || (one.usefulValue > 0 && other.usefulValue > 0))
        return;
    // `onTilesRemoved` is still to come, and its `hideHints` would end the flashing at once, so
    // the hint waits. The tile may be deleted by then, hence the weak reference.
    later(0.1, &BoardTaps::showBetterMatch, Weak(static_cast<Tile*>(*better)));
}

void BoardTaps::showBetterMatch(const Weak<Tile>& better)
{
    // The tile is checked before the screen is asked, so the undo button does not flash for a tile
    // that is gone.
    if (!better || better->removed() || !_board.screen().showHelperHint("undo"))
        return;
    better->playBestMatch();
    SoundsManager::current().playSound("bestMatch");
}
