#pragma once

#include "systems/tasks/TaskControl.h"

/// The task to find the golden pair: two tiles without a symbol, usually hidden below other tiles.
class CollectGoldTask : public TaskControl {
public:
    using TaskControl::TaskControl;

    void finishInit() override;
    bool countsTile(const ITile& tile) const override { return tile.isGolden(); }

private:
    TileGrid::Tiles getPresetGoldenPair() const;
    TileGrid::Tiles getRandomTiles() const;
    TileGrid::Tiles getFixedSymbolPair() const;
    TileGrid::Tiles getPossibleGoldenTiles() const;
    bool isUnder(const ITile& tile, ITile& other) const;
};
