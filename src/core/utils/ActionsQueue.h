#pragma once

#include "base/Owner.h"

#include <deque>
#include <functional>
#include <memory>

/// Calls that wait for their turn: each runs when its holder says so, such as when the step before it has ended, by a
/// timer or by an event.
class ActionsQueue : public Owner {
public:
    using Action = std::function<void()>;

    /// The handler is called each time that the queue has run empty. Every way to run the queue can bring another one.
    explicit ActionsQueue(Action onExecutionComplete = {}) : _onExecutionComplete(std::move(onExecutionComplete)) {}

    /// With `automaticNext` the next action follows at once.
    void pushAction(Action action, bool automaticNext = false);
    void unshiftAction(Action action, bool automaticNext = false);
    /// Takes out the last or the first one without running it; none when there is none.
    Action popAction();
    Action shiftAction();
    void reverseActions();
    void clearActions() { _entries.clear(); }

    void executeAction(size_t index);
    void executeFirst() { executeAction(0); }
    /// The same under the name that callers use who go through the queue step by step.
    void executeNext() { executeFirst(); }
    void executeLast() { executeAction(_entries.empty() ? 0 : _entries.size() - 1); }

    /// All at once, those included that the actions add.
    void instantExecution(Action onExecutionComplete = {});
    /// One after each pause, in seconds: as many as there are now.
    void delayedExecution(double delay, Action onExecutionComplete = {});
    /// The first one now, each further one at the next such event, until the queue has run empty.
    template <class E>
    void eventExecution(EventSender& dispatcher, EventType<E> type, Action onExecutionComplete = {})
    {
        if (_isDestroyed)
            return;
        takeHandler(std::move(onExecutionComplete));
        _listening = std::make_unique<Owner>();
        dispatcher.addListener<E>(type, *_listening, [this](const E&) { executeFirst(); });
        executeFirst();
    }

    /// From here on the queue does nothing; an action may call it.
    void destroy();

    size_t actionsNo() const { return _entries.size(); }

private:
    struct Entry {
        Action action;
        bool automaticNext;
    };
    std::deque<Entry> _entries;
    Action _onExecutionComplete;
    std::unique_ptr<Owner> _listening; // to the events that drive the queue; they may end before it
    bool _isDestroyed = false;

    void takeHandler(Action onExecutionComplete);
};
