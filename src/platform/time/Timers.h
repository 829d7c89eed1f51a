#pragma once

#include "base/Current.h"
#include "time/Timer.h"

#include <vector>

/// Makes the ticks of all timers, once in each turn of the main loop, in the order in which they are due.
///
/// A timer keeps its rhythm: 50 ticks of 20 ms take one second, whatever the frames are. Ticks that fell between two
/// turns are made up for. After a stall (a turn that comes more than 100 ms late, or a device that slept) each timer
/// ticks only once, so that a countdown takes no life for time in which nobody could play.
class Timers : public Current<Timers> {
public:
    Timers();
    ~Timers();

    void update();

    Timer start(Owner& owner, int64_t milliseconds, int limit, Call call);

private:
    friend class Timer;

    std::vector<Ref<Timer::State>> _timers;
    int64_t _last;
    uint64_t _turn = 0;

    void run(Timer::State& timer);
    Timer::State* next(int64_t now) const;
    void tidy();
};
