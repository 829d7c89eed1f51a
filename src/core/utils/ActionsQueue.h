#pragma once

#include "base/Owner.h"

#include <deque>
#include <functional>
#include <memory>

/// A queue of functions that are called one after the other: by `executeNext`, by a timer or by an event.
class ActionsQueue : public Owner {
public:
    using Action = std::function<void()>;

    /// `onExecutionComplete` is called whenever the queue has become empty. `instantExecution`, `delayedExecution` and
    /// `eventExecution` can replace this callback.
    explicit ActionsQueue(Action onExecutionComplete = {}) : _onExecutionComplete(std::move(onExecutionComplete)) {}

    /// With `automaticNext`, the action after this one is called immediately after it.
    void pushAction(Action action, bool automaticNext = false);
    void unshiftAction(Action action, bool automaticNext = false);
    /// Removes the last or the first action without calling it. Returns an empty function if there is none.
    Action popAction();
    Action shiftAction();
    void reverseActions();
    void clearActions() { _entries.clear(); }

    void executeAction(size_t index);
    void executeFirst() { executeAction(0); }
    void executeNext() { executeFirst(); }
    void executeLast() { executeAction(_entries.empty() ? 0 : _entries.size() - 1); }

    /// Calls all actions immediately, including those that are added meanwhile.
    void instantExecution(Action onExecutionComplete = {});
    /// Calls one action after each `delay` in seconds, but none that are added later.
    void delayedExecution(double delay, Action onExecutionComplete = {});
    /// Calls the first action now and one more at each event of this type, until the queue is empty.
    template <class E>
    void eventExecution(EventSender& dispatcher, EventType<E> type, Action onExecutionComplete = {})
    {
        if (_isDestroyed)
            return;
        setCompletionHandler(std::move(onExecutionComplete));
        _eventListenerOwner = std::make_unique<Owner>();
        dispatcher.addListener<E>(type, *_eventListenerOwner, [this](const E&) { executeFirst(); });
        executeFirst();
    }

    /// Clears the queue and makes it ignore all later calls. Can be called by an action.
    void destroy();

    size_t actionsNo() const { return _entries.size(); }

private:
    struct Entry {
        Action action;
        bool automaticNext;
    };
    std::deque<Entry> _entries;
    Action _onExecutionComplete;
    std::unique_ptr<Owner> _eventListenerOwner; // owns the listener of `eventExecution`
    bool _isDestroyed = false;

    void setCompletionHandler(Action onExecutionComplete);
};
