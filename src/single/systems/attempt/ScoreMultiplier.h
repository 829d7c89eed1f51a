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
    double _level = 0;                 // seconds
    double _rise = 0;                  // that matches still fill in
};
