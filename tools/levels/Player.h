#pragma once

#include "systems/board/BoardUtils.h"

#include <array>
#include <optional>

/// One way to play, without boosters. A player takes first what leads to a golden tile that he sees; nobody knows what
/// lies fully covered.
struct Player {
    const char* name;
    size_t notices;  // so many of the pairs that are there, before the best of them is taken; a golden one always
    bool looksAhead; // to what can be matched afterwards

    /// How many pairs he takes until the task is done; none when he gets stuck before.
    std::optional<int> play(const BoardUtils& board) const;
    /// The next pair, if there is one.
    std::optional<BoardUtils::Pair> choose(TileGrid& grid) const;

private:
    BoardUtils::Pair bestOf(const std::vector<BoardUtils::Pair>& pairs, TileGrid& grid) const;
    double worthOf(const BoardUtils::Pair& pair, TileGrid& grid) const;
};

inline constexpr std::array PLAYERS{Player{"careless", 1, false}, Player{"normal", 3, false},
                                    Player{"careful", 1000, true}};
