#include "view/game/systems/MagnifyingGlass.h"

#include "events/BoardEvent.h"
#include "managers/SoundsManager.h"
#include "view/game/Board.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>

MagnifyingGlass::MagnifyingGlass(Board& board) : _board(board)
{
    listen(board.dispatcher(), GameEvent::MAKE_PAIR, &MagnifyingGlass::onMakePair);
    listen(board.dispatcher(), BoardEvent::BOARD_STABLE, &MagnifyingGlass::onBoardStable);
}

void MagnifyingGlass::use(int steps)
{
    _steps += steps;
    _symbol.reset();
    showGroup();
    tellUsing();
}

/// A match counts as one step, and so does a highlighted bomb. Other tiles that are removed by a single tap do not
/// count.
void MagnifyingGlass::onMakePair(const GameEvent::Pair& event)
{
    if (_steps == 0)
        return;
    const bool isCounted = event.tiles.size() > 1 || static_cast<Tile*>(event.tiles.front())->isBombHelperHinted();
    _steps = _board.boardUtils().isOver() ? 0 : _steps - isCounted;
    if (_steps == 0) {
        _board.hideHint();
        tellUsing();
    } else if (isCounted) {
        SoundsManager::current().playSound("useGlassHelper");
        showGroup();
    }
}

/// A shuffle or an undo may have moved or covered the highlighted tiles.
void MagnifyingGlass::onBoardStable()
{
    if (_steps > 0 && !_board.helpers().helperInProgress() && !canTakeWhatShows())
        showGroup();
}

bool MagnifyingGlass::canTakeWhatShows() const
{
    std::vector<const Tile*> shown;
    for (const Ref<Tile>& tile : _board.allTiles())
        if (tile->isHinted())
            shown.push_back(tile.get());
    return shown.size() >= 2 && std::ranges::all_of(shown, [&shown](const Tile* tile) {
               return tile->selectable() && tile->matches(*shown.front());
           });
}

void MagnifyingGlass::showGroup()
{
    const TileGrid::Tiles group = _board.boardUtils().findGroup(_symbol);
    _board.showHint(group);
    if (!group.empty())
        _symbol = group.front()->symbol();
}

void MagnifyingGlass::tellUsing()
{
    _board.helpers().tellUsing(NAME, _steps > 0);
}
