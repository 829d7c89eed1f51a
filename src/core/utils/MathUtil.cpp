/*
 * Implements rounding, angles, random values and hexadecimal text. Angles pass through radians for
 * the trigonometric functions and are converted only at the edges.
 */
#include "utils/MathUtil.h"

#include "time/Random.h"
#include "utils/Rndm.h"

#include <numeric>

double MathUtil::roundNumber(double value, int decimals, Rounding rounding)
{
    const double factor = std::pow(10, decimals), scaled = value * factor;
    // With two decimals, 3.14159 becomes 314.159, then 314, then 3.14. `round` is the member
    // function here, so halves go upwards even for negative numbers.
    const double whole = rounding == Rounding::FLOOR  ? std::floor(scaled)
                         : rounding == Rounding::CEIL ? std::ceil(scaled)
                                                      : round(scaled);
    return whole / factor;
}

double MathUtil::sum(std::span<const double> numbers)
{
    // The start value must be 0.0: with 0 the sum would be an `int` and lose the fractions.
    return std::accumulate(numbers.begin(), numbers.end(), 0.0);
}

double MathUtil::normalizeAngle(double angle, double circle)
{
    // `fmod` keeps the sign of the angle, so both directions need a correction: of 360 degrees,
    // 270 becomes -90 and -270 becomes 90.
    const double rest = std::fmod(angle, circle);
    return rest > circle / 2 ? rest - circle : rest < -circle / 2 ? rest + circle : rest;
}

MathUtil::Polar MathUtil::toPolar(Point point, bool angleInRadians)
{
    const double angle = std::atan2(point.y, point.x);
    return {point.length(), angleInRadians ? angle : radiansToDegrees(angle)};
}

Point MathUtil::toCartesian(Polar polar, bool angleInRadians)
{
    const double angle = angleInRadians ? polar.q : degreesToRadians(polar.q);
    return {polar.r * std::cos(angle), polar.r * std::sin(angle)};
}

int MathUtil::randomInt(int min, int max)
{
    // The 1.0 makes `max` reachable and the calculation floating point, so a wide range can't
    // overflow. From 1 to 6, a draw of 0.99 gives 1 + 5 = 6.
    return static_cast<int>(min + std::floor(Random::current().next() * (1.0 + max - min)));
}

double MathUtil::randomNumber(double min, double max)
{
    return min + Random::current().next() * (max - min);
}

bool MathUtil::flipCoin(double trueChance)
{
    return Random::current().next() <= trueChance;
}

/// The sum of the chances is truncated to an integer after each addition. The game data relies on that: 33.3, 33.3
/// and 33.4 stand for equal chances.
size_t MathUtil::chanceQuantityFrom(std::span<const double> chances, Rndm* generator)
{
    double total = 0;
    for (const double chance : chances)
        total = std::trunc(total + chance);
    // This must truncate exactly as the loop below does. For 33.3, 33.3 and 33.4 the sums are 33,
    // 66 and 99, so a draw of 33 is the first that gives index 1.
    const double draw = std::trunc((generator ? generator->random() : Random::current().next()) * total);
    double sum = 0;
    for (size_t i = 0; i < chances.size(); ++i) {
        sum = std::trunc(sum + chances[i]);
        if (sum > draw)
            return i;
    }
    return chances.size();
}

Point MathUtil::randomPositionRectangle(const Rect& rect, double padding)
{
    const double x = rect.x + padding + Random::current().next() * (rect.width - padding);
    return {x, rect.y + padding + Random::current().next() * (rect.height - padding)};
}

Point MathUtil::randomPositionCircle(Point center, double radius, bool disc, double fromAngle, double toAngle)
{
    const double r = disc ? randomNumber(0, radius) : radius;
    return center + toCartesian({r, randomNumber(fromAngle, toAngle)});
}

Point MathUtil::randomPositionLine(Point p1, Point p2, std::optional<double> percent)
{
    // `percent` is a fraction: 0 gives `p1`, 0.5 the middle and 1 gives `p2`.
    return p1 + (p2 - p1) * (percent ? *percent : Random::current().next());
}

std::string MathUtil::toHex(int32_t n, bool bigEndian)
{
    const auto bits = static_cast<uint32_t>(n);
    std::string text;
    for (int i = 0; i < 4; ++i) {
        // The number 258 gives "02010000", or "00000102" with `bigEndian`.
        const uint32_t byte = bits >> 8 * (bigEndian ? 3 - i : i) & 0xff;
        text += {"0123456789abcdef"[byte >> 4], "0123456789abcdef"[byte & 15]};
    }
    return text;
}
