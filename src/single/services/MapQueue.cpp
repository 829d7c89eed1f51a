#include "services/MapQueue.h"

#include "events/MapEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "time/Clock.h"
#include "touch/Touches.h"
#include "tween/Tween.h"

#include <algorithm>

MapQueue::MapQueue(EventSender& dispatcher, std::function<bool()> isBusy)
    : _dispatcher(dispatcher), _isBusy(std::move(isBusy))
{
    listen(dispatcher, ScreenEvent::ON_HIDE, &MapQueue::clearIdleQueue);
}

MapQueue::QueuePause MapQueue::pauseQueue()
{
    QueuePause pause = _queuePause.lock();
    if (!pause)
        _queuePause = pause = std::make_shared<bool>();
    _queueTimer.stop();
    _queueTimer = timer(std::chrono::milliseconds(QUEUE_CHECK_INTERVAL_MS), &MapQueue::runEventQueue);
    _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
    return pause;
}

void MapQueue::delayIdleQueue(double seconds)
{
    _idleQueueStartTime = std::max(_idleQueueStartTime, Clock::current().seconds() + seconds);
}

/// Shows all due entries within one frame, until one of them opens a panel, changes the screen or pauses the queue. So
/// the next panel opens as soon as the last one closes, and the modal background stays visible between them.
void MapQueue::runEventQueue()
{
    _queueTimer.stop();
    if (hasEvents()) {
        while (!_eventQueue.empty() && !isQueuePaused() && PopUpManager::current().panelsNo() == 0 &&
               !ScreensManager::current().isChanging()) {
            const Entry next = std::move(_eventQueue.front());
            _eventQueue.pop_front();
            if (next.isDue())
                next.show();
        }
        _queueTimer.stop();
        _queueTimer = timer(std::chrono::milliseconds(QUEUE_CHECK_INTERVAL_MS), &MapQueue::runEventQueue);
    }
    _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}

void MapQueue::showFirstAfterDelay(double seconds, std::function<void()> show)
{
    _eventQueue.push_front({[] { return true; }, std::move(show)});
    later(seconds, [pause = pauseQueue()] {});
}

void MapQueue::showWhenIdle(std::function<void()> show)
{
    addToIdleQueue({{}, std::move(show)});
}

void MapQueue::showPanelWhenIdle(std::function<bool()> isDue, std::function<void()> show)
{
    addToIdleQueue({std::move(isDue), std::move(show)});
}

void MapQueue::addToIdleQueue(Entry entry)
{
    _idleQueue.push_back(std::move(entry));
    if (!_idleQueueTimer.isRunning())
        _idleQueueTimer = timer(std::chrono::milliseconds(QUEUE_CHECK_INTERVAL_MS), &MapQueue::runIdleQueue);
}

void MapQueue::runIdleQueue()
{
    if (!_idleQueue.empty() && isIdle())
        showNextIdleEntry();
    _idleQueueTimer.stop(); // the entry that was just shown may have started this timer again
    if (!_idleQueue.empty())
        _idleQueueTimer = timer(std::chrono::milliseconds(QUEUE_CHECK_INTERVAL_MS), &MapQueue::runIdleQueue);
}

/// Waits while a panel is still closing, since it may open another panel or start a level.
void MapQueue::showNextIdleEntry()
{
    const Entry next = _idleQueue.front();
    const bool isPanel{next.isDue}, isDue = !isPanel || next.isDue();
    if (isDue && PopUpManager::current().isAnyPanelVisible()) {
        if (isPanel)
            PopUpManager::current().restartBackgroundFadeOut();
        return;
    }
    _idleQueue.pop_front();
    if (isDue)
        next.show();
}

/// Nothing opens while the player touches the screen, for instance to drag the map.
bool MapQueue::isIdle() const
{
    const auto isFinger = [](const Touch& touch) { return touch.phase != Touch::Phase::HOVER; };
    return !hasEvents() && Clock::current().seconds() >= _idleQueueStartTime &&
           std::ranges::none_of(Touches::current().touches(), isFinger) && PopUpManager::current().panelsNo() == 0 &&
           !ScreensManager::current().isChanging() && !_isBusy();
}

void MapQueue::clearPendingEvents(bool checkMapAvailable)
{
    _eventQueue.clear();
    _queuePause.reset();
    _queueTimer.stop();
    if (checkMapAvailable)
        _dispatcher.send(MapEvent::CHECK_MAP_AVAILABLE);
}
