/*
 * Runs three waiting times, which end in a flashing magnifying glass, a highlighted pair or the
 * next match of a winning order. `restartHintTimers` starts them all; `hideHints` cancels the
 * first two but not the next-match timer, and `pause` cancels all three. Starting a timer cancels
 * its earlier call, so repeated restarts do not add up. The next-match interval is fixed on
 * construction, while the other settings are read from the configuration when needed.
 */
#include "view/game/BoardHints.h"

#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "view/game/Board.h"

#include <algorithm>

namespace {

constexpr double NEXT_MATCH_HINT_DELAY = 0.5;

// Either switch replaces the level's own interval with the short fixed delay.
double nextMatchHintDelayFor(const LevelVO& level)
{
    const Value config = Context::config();
    const bool isOn = config["USE_WAY_SYSTEM_FOR_HINT"] || config["USE_POINT_SYSTEM_FOR_HINT"];
    return isOn ? NEXT_MATCH_HINT_DELAY : LevelsModel::getHintIntervalByLevel(level.number);
}

/// Returns after how many seconds or taps a hint is shown; negative if the configuration does not contain this hint.
double readHintSetting(const char* key)
{
    const Value value = Context::config()[key];
    return value.isNone() ? -1 : value.number();
}

} // namespace

BoardHints::BoardHints(Board& board, const LevelVO& level)
    : _board(board), _nextMatchHintInterval(nextMatchHintDelayFor(level))
{
}

void BoardHints::restartHintTimers()
{
    startMagnifyingGlassTimer();
    restartNextMatchTimer();
    startPairHintTimer();
}

void BoardHints::restartNextMatchTimer()
{
    cancelNextMatchTimer();
    if (_nextMatchHintInterval >= 0)
        later(_nextMatchHintInterval, &BoardHints::showNextMatch);
}

void BoardHints::showNextMatch()
{
    cancelNextMatchTimer();
    _board.hideHint();
    if (!Context::config()["USE_WAY_SYSTEM_FOR_HINT"])
        return;
    const TileGrid::Tiles tiles = _board.boardUtils().findNextWinningMatch();
    if (tiles.empty())
        return;
    _board.showHint(tiles);
    // This also restarts the next-match timer, so the highlight is renewed after each interval
    // until `findNextWinningMatch` returns nothing.
    restartHintTimers();
}

void BoardHints::pause()
{
    _isPaused = true;
    cancelNextMatchTimer();
    hideHints();
}

void BoardHints::resume()
{
    _isPaused = false;
    restartHintTimers();
}

void BoardHints::startMagnifyingGlassTimer()
{
    _magnifyingGlassTimer.cancel();
    const double seconds = readHintSetting("FLASH_HINT_BOOSTER_AFTER_X_SECONDS_PASSED");
    if (_board.boardUtils().isFinished() || seconds < 0)
        return;
    // The timer is created even during a pause, so that it stays pending and `restoreHelperHint`
    // can resume it.
    _magnifyingGlassTimer = later(seconds, &BoardHints::flashMagnifyingGlass);
    if (_isPaused)
        _magnifyingGlassTimer.pause();
}

void BoardHints::countTapOnBlockedTile()
{
    const double most = readHintSetting("FLASH_HINT_BOOSTER_AFTER_X_BAD_CLICKS");
    // With a setting of 3, the third tap makes the button flash. A negative setting skips the
    // counting too.
    if (most >= 0 && ++_badClicks >= most)
        flashMagnifyingGlass();
}

void BoardHints::flashMagnifyingGlass()
{
    if (_board.boardUtils().isFinished())
        return hideHints();
    if (TutorialsModel::isTutorialDisplayed())
        return;
    _badClicks = 0;
    _board.screen().showHelperHint("magnifyingGlass");
}

void BoardHints::hideHints()
{
    _badClicks = 0;
    _magnifyingGlassTimer.cancel();
    _board.screen().hideHelperHint();
    hidePairHint();
}

void BoardHints::startPairHintTimer()
{
    cancelLater(&BoardHints::showPairHint);
    const double seconds = readHintSetting("SHOW_PAIR_AFTER_X_SECONDS_PASSED");
    if (seconds >= 0 && isNewPlayer() && !_isPaused)
        later(seconds, &BoardHints::showPairHint);
}

bool BoardHints::isNewPlayer()
{
    // With a setting of 5, a player whose highest completed level is 4 is still new; with level 5
    // this ends.
    return UserModel::current().maxCompletedLevel() < Context::config()["FREE_LAMP_EFFECT_FIRST_X_LEVELS"].integer();
}

void BoardHints::showPairHintToNewPlayer()
{
    if (isNewPlayer())
        showPairHint();
}

void BoardHints::showPairHint()
{
    if (_board.boardUtils().isFinished())
        return;
    const TileGrid::Tiles pair = _board.boardUtils().findHintTiles({});
    const auto isOpen = [](const ITile* tile) {
        const auto& view = static_cast<const Tile&>(*tile);
        return TutorialsModel::isLocationPermitted(view.parent()->toGlobal(view.center()));
    };
    // Taps on places that the tutorial blocks are ignored, so the pair would be of no use yet. The
    // full waiting time starts again.
    if (TutorialsModel::isTutorialDisplayed() && !std::ranges::all_of(pair, isOpen))
        return startPairHintTimer();
    _board.showHint(pair);
    _isPairShown = true;
}

void BoardHints::hidePairHint()
{
    cancelLater(&BoardHints::showPairHint);
    // If `showPairHint` has not shown a pair, the highlight is left alone, as it may come from
    // `showNextMatch`.
    if (std::exchange(_isPairShown, false))
        _board.hideHint();
}

void BoardHints::restoreHelperHint()
{
    if (_magnifyingGlassTimer.isPending())
        _magnifyingGlassTimer.resume();
    else
        startMagnifyingGlassTimer();
}
