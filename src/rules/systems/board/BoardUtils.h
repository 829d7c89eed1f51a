#pragma once

#include "base/Current.h"
#include "systems/board/IAbstractBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "systems/tasks/TasksSystem.h"

#include <optional>

/// A pair that was matched, so that it can be brought back.
struct UndoStep {
    struct Was {
        TilePlace place;
        std::string symbol;
        ITile::Task task;
    };
    std::vector<Was> tiles;
    int score = 0; // that it brought
};

/// The board in play without its picture: how it is dealt, what matches on it, how far it is cleared.
class BoardUtils : public IAbstractBoard, public Current<BoardUtils> {
public:
    using Tiles = TileGrid::Tiles;
    using Pair = PredictPairSystem::Pair;

    /// The symbols are one of the level's lists. Tiles come by `grid().addTile`, and belong to whoever adds them.
    BoardUtils(const LevelVO& level, LevelVO::Symbols symbols, EventSender& dispatcher);

    const LevelVO& levelVO() const { return _level; }
    TileGrid& grid() override { return _grid; }
    const TileGrid& grid() const { return _grid; }
    TasksSystem& tasks() { return _tasks; }
    const TasksSystem& tasks() const { return _tasks; }
    /// What a hint may follow, step by step: tiles that lead to the board's end, or to a dead end. Their places are
    /// kept, for tiles leave, and others come back in their stead.
    std::vector<std::vector<TilePlace>> way;
    void setWay(const PredictPairSystem::Way& pairs);
    /// The tiles of its next step that are still there; steps that are done are forgotten.
    Tiles nextStep();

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
    /// The next board or the level's end is on its way: nothing can be done or undone any more.
    bool isOver() const { return completePercent() == 100 || _tasks.isFinishTasksDone(); }

    // Matches that can be undone, the last one last; not beyond a shuffle.

    std::vector<UndoStep> undoTiles;
    void saveUndo(const Tiles& tiles, int score);
    bool hasUndoTiles() const { return !undoTiles.empty(); }
    void clearUndo();

    // Tiles move.

    /// Lays out what lies in one pile in stacks side by side, so that something can be matched.
    void dividePile();
    /// Every tile falls until it lies on something.
    void makeDropTopTiles();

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
    /// Free tiles that match, for a hint; of another kind than this symbol and not golden, if there are such. What a
    /// single tap takes needs no advice, and comes last; one such tile may be all that can be taken.
    Tiles findGroup(const std::optional<std::string>& otherThan) const;
    /// Golden tiles take no bomb, nor does what a single tap takes.
    static bool takesBomb(const ITile& tile) { return !tile.isGolden() && !tile.goesAlone(); }
    /// Those that the player can see.
    Tiles getTilesForBomb() const;
    bool hasTileForBomb() const { return !getTilesForBomb().empty(); }
    /// All that go when a bomb hits the tile.
    Tiles getBombTiles(const ITile& tile) const { return getAllPairFor(tile, _grid.getAllTilesByArray()); }

private:
    const LevelVO _level; // its own, for the tables may be loaded anew meanwhile
    const LevelVO::Symbols _symbols;
    TileGrid _grid;
    TasksSystem _tasks;
    int _initialTiles = 0;

    void moveTiles(const Tiles& tiles, const std::vector<TilePlace>& places);
};
