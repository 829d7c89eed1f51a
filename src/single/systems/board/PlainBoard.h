#pragma once

#include "model/vos/LevelVO.h"
#include "systems/board/IAbstractBoard.h"

#include <memory>

/// A level's board without a picture, for programs that play levels.
class PlainBoard : public IAbstractBoard {
public:
    /// Deals it by one of the level's lists of symbols. Two tiles may be golden.
    PlainBoard(const LevelVO& level, LevelVO::Symbols symbols, std::vector<TilePlace> golden = {});

    TileGrid& grid() override { return _grid; }
    void reshuffleTiles() override;
    void predictTilesAgain() override;
    void restoreTasks() override {} // golden tiles keep their mark wherever they go

private:
    const LevelVO& _level;
    const LevelVO::Symbols _symbols;
    const std::vector<TilePlace> _golden;
    std::vector<std::unique_ptr<ITile>> _tiles;
    TileGrid _grid;
};
