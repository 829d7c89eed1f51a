/*
 * Keeps a list of timer states and runs the callbacks of those that are due. A `Timer` handle and
 * the list share one state, so `stop`, `reset` and a new limit only change its fields, and
 * `update` drops stopped entries at its end. After each callback, `update` searches the list
 * afresh, because that callback may have started or stopped other timers.
 */
#include "time/Timers.h"

#include "time/Clock.h"

#include <algorithm>

namespace {

constexpr int64_t LONG_FRAME_MICROSECONDS = 100'000; // after a longer frame, each timer ticks only once

}

struct Timer::State : RefCounted {
    Lifetime owner;
    std::function<void()> call;
    int64_t interval = 0; // microseconds between two ticks
    int64_t due = 0;
    uint64_t lastFrame = 0; // the frame in which the timer was started or last ticked
    int count = 0;
    int limit = 0;
    bool isRunning = false;
    // True while `_timers` holds this state. A timer that is stopped and started again before the
    // clean-up is still listed and must not get a second entry.
    bool isListed = false;

    bool isAtLimit() const { return limit > 0 && count >= limit; }
};

Timers::Timers() : _lastUpdateTime(Clock::current().microseconds()) {}
Timers::~Timers() = default;

Timer Timers::start(Owner& owner, int64_t milliseconds, int limit, Call call)
{
    const auto state = make<Timer::State>();
    state->owner = owner.lifetime();
    state->call = std::move(call.run);
    state->interval = std::clamp<int64_t>(milliseconds, 0, INT32_MAX) * 1000;
    state->limit = limit;
    run(*state);
    return Timer(state);
}

void Timers::run(Timer::State& timer)
{
    timer.due = Clock::current().microseconds() + timer.interval;
    timer.lastFrame = _frame;
    timer.isRunning = true;
    if (!std::exchange(timer.isListed, true))
        _timers.push_back(&timer);
}

void Timers::update()
{
    const int64_t now = Clock::current().microseconds();
    const bool isStall = now - std::exchange(_lastUpdateTime, now) > LONG_FRAME_MICROSECONDS;
    ++_frame;
    // The reference keeps the state alive during its callback. The loop ends because a positive
    // interval moves `due` on, and `lastFrame` bars an interval of 0 for the rest of the frame.
    while (const Ref<Timer::State> timer = findNextDueTimer(now)) {
        timer->lastFrame = _frame;
        timer->due += timer->interval;
        // With an interval of 20'000, `due` at 120'000 and `now` at 250'000, this adds 130'000 /
        // 20'000 + 1 = 7 intervals, so the next tick is at 260'000.
        if (isStall && timer->interval > 0 && timer->due <= now) // skips the missed ticks and keeps the rhythm
            timer->due += ((now - timer->due) / timer->interval + 1) * timer->interval;
        ++timer->count;
        // Set before the call, so that the callback sees the new state and may itself call `reset`
        // and `start` without being overwritten.
        timer->isRunning = !timer->isAtLimit();
        timer->call();
    }
    removeEndedTimers();
}

/// The timer that has been due for longest, or null. A timer with an interval of 0 is due once in each frame after the
/// one that started it.
Timer::State* Timers::findNextDueTimer(int64_t now) const
{
    Timer::State* first = nullptr;
    for (const auto& timer : _timers) {
        const bool isDue = timer->isRunning && timer->due <= now && (timer->interval > 0 || timer->lastFrame != _frame);
        if (isDue && !timer->owner.hasEnded() && (!first || timer->due < first->due))
            first = timer.get();
    }
    return first;
}

void Timers::removeEndedTimers()
{
    const auto isOver = [](const auto& timer) { return !timer->isRunning || timer->owner.hasEnded(); };
    if (std::ranges::none_of(_timers, isOver))
        return;
    std::vector<Ref<Timer::State>> gone;
    std::ranges::copy_if(_timers, std::back_inserter(gone), isOver);
    std::erase_if(_timers, isOver);
    for (const auto& timer : gone) { // last, because destroying their callbacks may start and stop other timers
        timer->isListed = false;
        // `start` refuses a timer whose owner has ended, so its callback can go. A stopped timer
        // keeps its callback, since a handle may start it again.
        if (timer->owner.hasEnded())
            timer->call = nullptr;
    }
}

Timer::Timer(Ref<State> state) : _state(std::move(state)) {}
Timer::Timer() = default;
Timer::Timer(const Timer&) = default;
Timer::Timer(Timer&&) noexcept = default;
Timer& Timer::operator=(const Timer&) = default;
Timer& Timer::operator=(Timer&&) noexcept = default;
Timer::~Timer() = default;

void Timer::start()
{
    if (_state && !_state->isRunning && !_state->isAtLimit() && !_state->owner.hasEnded())
        Timers::current().run(*_state);
}

void Timer::stop()
{
    if (_state)
        _state->isRunning = false;
}

void Timer::reset()
{
    stop();
    if (_state)
        _state->count = 0;
}

bool Timer::isRunning() const
{
    return _state && _state->isRunning && !_state->owner.hasEnded();
}

int Timer::count() const
{
    return _state ? _state->count : 0;
}

int Timer::tickLimit() const
{
    return _state ? _state->limit : 0;
}

void Timer::setTickLimit(int ticks)
{
    if (!_state)
        return;
    _state->limit = std::clamp(ticks, 0, MAX_TICK_LIMIT);
    // Lowering the limit to 3 after 5 ticks stops the timer at once; raising it does not restart a
    // stopped one.
    if (_state->isAtLimit())
        stop();
}

Timer Owner::startTimer(int64_t milliseconds, int limit, Call call)
{
    return Timers::current().start(*this, milliseconds, limit, std::move(call));
}
