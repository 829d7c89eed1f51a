/*
 * Provides easing curves that turn progress from 0 to 1 into the covered share of the way. Apart
 * from `bounce`, which is already an "out" curve, the basic functions are "in" curves; `reversed`
 * and `inOut` derive the others at compile time, so each remains a plain function pointer.
 */
#include "tween/Ease.h"

#include <algorithm>
#include <cmath>

namespace {

using Curve = double (*)(double progress, double overshoot);

double linear(double t, double)
{
    return t;
}
double quad(double t, double)
{
    return t * t;
}
double cubic(double t, double)
{
    return t * t * t;
}
double circ(double t, double)
{
    // Rounding may push t slightly above 1, and the root of a negative number would be NaN.
    return 1 - std::sqrt(std::max(0.0, 1 - t * t));
}
double back(double t, double overshoot)
{
    // Negative while t is below overshoot / (overshoot + 1), about 0.63 for the default, which is
    // the swing backwards.
    return t * t * ((overshoot + 1) * t - overshoot);
}

/// Bounces three times, lower each time, like a ball that falls.
double bounce(double t, double)
{
    constexpr double STEEPNESS = 7.5625, BEAT = 2.75;
    if (t < 1 / BEAT)
        return STEEPNESS * t * t;
    if (t < 2 / BEAT)
        return STEEPNESS * (t - 1.5 / BEAT) * (t - 1.5 / BEAT) + 0.75;
    if (t < 2.5 / BEAT)
        return STEEPNESS * (t - 2.25 / BEAT) * (t - 2.25 / BEAT) + 0.9375;
    return STEEPNESS * (t - 2.625 / BEAT) * (t - 2.625 / BEAT) + 0.984375;
}

template <Curve IN>
double reversed(double t, double overshoot)
{
    // For `quad` at 0.25 this gives 1 - 0.75 * 0.75 = 0.4375.
    return 1 - IN(1 - t, overshoot);
}

template <Curve IN>
double inOut(double t, double overshoot)
{
    // Both halves meet at 0.5, because `IN` returns 1 for 1.
    return t < 0.5 ? IN(2 * t, overshoot) / 2 : 1 - IN(2 - 2 * t, overshoot) / 2;
}

constexpr double BACK_OVERSHOOT = 1.70158; // overshoots by a tenth of the distance

} // namespace

constinit const Ease Ease::linear{::linear};
constinit const Ease Ease::quadIn{quad};
constinit const Ease Ease::quadOut{reversed<quad>};
constinit const Ease Ease::quadInOut{inOut<quad>};
constinit const Ease Ease::cubicIn{cubic};
constinit const Ease Ease::cubicOut{reversed<cubic>};
constinit const Ease Ease::cubicInOut{inOut<cubic>};
constinit const Ease Ease::circIn{circ};
constinit const Ease Ease::circOut{reversed<circ>};
constinit const Ease Ease::circInOut{inOut<circ>};
constinit const Ease Ease::backIn{back, BACK_OVERSHOOT};
constinit const Ease Ease::backOut{reversed<back>, BACK_OVERSHOOT};
constinit const Ease Ease::bounceOut{bounce};
// `inOut` expects an "in" curve, so `bounce` is reversed first.
constinit const Ease Ease::bounceInOut{inOut<reversed<bounce>>};
