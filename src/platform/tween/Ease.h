#pragma once

/// An easing curve: "In" starts slowly, "Out" ends slowly, "InOut" does both.
struct Ease {
    double (*curve)(double progress, double overshoot);
    double overshoot = 0; // how far `backIn` and `backOut` go beyond the end

    double operator()(double progress) const { return curve(progress, overshoot); }
    /// `Ease::backOut.withOvershoot(3)` goes farther beyond the end than `Ease::backOut`.
    constexpr Ease withOvershoot(double farther) const { return {curve, farther}; }

    static const Ease linear;
    static const Ease quadIn, quadOut, quadInOut;
    static const Ease cubicIn, cubicOut, cubicInOut;
    static const Ease circIn, circOut, circInOut;
    static const Ease backIn, backOut;
    static const Ease bounceOut, bounceInOut;
};
