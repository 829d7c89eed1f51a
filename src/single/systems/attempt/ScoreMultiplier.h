#pragma once

#include "model/vos/MultiplierVO.h"

#include <optional>

/// The invisible meter for the score's multiplier. Each match raises it a little, and it falls with time. The
/// multiplier depends on the range in which the meter is.
class ScoreMultiplier {
public:
    ScoreMultiplier();

    void addMatch();
    void pass(double seconds);
    int value() const { return _part ? _part->multiplier : 1; }

private:
    std::optional<MultiplierVO> _part; // the current range; none if the game data has no ranges
    double _level = 0;
    double _goal = 0;    // the level to which the meter moves, possibly through several ranges
    double _seconds = 0; // until the meter is there or reaches the end of its range
};
