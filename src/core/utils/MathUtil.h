#pragma once

#include "display/Geometry.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

class Rndm;

/// Functions for numbers, angles and random values. Random values come from `Random`, unless a seeded generator is
/// passed.
struct MathUtil {
    static constexpr double TWO_PI = 6.283185307179586;

    enum class Rounding { FLOOR, CEIL, ROUND };

    /// Rounds to the nearest integer, halves upwards: 2.5 gives 3, -2.5 gives -2.
    static double round(double n) { return std::floor(n + 0.5); }
    static double roundNumber(double value, int decimals = 2, Rounding rounding = Rounding::FLOOR);

    static int signum(double n) { return (n > 0) - (n < 0); }
    /// Adds two amounts, such as of coins. The result is limited to two billion, as on the server, so that it can't
    /// overflow.
    static int addWithoutOverflow(int amount, int more)
    {
        constexpr int64_t MAX_AMOUNT = 2'000'000'000;
        return static_cast<int>(std::clamp(int64_t{amount} + more, -MAX_AMOUNT, MAX_AMOUNT));
    }
    static double sum(std::span<const double> numbers);
    /// Returns NaN for an empty list.
    static double average(std::span<const double> numbers)
    {
        return sum(numbers) / static_cast<double>(numbers.size());
    }
    static bool inRange(double n, double min, double max) { return min <= n && n < max; }
    static bool inFullRange(double n, double min, double max) { return min <= n && n <= max; }
    /// `range` is a list from the game data: [min, max]. Returns false if it has fewer than two numbers.
    static bool inRangeArray(double n, std::span<const double> range)
    {
        return range.size() >= 2 && inRange(n, range[0], range[1]);
    }
    static bool inFullRangeArray(double n, std::span<const double> range)
    {
        return range.size() >= 2 && inFullRange(n, range[0], range[1]);
    }
    /// Divides a number into integers of nearly the same size, and returns the one with the index `i`.
    static int evenSplitPart(int whole, int parts, int i)
    {
        const auto upTo = [&](int end) { return static_cast<int>(int64_t{whole} * end / parts); };
        return upTo(i + 1) - upTo(i);
    }
    static double clampNumber(double v, double min = 0, double max = 1) { return v < min ? min : v > max ? max : v; }

    /// NaN counts as 0.
    static double radiansToDegrees(double radians) { return radians == radians ? radians * 360 / TWO_PI : 0; }
    static double degreesToRadians(double degrees) { return degrees == degrees ? degrees * TWO_PI / 360 : 0; }
    /// Returns the same direction as an angle from -π to π.
    static double unwrapRadian(double radians) { return normalizeAngle(radians, TWO_PI); }
    static double unwrapDegrees(double degrees) { return normalizeAngle(degrees, 360); }
    static double length(double x, double y) { return std::sqrt(x * x + y * y); }

    struct Polar {
        double r = 0; // distance from the origin
        double q = 0; // angle from the x axis towards the y axis
    };
    static Polar toPolar(Point point, bool angleInRadians = false);
    static Point toCartesian(Polar polar, bool angleInRadians = false);

    /// Returns an integer from `min` to `max`, both included.
    static int randomInt(int min, int max);
    static double randomNumber(double min, double max);
    /// `range` is a list from the game data: [min, max]. Returns 0 if it has fewer than two numbers.
    static int randomIntFromRange(std::span<const double> range)
    {
        return range.size() >= 2 ? randomInt(static_cast<int>(range[0]), static_cast<int>(range[1])) : 0;
    }
    static double randomNumberFromRange(std::span<const double> range)
    {
        return range.size() >= 2 ? randomNumber(range[0], range[1]) : 0;
    }
    static bool flipCoin(double trueChance = 0.5);
    /// Returns a random index. The probability of each index is proportional to its entry in `chances`. Returns the
    /// size of the list if all chances are 0.
    static size_t chanceQuantityFrom(std::span<const double> chances, Rndm* generator = nullptr);

    static Point randomPositionRectangle(const Rect& rect, double padding = 0);
    /// Returns a random point on a circle or, with `disc`, within it. The angles are in degrees.
    static Point randomPositionCircle(Point center, double radius, bool disc = false, double fromAngle = 0,
                                      double toAngle = 360);
    static Point randomPositionLine(Point p1, Point p2, std::optional<double> percent = {});

    /// Returns eight hexadecimal digits, by default with the lowest byte first.
    static std::string toHex(int32_t n, bool bigEndian = false);

private:
    static double normalizeAngle(double angle, double circle);
};
