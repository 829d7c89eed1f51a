#pragma once

#include "base/Owner.h"
#include "base/Ref.h"

#include <chrono>

using namespace std::chrono_literals; // for durations such as `300ms`

/// Handle of a timer that `Owner::timer` or `Owner::repeat` has started. An empty handle does nothing. The timer
/// continues if its handle is destroyed.
class Timer {
public:
    static constexpr int MAX_TICK_LIMIT = 1'000'000'000;

    Timer();
    Timer(const Timer& other);
    Timer(Timer&& other) noexcept;
    Timer& operator=(const Timer& other);
    Timer& operator=(Timer&& other) noexcept;
    ~Timer();

    /// Continues after `stop`. The next tick comes after a whole interval. Does nothing if the timer has reached its
    /// limit.
    void start();
    /// Stops the timer and keeps its count.
    void stop();
    /// Stops the timer and sets its count to 0.
    void reset();
    bool isRunning() const;

    /// The number of ticks so far, including the current one.
    int count() const;
    /// The timer stops when its count reaches the limit; 0 means never. The limit can be set at any time.
    int tickLimit() const;
    void setTickLimit(int ticks);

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
