#pragma once

#include "systems/board/BoardUtils.h"
#include "view/game/elements/TileView.h"

#include <array>

/// Shows beside the undo button the two tiles that it would bring back. Their places are named "undoTile1" and
/// "undoTile2" in the booster bar's layout, in the bar's space.
class UndoAction : public Container {
public:
    static constexpr int TILES_NO = 2;

    /// The bar's layout entries begin with this root.
    explicit UndoAction(std::string layoutRoot);

    void update(bool isUnlocked);
    /// Where a tile is shown, on the stage.
    Rect placeOf(size_t tile) const;

private:
    const std::string _layoutRoot;
    std::array<Ref<TileView>, TILES_NO> _tiles;
    size_t _shownSteps = 0; // that could be undone when this one was drawn

    void show(const UndoStep& step, double delay);
};
