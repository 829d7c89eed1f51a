#pragma once

#include "base/Owner.h"
#include "base/Ref.h"

#include <chrono>

using namespace std::chrono_literals; // so that times are written as `300ms`

/// Handle of a timer that was begun with `timer(…)` or `repeat(…)` of `Owner`. An empty one does nothing; dropping it
/// ends nothing.
class Timer {
public:
    static constexpr int LARGEST_LIMIT = 1'000'000'000;

    Timer();
    Timer(const Timer& other);
    Timer(Timer&& other) noexcept;
    Timer& operator=(const Timer& other);
    Timer& operator=(Timer&& other) noexcept;
    ~Timer();

    /// Runs on after `stop`, with a whole interval before the next tick; nothing happens at the limit.
    void start();
    /// Stops it and keeps the count.
    void stop();
    /// Stops it and counts from 0.
    void reset();
    bool isRunning() const;

    /// The ticks so far, the present one included.
    int count() const;
    /// At this count it stops by itself. 0: never. Can be set at any time; a count that has reached it stops at once.
    int limit() const;
    void setLimit(int ticks);

private:
    friend class Timers;
    struct State;
    Ref<State> _state;

    explicit Timer(Ref<State> state);
};

template <class Duration, class F, class... Arguments>
Timer Owner::timer(Duration wait, F what, Arguments... arguments)
{
    return startTimer(std::chrono::duration_cast<std::chrono::milliseconds>(wait).count(), 1,
                      Call(*this, std::move(what), std::move(arguments)...));
}

template <class Duration, class F, class... Arguments>
Timer Owner::repeat(Duration interval, F what, Arguments... arguments)
{
    return startTimer(std::chrono::duration_cast<std::chrono::milliseconds>(interval).count(), 0,
                      Call(*this, std::move(what), std::move(arguments)...));
}
