#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "records/GameEndVO.h"
#include "time/Timer.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// Decides what opens by itself when a map is shown, and in which order: chests, offers, the flight of the guide. The
/// entries of the queue wait until the panel before them has closed, and only then check whether they are due. What
/// depends on the last attempt comes from `GameEndVO`; everything else depends on stored data, so that it is still
/// shown after a restart. The server sends a rule for each offer that limits how often it is shown.
class AutoPopController : public Owner, public Current<AutoPopController> {
public:
    explicit AutoPopController(EventSender& dispatcher);

    /// Reads the server's rules: a record with the name of each offer and its rule.
    void setRules(const Value& rules);

    void registerGameEndData(const GameEndVO& game);
    void clearGameEndData() { _gameEnd.reset(); }
    const std::optional<GameEndVO>& gameEndData() const { return _gameEnd; }
    /// The player has just won level 1 for the first time.
    bool isFirstVictory() const;

    /// Called when the loading curtain has opened above a map: fills the queue with everything that may be due there,
    /// and starts it.
    void showAutoPopElements();
    /// Called as soon as a map is opened, still behind the loading curtain. Shows the story after the last level, and
    /// starts time with unlimited lives that was claimed before a restart.
    void showAutoPopElementsForce();
    /// Calls `show` when the queue is empty and no panel is open. If the player leaves the screen first, `show` is
    /// never called, and the next screen has to show the same itself.
    void showWhenIdle(std::function<void()> show);
    /// Like `showWhenIdle`, for a panel: `show` is only called if `isDue` is still true, and the modal background stays
    /// visible between the panel before and this one.
    void showPanelWhenIdle(std::function<bool()> isDue, std::function<void()> show);
    /// Delays the entries of `showWhenIdle` and `showPanelWhenIdle` so that they do not cover an animation that takes
    /// this long.
    void delayIdleQueue(double seconds);
    /// Calls `show` before all other entries, but only after so many seconds, so that it does not cover an animation.
    void showFirstAfterDelay(double seconds, std::function<void()> show);
    /// Shows the offers of a start of the game again. Called when the player returns after a long absence.
    void repeatLaunchOffers();
    void clearPendingEvents(bool checkMapAvailable = true);
    /// True also while the queue is paused.
    bool hasEvents() const { return !_eventQueue.empty() || isQueuePaused(); }
    /// Called when the player leaves the map: from then on, offers for the start of the game are no longer shown.
    void clearJustLaunched() { _isAfterLaunch = false; }

    /// Pauses the queue and blocks touches on the map as long as a copy of the returned pointer exists. Animations on
    /// the map hold one, so that the queue goes on when their view is deleted.
    using QueuePause = std::shared_ptr<const void>;
    QueuePause pauseQueue();
    bool isQueuePaused() const { return !_queuePause.expired(); }

    /// Whether the offer may be shown now. Each call counts, since some rules allow the offer only once: ask only if it
    /// will be shown.
    bool canShowOffer(const std::string& rule, bool needsLogin = false);

private:
    struct Rule {
        bool showAtLaunch = false;
        int showAfterGames = 0; // shown once in so many attempts
        int showFirstAfter = 0; // with `showAfterGames`: the number of the first attempt that the offer follows
        std::vector<int> showAfterLevels = {};
        int showAfterMaxLevel = 0; // with `showAfterGames`: the level that the player must have won before
        int showEveryLevels = 0;
        double showChance = 1;
        bool showOncePerDay = false;

        bool isForLevel(int levelNo) const;
    };
    struct Entry {
        std::function<bool()> isDue; // checked when the entry is first in the queue
        std::function<void()> show;
    };
    /// While the queue waits, for example for an open panel, this is the time between two checks whether it can go on.
    static constexpr int QUEUE_CHECK_INTERVAL_MS = 60;

    EventSender& _dispatcher;
    std::map<std::string, Rule> _rules;
    std::optional<GameEndVO> _gameEnd;
    std::deque<Entry> _eventQueue;
    std::deque<Entry> _idleQueue;
    std::weak_ptr<const void> _queuePause;
    double _idleQueueStartTime = 0; // the idle queue shows nothing before this time, in seconds of `Clock`
    Timer _queueTimer, _idleQueueTimer;
    bool _isAfterLaunch = true;
    /// The rules with `showAtLaunch` that were checked since the game was started.
    std::set<std::string> _rulesCheckedAtLaunch;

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
    void addToIdleQueue(Entry entry);
    void runIdleQueue();
    void showNextIdleEntry();
    bool isIdle() const;
    void clearIdleQueue() { _idleQueue.clear(); }
    void queueFirstVictory();
    void queueEndlessLevelEnd(const GameEndVO& game);
    void queueLiveOpLevelEnd(const GameEndVO& game);
    void queueLevelEnd(const GameEndVO& game);
    void queueMissedTutorials();
    void queueUnseenRewards();
    void queueOffers();
    void queueDailyPanels();
    void queueLiveOps();
    void queuePassedFriend(const GameEndVO& game);
    void queueGuideFlight(const GameEndVO& game);
    void queueCrossPromotion();
    bool canOfferSubscription(const std::string& rule, const std::optional<GameEndVO>& game);
    bool isFirstCheckAtLaunch(const std::string& name);
    bool isDue(const std::string& name, const Rule& rule);
    static bool isFirstCheckSinceVictory(const std::string& name);
    static bool isFirstCheckToday(const std::string& name);
};
