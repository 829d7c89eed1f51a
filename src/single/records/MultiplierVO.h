#pragma once

/// A range of the meter in `ScoreMultiplier`. Scores are multiplied by `multiplier` while the meter is in this range.
struct MultiplierVO {
    int multiplier = 1;
    double duration = 0;     // length of the range; the meter counts in seconds
    double timePerMatch = 0; // seconds that a match adds to the meter
    double rangeFrom = 0;
    double rangeTo = 0;

    bool isThisIt(double time) const { return rangeFrom <= time && time < rangeTo; }
};
