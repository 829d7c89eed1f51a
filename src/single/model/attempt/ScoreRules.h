#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "records/MultiplierVO.h"

#include <vector>

/// Calculates the points for a match. They depend on how quickly the player makes matches, and on how often the level
/// was won before.
class ScoreRules {
public:
    static void readTuning(const Value& data);

    /// The points for a pair, or for each tile that is left over after a victory, without the multiplier.
    static int points(int levelWins);
    /// Returns the factor for the score. `wanted` is the multiplier of the meter in `ScoreMultiplier`; the game data
    /// can assign another factor to it.
    static int multiplier(int wanted);
    /// The range that contains the meter's value `time`, or else the last range; nullptr if there are no ranges.
    static const MultiplierVO* getMultiplier(double time);

private:
    inline static Static<Value> SCORING; // the points of a pair, and the multipliers
    // Factors for the points in a level that was won before. From `SCORE_MULTIPLIER_WINS[i]` victories on, factor i
    // counts.
    inline static Static<std::vector<int>> SCORE_MULTIPLIER_WINS;
    inline static Static<std::vector<double>> SCORE_MULTIPLIERS;
    inline static Static<std::vector<MultiplierVO>> _multipliers;

    static double replayScoreFactor(int levelWins);
    static std::vector<MultiplierVO> loadMultipliers(const Value& rows);
};
