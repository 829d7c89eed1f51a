#pragma once

#include "systems/board/BoardUtils.h"

/// A level's board for programs that play levels: it has tiles, but no picture, and nobody listens to it.
class PlainBoard final : EventSender, public BoardUtils {
public:
    /// Dealt at once, by one of the level's lists of symbols and for one of its tasks.
    PlainBoard(const LevelVO& level, LevelVO::Symbols symbols, const std::string& task = "");

    /// Takes the tiles of a way off, step by step, as a player would. False when the rules forbid a step.
    bool takePairs(const PredictPairSystem::Way& pairs);

private:
    std::vector<std::unique_ptr<ITile>> _tiles;
};
