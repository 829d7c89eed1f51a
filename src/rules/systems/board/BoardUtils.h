#pragma once

#include "base/Current.h"
#include "systems/board/IAbstractBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "systems/tasks/TasksSystem.h"

#include <optional>

/// A match as the undo booster restores it.
struct UndoStep {
    struct TileState { // a tile before the match
        TilePlace place;
        std::string symbol;
        ITile::Task task;
    };
    std::vector<TileState> tiles;
    int score = 0; // the points of the match
};

/// The rules of a board in play: deals its symbols, finds matches and counts what is cleared. Knows nothing of how the
/// board is shown.
class BoardUtils : public IAbstractBoard, public Current<BoardUtils> {
public:
    using Tiles = TileGrid::Tiles;
    using Pair = PredictPairSystem::Pair;

    /// `symbols` is one of the level's lists, such as `tilesDuplicate`. The caller adds the tiles with `grid().addTile`
    /// and owns them.
    BoardUtils(const LevelVO& level, LevelVO::Symbols symbols, EventSender& dispatcher);

    const LevelVO& levelVO() const { return _level; }
    TileGrid& grid() override { return _grid; }
    const TileGrid& grid() const { return _grid; }
    TasksSystem& tasks() { return _tasks; }
    const TasksSystem& tasks() const { return _tasks; }
    /// The matches that the simulation of the deal found, in order; hints follow them. Positions are stored instead of
    /// tiles, because an undo replaces removed tiles by new ones.
    std::vector<std::vector<TilePlace>> way;
    void setWinningMoves(const PredictPairSystem::MatchSequence& pairs);
    /// The tiles of the next match in `way` that are still on the board. Removes finished matches from `way`.
    Tiles findNextWinningMatch();

    /// Gives a symbol to each tile that has none, and marks the tiles of the tasks.
    void fillBoard();
    void predictTilesAgain() override;
    /// Moves all tiles. Golden tiles and tiles with gems only swap positions with each other.
    void reshuffleTiles() override;
    void restoreTasks() override { _tasks.restoreTasks(false); }
    /// Called once the deal has ended, before the player sees the board: counts the tiles, and turns some of them into
    /// boosters.
    void initComplete();

    int removedTiles = 0; // an undo subtracts its tiles
    int tilesLeft() const { return _initialTileCount - removedTiles; }
    int completePercent() const { return _initialTileCount == 0 ? 0 : 100 * removedTiles / _initialTileCount; }
    /// The board is cleared or its tasks are done, so the player can't match or undo any more.
    bool isFinished() const { return completePercent() == 100 || _tasks.isFinishTasksDone(); }

    std::vector<UndoStep> undoTiles; // the latest match last; cleared by a shuffle
    void saveUndo(const Tiles& tiles, int score);
    bool hasUndoTiles() const { return !undoTiles.empty(); }
    void clearUndo();

    /// Moves all tiles into two or more stacks side by side. Needed when they lie in a single pile, of which only the
    /// top tile is free.
    void dividePileIntoStacks();
    /// Moves every tile down until it lies on another tile or on the ground.
    void makeDropTopTiles();

    /// Kinds of tiles that a search ignores, such as `GOLD | TIME`.
    enum IgnoredTiles { NOTHING = 0, GOLD = 1, GEMS = 2, TIME = 4, HELPERS = 8 };

    Tiles getAvailableTiles(int without = NOTHING) const;
    Tiles getSelectableTilesFor(Tiles tiles) const;
    /// The free tiles of a group of symbols, such as `TileSymbols::TYPE_SEASONS`.
    Tiles getTilesBySpecialType(std::string_view type) const;
    Tiles getAllVisibleTilesByArray() const;
    /// The neighbours to the left and right that have no tile on top of them.
    Tiles getLeftRightTopTiles(const ITile& tile) const;
    /// All tiles lie in one layer and are free.
    bool areAllTilesAvailable() const;

    /// The player can match two tiles, or remove one by a single tap.
    bool hasNextMatch() const;
    std::vector<Pair> getSelectablePairs() const { return getAllPairsBy(_grid.getSelectableTiles()); }
    /// Splits the tiles into matching pairs, beginning at the end of the list. Boosters among the tiles are ignored.
    static std::vector<Pair> getAllPairsBy(Tiles tiles, int without = NOTHING);
    /// Splits the tiles into groups of two or more that match each other.
    static std::vector<Tiles> getAllMatchedFor(Tiles tiles, int without = NOTHING);
    /// All tiles that match `tile`, including `tile` itself.
    static Tiles getAllPairFor(const ITile& tile, Tiles tiles, int without = NOTHING);
    /// Finds free tiles that match, for a hint. Prefers tiles that are not golden and do not match `otherThan`, the
    /// symbol of the last hint. Returns a tile that is removed by a single tap only if nothing else can be matched.
    Tiles findHintTiles(const std::optional<std::string>& otherThan) const;
    static bool canBombRemove(const ITile& tile) { return !tile.isGolden() && !tile.isSingleTapTile(); }
    /// The visible tiles that a bomb can remove.
    Tiles getTilesRemovableByBomb() const;
    bool hasTileRemovableByBomb() const { return !getTilesRemovableByBomb().empty(); }
    /// A bomb removes all tiles that match `tile`, also covered ones.
    Tiles getBombTiles(const ITile& tile) const { return getAllPairFor(tile, _grid.getAllTilesByArray()); }

private:
    const LevelVO _level; // a copy, because `LevelsModel` may reload its tables while the level is played
    const LevelVO::Symbols _symbols;
    TileGrid _grid;
    TasksSystem _tasks;
    int _initialTileCount = 0;

    void moveTiles(const Tiles& tiles, const std::vector<TilePlace>& places);
};
