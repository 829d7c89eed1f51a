#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "systems/board/IAbstractBoard.h"

/// Simulates a game on a board before the player gets it, and swaps tiles until the board can be won, or until it ends
/// with a wanted number of tiles that don't match.
///
/// Only tiles that the simulation has not removed yet swap positions, two at a time. So the same cells stay occupied at
/// each step, and the found order of matches is also possible on the player's board.
class PredictPairSystem {
public:
    inline static Static<int> MAX_RESHUFFLE_ATTEMPTS{2}; // swaps in a row that may fail to free a pair
    /// How often a simulation may return to the last state in which a pair was free.
    inline static Static<int> MAX_RESTORE_ATTEMPTS{6};
    /// How many games are simulated at most to find one that gets stuck with the wanted number of tiles left.
    inline static Static<int> MAX_MAKE_LOSE_ATTEMPTS{6};

    /// Reads the three limits from the game data's `CONFIG`. A missing limit becomes 0.
    static void initData(const Value& config);

    /// About one deal in seven can't be won, mostly because the last two tiles lie on top of each other. Then the board
    /// is dealt again, up to this often.
    static constexpr int MAX_DEALS_UNTIL_WINNABLE = 50;

    using Pair = std::array<ITile*, 2>; // the second is null for a tile that is removed by a single tap
    using MatchSequence = std::vector<Pair>;

    struct Prediction {
        MatchSequence way;
        bool isSuccess = false; // the board was emptied, its task done, or the wanted dead end found
        int closeAttempt = 0;   // a new deal may get stuck with at most this many tiles left
        std::string traceInfo;  // for developers: the simulation's counters and the golden tiles that it moved
    };

    /// If `range` has two numbers, [min, max], looks for a dead end that leaves a number of tiles in this range,
    /// otherwise for a way to win.
    static Prediction predictTiles(IAbstractBoard& board, const std::vector<int>& range);
    /// Like `predictTiles`, but for a shuffle, which keeps the symbols and moves the tiles.
    static Prediction reshuffleTiles(IAbstractBoard& board, const std::vector<int>& range);

    static void rateFreeTiles(const TileGrid& grid, const std::string& symbol);
    /// The free tiles with this symbol, with updated `usefulValue`, the most useful ones first: tiles that count for a
    /// task, then those whose removal frees many neighbours.
    static TileGrid::Tiles getBestMatchesFor(const TileGrid& grid, const std::string& symbol);
};
