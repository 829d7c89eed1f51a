/*
 * Keeps a budget of matches to highlight and spends it as the player removes tiles. Adding to it
 * highlights a group at once, a counted match highlights the next one, and a resting board is
 * checked for highlighted tiles that no longer fit. When the budget reaches zero, the highlight
 * goes and the booster is reported as out of use.
 */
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

void MagnifyingGlass::addMatchesToShow(int steps)
{
    _matchesLeftToShow += steps;
    // Lets the search start without a preferred symbol.
    _symbol.reset();
    showMatchingTiles();
    updateInUseState();
}

/// A match counts as one step, and so does a highlighted bomb. Other tiles that are removed by a single tap do not
/// count.
void MagnifyingGlass::onMakePair(const GameEvent::Pair& event)
{
    if (_matchesLeftToShow == 0)
        return;
    const bool isCounted = event.tiles.size() > 1 || static_cast<Tile*>(event.tiles.front())->isBombHelperHinted();
    // The bool is subtracted as 1 or 0: with 2 left, a pair leaves 1, and a single tile without a
    // highlighted bomb leaves 2. A finished board drops the rest.
    _matchesLeftToShow = _board.boardUtils().isFinished() ? 0 : _matchesLeftToShow - isCounted;
    if (_matchesLeftToShow == 0) {
        _board.hideHint();
        updateInUseState();
    } else if (isCounted) {
        SoundsManager::current().playSound("useGlassHelper");
        showMatchingTiles();
    }
}

/// A shuffle or an undo may have moved or covered the highlighted tiles.
void MagnifyingGlass::onBoardStable()
{
    if (_matchesLeftToShow > 0 && !_board.helpers().helperInProgress() && !areHintedTilesFree())
        showMatchingTiles();
}

bool MagnifyingGlass::areHintedTilesFree() const
{
    std::vector<const Tile*> shown;
    for (const Ref<Tile>& tile : _board.allTiles())
        if (tile->isHinted())
            shown.push_back(tile.get());
    // `all_of` is true for an empty list, so the size check is what makes a missing highlight
    // count as not free.
    return shown.size() >= 2 && std::ranges::all_of(shown, [&shown](const Tile* tile) {
               return tile->selectable() && tile->matches(*shown.front());
           });
}

void MagnifyingGlass::showMatchingTiles()
{
    const TileGrid::Tiles group = _board.boardUtils().findHintTiles(_symbol);
    _board.showHint(group);
    if (!group.empty())
        _symbol = group.front()->symbol();
}

void MagnifyingGlass::updateInUseState()
{
    _board.helpers().setHelperInUse(NAME, _matchesLeftToShow > 0);
}
