#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "systems/board/IAbstractBoard.h"

/// Plays a board ahead of the player, and moves tiles until it can be won, or until it leads to a dead end that leaves
/// a wanted number of tiles.
///
/// Only tiles that are still there change places, two at a time. So at each step of the way the same cells are
/// occupied as in the simulation, and the way can be gone on the board that the player gets.
class PredictPairSystem {
public:
    inline static Static<int> MAX_RESHUFFLE_ATTEMPTS{2}; // to free a pair when there is none
    inline static Static<int> MAX_RESTORE_ATTEMPTS{6};   // to go back a little
    inline static Static<int> MAX_MAKE_LOSE_ATTEMPTS{6}; // to find a dead end of the wanted size

    /// Takes them over from the game's `CONFIG`; what that lacks is 0.
    static void initData(const Value& config);

    /// About every seventh deal can't be won, mostly because the last two tiles lie on each other. Then tiles are laid
    /// anew.
    static constexpr int MAX_WIN_ATTEMPTS = 50;

    using Pair = std::array<ITile*, 2>; // the second is none where a tile goes alone
    using Way = std::vector<Pair>;

    struct Prediction {
        Way way;
        bool isSuccess = false; // the board was emptied, its task done, or the wanted dead end found
        int closeAttempt = 0;   // the most tiles that may be left at the dead end of a fresh deal
        int deals = 1;          // so often the tiles were laid
    };

    /// A range of two numbers asks for a dead end with so many tiles left, any other for a way to win.
    static Prediction predictTiles(IAbstractBoard& board, const std::vector<int>& range);
    /// The same after a shuffle.
    static Prediction reshuffleTiles(IAbstractBoard& board, const std::vector<int>& range);

    /// The free tiles with the symbol, the one first whose removal helps most.
    static TileGrid::Tiles getBestMatchesFor(const TileGrid& grid, const std::string& symbol);
};
