#pragma once

#include "model/vos/MultiplierVO.h"

#include <optional>

/// The unseen meter behind the score's multiplier: each match fills it a little, time empties it. The part in which it
/// stands gives the multiplier.
class ScoreMultiplier {
public:
    ScoreMultiplier();

    void addMatch();
    void pass(double seconds);
    int value() const { return _part ? _part->multiplier : 1; }

private:
    std::optional<MultiplierVO> _part; // none when there are no parts
    double _level = 0;
    double _goal = 0;    // to which it rises or falls; a rise may lead through several parts
    double _seconds = 0; // until it is there, or at the end of its part
};
