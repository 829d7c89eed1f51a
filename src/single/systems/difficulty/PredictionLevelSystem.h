#pragma once

#include "base/Static.h"
#include "systems/board/BoardUtils.h"

/// How hard an attempt is, and a board that was dealt for it: one that can be won, or one that leads to a dead end.
struct PredictionLevelSystem {
    enum class RigMode { UNRIGGED, RIGGED, EASY };

    /// Of the attempt in play.
    inline static Static<RigMode> rigMode{RigMode::UNRIGGED};
    static bool isEasy() { return rigMode == RigMode::EASY; }
    /// Not as it came.
    static bool isRigged() { return rigMode != RigMode::UNRIGGED; }

    /// Deals the board, and leaves its way with it. A level without the difficulty system is left to chance.
    static void startPrediction(BoardUtils& board);

private:
    static std::vector<int> getAttemptRangeByRig(std::vector<int> range);
};
