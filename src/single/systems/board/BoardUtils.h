#pragma once

#include "base/Current.h"
#include "systems/board/IAbstractBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "systems/tasks/TasksSystem.h"

/// The board in play without its picture: how it is dealt, what matches on it, how far it is cleared.
class BoardUtils : public IAbstractBoard, public Current<BoardUtils> {
public:
    using Tiles = TileGrid::Tiles;
    using Pair = PredictPairSystem::Pair;

    /// The symbols are one of the level's lists. Tiles come by `grid().addTile`, and belong to whoever adds them.
    BoardUtils(const LevelVO& level, LevelVO::Symbols symbols);

    const LevelVO& levelVO() const { return _level; }
    TileGrid& grid() override { return _grid; }
    const TileGrid& grid() const { return _grid; }
    TasksSystem& tasks() { return _tasks; }
    /// What a hint may follow, step by step: tiles that lead to the board's end, or to a dead end. Their places are
    /// kept, for tiles leave, and others come back in their stead.
    std::vector<std::vector<TilePlace>> way;
    void setWay(const PredictPairSystem::Way& pairs);

    // The deal.

    /// Gives symbols and the marks of the task to tiles that have none.
    void fillBoard();
    void predictTilesAgain() override;
    /// Tiles of the task change places among themselves.
    void reshuffleTiles() override;
    void restoreTasks() override { _tasks.restoreTasks(false); }
    /// The board is as the player gets it.
    void initComplete();

    // How far it is cleared.

    int removedTiles = 0; // matched or taken by a tap; an undo gives them back
    int tilesLeft() const { return _initialTiles - removedTiles; }
    int completePercent() const { return _initialTiles == 0 ? 0 : 100 * removedTiles / _initialTiles; }

    // What can be done on it.

    /// Kinds of tiles that a search may leave out: `GOLD | TIME`.
    enum Without { NOTHING = 0, GOLD = 1, GEMS = 2, TIME = 4, HELPERS = 8 };

    Tiles getAvailableTiles(int without = NOTHING) const;
    Tiles getSelectableTilesFor(Tiles tiles) const;
    Tiles getTilesBySpecialType(std::string_view type) const;
    Tiles getAllVisibleTilesByArray() const;
    /// Beside the tile, with nothing on them.
    Tiles getLeftRightTopTiles(const ITile& tile) const;
    /// Only one layer is left, and every tile of it is free.
    bool areAllTilesAvailable() const;

    /// Two tiles can be matched, or one taken by a tap.
    bool hasNextMatch() const;
    std::vector<Pair> getSelectablePairs() const { return getAllPairsBy(_grid.getSelectableTiles()); }
    /// Tiles in pairs, the last ones first; each is in one pair at most. A helper is in none.
    static std::vector<Pair> getAllPairsBy(Tiles tiles, int without = NOTHING);
    /// Tiles that all match each other, two or more in a group.
    static std::vector<Tiles> getAllMatchedFor(Tiles tiles, int without = NOTHING);
    /// All that match the tile, itself included.
    static Tiles getAllPairFor(const ITile& tile, Tiles tiles, int without = NOTHING);
    /// All that go when a bomb hits the tile.
    Tiles getBombTiles(const ITile& tile) const { return getAllPairFor(tile, _grid.getAllTilesByArray()); }

private:
    const LevelVO _level; // its own, for the tables may be loaded anew meanwhile
    const LevelVO::Symbols _symbols;
    TileGrid _grid;
    TasksSystem _tasks{_level, _grid};
    int _initialTiles = 0;

    void moveTiles(const Tiles& tiles, const std::vector<TilePlace>& places);
};
