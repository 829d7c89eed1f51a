#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "event/EventSender.h"
#include "time/Timer.h"

#include <deque>
#include <functional>
#include <memory>

/// Opens panels and starts animations on a map, one after the other. `AutoPopController` fills the queue each time that
/// a map is shown, and decides the order. News that can come at any moment wait in the idle queue: it goes on when the
/// queue is empty, no panel is open and no finger touches the screen.
class MapQueue : public Owner, public Current<MapQueue> {
public:
    /// Calls `show` when the queue is empty and no panel is open. If the player leaves the screen first, `show` is
    /// never called, and the next screen has to show the same itself.
    void showWhenIdle(std::function<void()> show);
    /// Like `showWhenIdle`, for a panel: `show` is only called if `isDue` is still true, and the modal background stays
    /// visible between the panel before and this one.
    void showPanelWhenIdle(std::function<bool()> isDue, std::function<void()> show);
    /// Delays the entries of `showWhenIdle` and `showPanelWhenIdle` so that they do not cover an animation that takes
    /// this long.
    void delayIdleQueue(double seconds);
    /// Calls `show` before all other entries, but only after `seconds`, so that it does not cover an animation.
    void showFirstAfterDelay(double seconds, std::function<void()> show);
    void clearPendingEvents(bool checkMapAvailable = true);
    /// True also while the queue is paused.
    bool hasEvents() const { return !_eventQueue.empty() || isQueuePaused(); }

    /// Pauses the queue and blocks touches on the map as long as a copy of the returned pointer exists. Animations on
    /// the map hold one, so that the queue goes on when their view is deleted.
    using QueuePause = std::shared_ptr<const void>;
    QueuePause pauseQueue();
    bool isQueuePaused() const { return !_queuePause.expired(); }

protected:
    struct Entry {
        std::function<bool()> isDue; // checked when the entry is first in the queue
        std::function<void()> show;
    };

    /// `_idleQueue` shows nothing while `isBusy` returns true.
    MapQueue(EventSender& dispatcher, std::function<bool()> isBusy);

    EventSender& _dispatcher;
    std::deque<Entry> _eventQueue;

    template <class E>
    void queueEvent(EventType<E> type, E event = {})
    {
        queueEventIf([] { return true; }, type, event);
    }
    template <class E>
    void queueEventIf(std::function<bool()> isDue, EventType<E> type, E event = {})
    {
        _eventQueue.push_back({std::move(isDue), [this, type, event] { _dispatcher.send(type, event); }});
    }
    void runEventQueue();

private:
    /// While the queue waits, for example for an open panel, this is the time between two checks whether it can go on.
    static constexpr int QUEUE_CHECK_INTERVAL_MS = 60;

    std::function<bool()> _isBusy;
    std::deque<Entry> _idleQueue;
    std::weak_ptr<const void> _queuePause;
    double _idleQueueStartTime = 0; // the idle queue shows nothing before this time, in seconds of `Clock`
    Timer _queueTimer, _idleQueueTimer;

    void addToIdleQueue(Entry entry);
    void runIdleQueue();
    void showNextIdleEntry();
    bool isIdle() const;
    void clearIdleQueue() { _idleQueue.clear(); }
};
