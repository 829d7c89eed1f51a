#pragma once

/// A part of the multiplier's meter. The player fills it by matching quickly, and it runs empty by itself.
struct MultiplierVO {
    int multiplier = 1;
    double duration = 0;     // seconds
    double timePerMatch = 0; // seconds that a match fills in
    double rangeFrom = 0;
    double rangeTo = 0;

    bool isThisIt(double time) const { return rangeFrom <= time && time < rangeTo; }
};
