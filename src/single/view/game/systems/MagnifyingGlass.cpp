#include "view/game/systems/MagnifyingGlass.h"

#include "events/HelperEvent.h"
#include "managers/SoundsManager.h"
#include "view/game/Board.h"

MagnifyingGlass::MagnifyingGlass(Board& board) : _board(board)
{
    listen(board.dispatcher(), GameEvent::MAKE_PAIR, &MagnifyingGlass::onMakePair);
}

void MagnifyingGlass::start(int steps)
{
    _steps = steps;
    _isKept = false;
    _symbol.reset();
    showGroup();
    if (_isActive)
        tellUsing();
}

void MagnifyingGlass::stop(bool isKept)
{
    if (!_isActive)
        return;
    _isActive = false;
    _isKept = isKept;
    _board.hideHint();
    tellUsing();
}

void MagnifyingGlass::resume()
{
    if (_isKept)
        start(_steps);
}

void MagnifyingGlass::showGroup()
{
    const TileGrid::Tiles group = _board.boardUtils().findGroup(_symbol);
    _board.showHint(group);
    _isActive = !group.empty();
    if (_isActive)
        _symbol = group.front()->symbol();
}

/// A pair counts, and so does a bomb that was shown; what else goes by a single tap does not.
void MagnifyingGlass::onMakePair(const GameEvent::Pair& event)
{
    if (!_isActive || (event.tiles.size() < 2 && !static_cast<Tile*>(event.tiles.front())->isBombHelperHinted()))
        return;
    if (--_steps <= 0)
        return stop();
    SoundsManager::current().playSound("useGlassHelper");
    showGroup();
    if (!_isActive)
        tellUsing();
}

void MagnifyingGlass::tellUsing() const
{
    _board.dispatcher().send(HelperEvent::HELPER_IS_USING, {.helper = NAME, .isUsing = _isActive});
}
