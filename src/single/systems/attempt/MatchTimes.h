#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

/// How quickly the player takes tiles, and from that how long the whole board would take. A long pause counts only in
/// part: somebody came to the door.
class MatchTimes {
public:
    /// The player has taken so many tiles; none when he can begin. The clock is in milliseconds.
    void add(int64_t now, int tiles, double longestPause)
    {
        if (_last) {
            const double seconds = static_cast<double>(now - *_last) / 1000;
            _seconds += std::min(seconds, longestPause);
            _longPauses += seconds > longestPause;
            _tiles += tiles;
            ++_matches;
        }
        _last = now;
    }

    /// In seconds, with all that was needed so far.
    double timeToFinish(int tilesLeft) const { return _tiles == 0 ? 0 : _seconds + tilesLeft * _seconds / _tiles; }

    /// For developers.
    std::string traceInfo(int tilesLeft, double longestPause) const;

private:
    std::optional<int64_t> _last;
    double _seconds = 0;
    int _tiles = 0;
    int _matches = 0;
    int _longPauses = 0;
};
