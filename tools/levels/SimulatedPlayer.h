#pragma once

#include "systems/board/BoardUtils.h"

#include <array>
#include <optional>

/// A strategy for playing a level without boosters. All players first take tiles that lie on or beside a visible golden
/// tile. Tiles that are fully covered are unknown to them.
struct SimulatedPlayer {
    const char* name;
    // number of pairs that the player finds before choosing the best of them; a golden pair is always found
    size_t maxNoticedPairs;
    bool looksAhead; // considers which pairs will be free after this one

    /// Returns how many pairs were taken until the task was done, or none if no pair was left before.
    std::optional<int> play(const BoardUtils& board) const;
    /// Returns the next pair, or none if no tiles match.
    std::optional<BoardUtils::Pair> findNextPair(TileGrid& grid) const;

private:
    BoardUtils::Pair chooseBestPair(const std::vector<BoardUtils::Pair>& pairs, TileGrid& grid) const;
    double ratePair(const BoardUtils::Pair& pair, TileGrid& grid) const;
};

inline constexpr std::array SIMULATED_PLAYERS{
    SimulatedPlayer{"careless", 1, false}, SimulatedPlayer{"normal", 3, false}, SimulatedPlayer{"careful", 1000, true}};
