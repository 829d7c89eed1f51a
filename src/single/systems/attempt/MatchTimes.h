#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

/// How quickly the player finds pairs, and from that how long the whole board would take. A long pause counts only in
/// part: somebody came to the door.
class MatchTimes {
public:
    /// Something was matched, or the first match can begin. The clock is in milliseconds.
    void add(int64_t now, double longestPause)
    {
        if (_last) {
            _seconds += std::min(static_cast<double>(now - *_last) / 1000, longestPause);
            ++_count;
        }
        _last = now;
    }

    /// In seconds, with all that was needed so far.
    double timeToFinish(int tilesLeft) const
    {
        return _count == 0 ? 0 : _seconds + hundredths(tilesLeft * hundredths(_seconds / (2 * _count)));
    }

private:
    std::optional<int64_t> _last;
    double _seconds = 0;
    int _count = 0;

    static double hundredths(double seconds) { return std::floor(seconds * 100) / 100; }
};
