#pragma once

#include "base/Static.h"
#include "codec/Value.h"
#include "model/vos/MultiplierVO.h"

#include <vector>

/// What a match is worth. Quick players get more for it, and so do those who have won the level before.
class ScoreRules {
public:
    static void readTuning(const Value& data);

    /// Of a pair, and of each tile that is left over after a victory, before the multiplier.
    static int points(int levelWins);
    /// The one that counts when the meter asks for this one.
    static int multiplier(int wanted);
    /// Where the meter stands. Beyond its end that is the last part; none when there are no parts.
    static const MultiplierVO* getMultiplier(double time);

private:
    inline static Static<Value> SCORING; // the points of a pair, and the multipliers
    inline static Static<std::vector<int>> SCORE_MULTIPLIER_WINS;
    inline static Static<std::vector<double>> SCORE_MULTIPLIERS; // from so many wins on
    inline static Static<std::vector<MultiplierVO>> _multipliers;

    static double factor(int levelWins);
    static std::vector<MultiplierVO> loadMultipliers(const Value& rows);
};
