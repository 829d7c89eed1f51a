#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <string>

/// Measures how quickly the player removes tiles, and estimates how long the whole board takes. A long pause counts
/// only in part, since the player was probably interrupted.
class MatchTimes {
public:
    /// Called when the player has removed tiles, and with 0 tiles when the board begins to take taps. `now` is in
    /// milliseconds, `longestPause` in seconds.
    void add(int64_t now, int tiles, double longestPause)
    {
        if (_lastMatchTime) {
            const double seconds = static_cast<double>(now - *_lastMatchTime) / 1000;
            _countedSeconds += std::min(seconds, longestPause);
            _longPauseCount += seconds > longestPause;
            _removedTileCount += tiles;
            ++_matchCount;
        }
        _lastMatchTime = now;
    }

    /// Estimated seconds for the whole board, including the time so far.
    double timeToFinish(int tilesLeft) const
    {
        return _removedTileCount == 0 ? 0 : _countedSeconds + tilesLeft * _countedSeconds / _removedTileCount;
    }

    /// Shows developers how the estimate was calculated.
    std::string traceInfo(int tilesLeft, double longestPause) const;

private:
    std::optional<int64_t> _lastMatchTime;
    double _countedSeconds = 0;
    int _removedTileCount = 0;
    int _matchCount = 0;
    int _longPauseCount = 0;
};
