#pragma once

#include <algorithm>
#include <chrono>
#include <utility>

/// How long to wait before something is asked for again: soon at first, and then less and less often.
class GrowingPause {
public:
    std::chrono::milliseconds next() { return std::exchange(_next, std::min(2 * _next, LONGEST)); }
    /// There was an answer, or a reason to hope for one.
    void reset() { _next = FIRST; }

private:
    static constexpr std::chrono::milliseconds FIRST{1000}, LONGEST{300'000};
    std::chrono::milliseconds _next = FIRST;
};
