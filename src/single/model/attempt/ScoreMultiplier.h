#pragma once

#include "records/MultiplierVO.h"

#include <optional>

/// The invisible meter for the score's multiplier. Each match raises it a little, and it falls with time. The
/// multiplier depends on the range in which the meter is.
class ScoreMultiplier {
public:
    ScoreMultiplier();

    void addMatch();
    void advance(double seconds);
    int value() const { return _multiplierRange ? _multiplierRange->multiplier : 1; }

private:
    std::optional<MultiplierVO> _multiplierRange; // the current range; none if the game data has no ranges
    double _meter = 0;
    double _meterTarget = 0;     // the level to which the meter moves, possibly through several ranges
    double _secondsToTarget = 0; // until the meter is at `_meterTarget` or at the end of its range
};
