#pragma once

#include "base/Current.h"
#include "time/Timer.h"

#include <vector>

/// Runs all timers. The main loop calls `update` once in each frame; due timers tick in the order of their times.
/// Timers don't depend on the frame rate: 50 ticks of 20 ms take one second, and several ticks may come in one frame.
/// However, if more than 100 ms have passed since the last frame, for example because the device slept, each timer
/// ticks only once, so that a level's countdown does not end while nobody could play.
class Timers : public Current<Timers> {
public:
    Timers();
    ~Timers();

    void update();

    Timer start(Owner& owner, int64_t milliseconds, int limit, Call call);

private:
    friend class Timer;

    std::vector<Ref<Timer::State>> _timers;
    int64_t _lastUpdateTime;
    uint64_t _frame = 0;

    void run(Timer::State& timer);
    Timer::State* findNextDueTimer(int64_t now) const;
    void removeEndedTimers();
};
