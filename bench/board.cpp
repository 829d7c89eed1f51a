// Measures the rules' work after a tap: a tile is removed from a board of 152, and its neighbours are checked again.
#include "Bench.h"
#include "BigLevel.h"
#include "systems/board/PlainBoard.h"
#include "time/Random.h"

int main()
{
    Random random(1);
    const LevelVO level = bigLevel();
    PlainBoard board(level, level.tilesDuplicate);
    const auto playBoard = [&board] {
        TileGrid grid = board.grid();
        for (ITile* tile : board.grid().getAllTilesByArray()) {
            const auto around = grid.getAllSurroundTiles(*tile);
            grid.removeTile(*tile);
            for (const ITile* neighbour : around) {
                tile->usefulValue += grid.isSelectableTile(*neighbour);
                tile->usefulValue += grid.isFullCovered(*neighbour);
            }
        }
    };
    return Bench::countInstructions({"board", "instructions a removal", 5000}, level.totalTiles(), playBoard);
}
