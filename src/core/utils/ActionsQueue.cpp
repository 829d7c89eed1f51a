#include "utils/ActionsQueue.h"

#include "time/Timer.h"

#include <algorithm>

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

void ActionsQueue::popAction()
{
    if (!_entries.empty())
        _entries.pop_back();
}

void ActionsQueue::shiftAction()
{
    if (!_entries.empty())
        _entries.pop_front();
}

void ActionsQueue::reverseActions()
{
    std::ranges::reverse(_entries);
}

void ActionsQueue::executeAction(size_t index)
{
    if (index >= _entries.size())
        return;
    const Entry entry = std::move(_entries[index]);
    _entries.erase(_entries.begin() + static_cast<ptrdiff_t>(index));
    const Lifetime life = lifetime(); // the action may end the queue's holder
    if (entry.action)
        entry.action();
    if (life.isOver())
        return;
    if (_entries.empty()) {
        if (const Action stop = std::exchange(_stopListening, {}))
            stop();
        if (const Action complete = _onExecutionComplete)
            complete();
    }
    if (!life.isOver() && entry.automaticNext)
        executeNext();
}

void ActionsQueue::instantExecution()
{
    const Lifetime life = lifetime();
    while (!life.isOver() && !_entries.empty())
        executeFirst();
}

void ActionsQueue::delayedExecution(double delay)
{
    if (_entries.empty() || _isDestroyed)
        return;
    const auto pause = std::chrono::milliseconds(static_cast<int64_t>(delay * 1000));
    repeat(pause, &ActionsQueue::executeFirst).setLimit(static_cast<int>(_entries.size()));
}

void ActionsQueue::destroy()
{
    _isDestroyed = true;
    endOwnership();
    _entries.clear();
    _onExecutionComplete = {};
}
