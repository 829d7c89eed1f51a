#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

/// The delay before a request is repeated. It doubles each time, from one second to five minutes.
class RetryDelay {
public:
    std::chrono::milliseconds next() { return std::exchange(_nextDelay, std::min(2 * _nextDelay, MAX_DELAY)); }
    /// Starts with the shortest delay again. Call it after a response, or when the network is back.
    void reset() { _nextDelay = MIN_DELAY; }

private:
    static constexpr std::chrono::milliseconds MIN_DELAY{1000}, MAX_DELAY{300'000};
    std::chrono::milliseconds _nextDelay = MIN_DELAY;
};
