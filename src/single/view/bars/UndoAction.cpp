/*
 * Mirrors the newest entry of the board's undo list. An update compares the number of undoable
 * matches with the number last shown, and only a change fades out the old tiles and builds new
 * ones.
 */
#include "view/bars/UndoAction.h"

#include "systems/board/BoardConfig.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

UndoAction::UndoAction(std::string layoutRoot) : _layoutKeyPrefix(std::move(layoutRoot))
{
    setTouchable(false);
}

Rect UndoAction::tileBounds(size_t tile) const
{
    return matrixTo(nullptr).boundsOf(
        LayoutManager::askRectangle(_layoutKeyPrefix + "undoTile" + std::to_string(tile + 1)));
}

void UndoAction::update(bool isUnlocked)
{
    const size_t steps = isUnlocked && BoardUtils::exists() ? BoardUtils::current().undoTiles.size() : 0;
    if (steps == _undoableMatches)
        return;
    // Each slot is emptied before its tile fades, so a new tile can take the slot while the old
    // one is still visible.
    for (Ref<TileView>& tile : _tiles)
        if (tile)
            DisplayUtil::fade(*std::exchange(tile, nullptr), steps > 0 ? 0.4 : 0.1);
    // New tiles start 0.1 seconds later if they replace others.
    if (steps > 0)
        showUndoableTiles(BoardUtils::current().undoTiles.back(), _undoableMatches == 0 ? 0 : 0.1);
    _undoableMatches = steps;
}

void UndoAction::showUndoableTiles(const UndoStep& step, double delay)
{
    for (size_t i = 0; i < _tiles.size() && i < step.tiles.size(); ++i) {
        const UndoStep::TileState& was = step.tiles[i];
        const std::string name = "undoTile" + std::to_string(i + 1);
        const Rect place = LayoutManager::askRectangle(_layoutKeyPrefix + name);
        _tiles[i] = addChild(make<TileView>());
        _tiles[i]->name = name;
        // A helper tile is shown without a symbol.
        _tiles[i]->show({.symbol = was.symbol == ITile::HELPER_SYMBOL ? "" : was.symbol, .task = was.task});
        _tiles[i]->setPosition(place.x, place.y);
        _tiles[i]->setScale(place.width / BoardConfig::TILE_WIDTH);
        tweenFrom(*_tiles[i], 0.3, {.alpha = 0}).after(delay);
    }
}
