#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

/// The delay before a request is repeated. It doubles each time, from one second to five minutes.
class GrowingPause {
public:
    std::chrono::milliseconds next() { return std::exchange(_next, std::min(2 * _next, LONGEST)); }
    /// Starts with the shortest delay again. Call it after a response, or when the network is back.
    void reset() { _next = FIRST; }

private:
    static constexpr std::chrono::milliseconds FIRST{1000}, LONGEST{300'000};
    std::chrono::milliseconds _next = FIRST;
};
