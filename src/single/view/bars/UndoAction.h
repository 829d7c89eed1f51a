#pragma once

#include "systems/board/BoardUtils.h"
#include "view/game/elements/TileView.h"

#include <array>

/// The two tiles that the undo button would bring back, shown beside it. Their bounds are the entries "undoTile1" and
/// "undoTile2" in the layout of the booster bar.
class UndoAction : public Container {
public:
    static constexpr int TILES_NO = 2;

    /// `layoutRoot` is the first part of the booster bar's layout keys.
    explicit UndoAction(std::string layoutRoot);

    void update(bool isUnlocked);
    /// The bounds of a tile in stage coordinates.
    Rect tileBounds(size_t tile) const;

private:
    const std::string _layoutKeyPrefix;
    std::array<Ref<TileView>, TILES_NO> _tiles;
    size_t _undoableMatches = 0; // how many matches could be undone when the tiles were shown

    void showUndoableTiles(const UndoStep& step, double delay);
};
