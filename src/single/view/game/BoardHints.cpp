#include "view/game/BoardHints.h"

#include "controller/Context.h"
#include "model/LevelsModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "view/game/Board.h"

#include <algorithm>

namespace {

constexpr double WAY_INTERVAL = 0.5;

double intervalFor(const LevelVO& level)
{
    const Value config = Context::config();
    const bool isOn = config["USE_WAY_SYSTEM_FOR_HINT"] || config["USE_POINT_SYSTEM_FOR_HINT"];
    return isOn ? WAY_INTERVAL : LevelsModel::getHintIntervalByLevel(level.number);
}

/// Reads a limit from the configuration. Negative means that there is no such hint.
double limit(const char* key)
{
    const Value value = Context::config()[key];
    return value.isNone() ? -1 : value.number();
}

} // namespace

BoardHints::BoardHints(Board& board, const LevelVO& level) : _board(board), _interval(intervalFor(level)) {}

void BoardHints::restart()
{
    startFlash();
    restartWay();
    awaitPair();
}

void BoardHints::restartWay()
{
    cancelWay();
    if (_interval >= 0)
        later(_interval, &BoardHints::showNextStep);
}

void BoardHints::showNextStep()
{
    cancelWay();
    _board.hideHint();
    if (!Context::config()["USE_WAY_SYSTEM_FOR_HINT"])
        return;
    const TileGrid::Tiles tiles = _board.boardUtils().nextStep();
    if (tiles.empty())
        return;
    _board.showHint(tiles);
    restart();
}

void BoardHints::pause()
{
    _isPaused = true;
    cancelWay();
    stopFlash();
}

void BoardHints::resume()
{
    _isPaused = false;
    restart();
}

void BoardHints::startFlash()
{
    _flash.cancel();
    const double seconds = limit("FLASH_HINT_BOOSTER_AFTER_X_SECONDS_PASSED");
    if (_board.boardUtils().isOver() || seconds < 0)
        return;
    _flash = later(seconds, &BoardHints::flash);
    if (_isPaused)
        _flash.pause();
}

void BoardHints::countBadClick()
{
    const double most = limit("FLASH_HINT_BOOSTER_AFTER_X_BAD_CLICKS");
    if (most >= 0 && ++_badClicks >= most)
        flash();
}

void BoardHints::flash()
{
    if (_board.boardUtils().isOver())
        return stopFlash();
    if (TutorialsModel::isTutorialDisplayed())
        return;
    _badClicks = 0;
    _board.screen().showHelperHint("magnifyingGlass");
}

void BoardHints::stopFlash()
{
    _badClicks = 0;
    _flash.cancel();
    _board.screen().hideHelperHint();
    hidePair();
}

void BoardHints::awaitPair()
{
    cancelLater(&BoardHints::showPair);
    const double seconds = limit("SHOW_PAIR_AFTER_X_SECONDS_PASSED");
    if (seconds >= 0 && isForNewcomer() && !_isPaused)
        later(seconds, &BoardHints::showPair);
}

bool BoardHints::isForNewcomer()
{
    return UserModel::current().maxCompletedLevel() < Context::config()["FREE_LAMP_EFFECT_FIRST_X_LEVELS"].whole();
}

void BoardHints::helpNewcomer()
{
    if (isForNewcomer())
        showPair();
}

void BoardHints::showPair()
{
    if (_board.boardUtils().isOver())
        return;
    const TileGrid::Tiles pair = _board.boardUtils().findGroup({});
    const auto isOpen = [](const ITile* tile) {
        const auto& view = static_cast<const Tile&>(*tile);
        return TutorialsModel::isLocationPermitted(view.parent()->toGlobal(view.center()));
    };
    if (TutorialsModel::isTutorialDisplayed() && !std::ranges::all_of(pair, isOpen))
        return awaitPair();
    _board.showHint(pair);
    _isPairShown = true;
}

void BoardHints::hidePair()
{
    cancelLater(&BoardHints::showPair);
    if (std::exchange(_isPairShown, false))
        _board.hideHint();
}

void BoardHints::restoreHelperHint()
{
    if (_flash.isPending())
        _flash.resume();
    else
        startFlash();
}
