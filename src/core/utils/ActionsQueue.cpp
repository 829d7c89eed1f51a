/*
 * Runs queued functions one at a time, whether a caller, a timer or an event asks for the next.
 * All of these ways lead to `executeAction`, which takes the entry out, calls it and reports when
 * the queue is empty. Since an action may change, destroy or delete the queue, nothing is assumed
 * to be unchanged after a call.
 */
#include "utils/ActionsQueue.h"

#include "time/Timer.h"

#include <algorithm>
#include <cmath>

void ActionsQueue::pushAction(Action action, bool automaticNext)
{
    if (!_isDestroyed)
        _entries.push_back({std::move(action), automaticNext});
}

void ActionsQueue::unshiftAction(Action action, bool automaticNext)
{
    if (!_isDestroyed)
        _entries.push_front({std::move(action), automaticNext});
}

ActionsQueue::Action ActionsQueue::popAction()
{
    if (_entries.empty())
        return {};
    Action last = std::move(_entries.back().action);
    _entries.pop_back();
    return last;
}

ActionsQueue::Action ActionsQueue::shiftAction()
{
    if (_entries.empty())
        return {};
    Action first = std::move(_entries.front().action);
    _entries.pop_front();
    return first;
}

void ActionsQueue::reverseActions()
{
    std::ranges::reverse(_entries);
}

void ActionsQueue::executeAction(size_t index)
{
    if (index >= _entries.size())
        return;
    // The entry leaves the queue before it is called, because the action may add or remove
    // entries, which would invalidate a reference into the deque.
    const Entry entry = std::move(_entries[index]);
    _entries.erase(_entries.begin() + static_cast<ptrdiff_t>(index));
    const Lifetime life = lifetime(); // the action may delete the queue
    if (entry.action)
        entry.action();
    if (life.hasEnded())
        return;
    if (_entries.empty()) {
        // The old listener goes first, so that the completion handler can start a new
        // `eventExecution` without losing its listener here.
        _eventListenerOwner.reset();
        // Calls a copy, as the handler may replace or clear `_onExecutionComplete` while it runs.
        if (const Action complete = _onExecutionComplete)
            complete();
    }
    if (!life.hasEnded() && entry.automaticNext)
        executeNext();
}

void ActionsQueue::setCompletionHandler(Action onExecutionComplete)
{
    if (onExecutionComplete)
        _onExecutionComplete = std::move(onExecutionComplete);
}

void ActionsQueue::instantExecution(Action onExecutionComplete)
{
    if (_isDestroyed)
        return;
    setCompletionHandler(std::move(onExecutionComplete));
    const Lifetime life = lifetime();
    while (!life.hasEnded() && !_entries.empty())
        executeFirst();
}

void ActionsQueue::delayedExecution(double delay, Action onExecutionComplete)
{
    if (_isDestroyed)
        return;
    setCompletionHandler(std::move(onExecutionComplete));
    // The limit is fixed now: three entries give three ticks. A tick that finds the queue empty
    // does nothing.
    if (!_entries.empty())
        repeat(std::chrono::milliseconds(std::llround(delay * 1000)), &ActionsQueue::executeFirst)
            .setTickLimit(static_cast<int>(_entries.size()));
}

void ActionsQueue::destroy()
{
    _isDestroyed = true;
    removeCallbacks();
    _eventListenerOwner.reset();
    _entries.clear();
    _onExecutionComplete = {};
}
