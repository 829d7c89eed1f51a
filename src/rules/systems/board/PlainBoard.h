#pragma once

#include "systems/board/BoardUtils.h"

/// A board without views, for programs that simulate levels. Nothing listens to its events.
class PlainBoard final : EventSender, public BoardUtils {
public:
    /// Deals the board. `symbols` is one of the level's lists; `task` is a type of `TaskVO`, or "" for none.
    PlainBoard(const LevelVO& level, LevelVO::Symbols symbols, const std::string& task = "");

    /// Removes the pairs in order. Returns false, and stops, if the rules forbid one of the matches.
    bool removePairs(const PredictPairSystem::MatchSequence& pairs);

private:
    std::vector<std::unique_ptr<ITile>> _tiles;
};
