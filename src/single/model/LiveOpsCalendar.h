#pragma once

#include "base/Owner.h"
#include "model/LiveOpsPictures.h"
#include "records/LiveOpVO.h"
#include "records/StatsContext.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

struct LiveOpInit;

/// All live events that the player can join or has joined. The game joins them by itself when the player comes to the
/// map; from then on the player's time runs. This class also opens the panels that tell the player about the start and
/// the end of events, later if the player was absent. `loadData` creates all records again, so keep an `event_id`
/// instead of a pointer.
class LiveOpsCalendar : public Owner {
public:
    using Ops = std::vector<Ref<LiveOpVO>>;

    explicit LiveOpsCalendar(EventSender& dispatcher);

    void loadGameData(const Value& gameData) { _reminderRules = gameData["SHOW_EVENT_INTRO_PANEL_AFTER_STARTED"]; }
    /// Reads the list `liveOps` of the server's answer or the stored record. Does nothing if there is no such list.
    void loadData(const Value& source);
    /// Stores all events on the device.
    void updateSO() const;

    /// All events of a type, whatever their state.
    Ops getOpsByType(std::string_view type) const;
    /// The events that can be played or joined and whose map can be shown; of all types if `type` is empty.
    Ops getActiveOpsByType(std::string_view type = "") const;
    /// The events whose start or end the player has still to be told.
    Ops getInactiveOpsByType(std::string_view type = "") const;
    /// Returns nullptr if there is no such event.
    LiveOpVO* getOpByEventId(int eventId) const;
    static int numLevelsLeft(const LiveOpVO& op) { return op.levelCount() - op.maxCompletedLevel(); }

    /// The text for a remaining time, rounded down: "2 days", "36 hours", "59:59".
    static std::string formatTime(int64_t seconds);

    /// Asks the server to let the player join the event.
    void liveOpsStartEvent(int eventId);
    /// Tells the server that the event is over for the player. With `postpone`, the panel for its end has still to be
    /// shown on the map.
    void liveOpsAckEvent(int eventId, bool postpone = false);
    void liveOpsStartLevel(int eventId, int eventStep) const;
    void liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu) const;
    /// Reports the "start" or the "end" of an event to the statistics service.
    void sendStat(int eventId, const std::string& action, const Value& completed = {}) const;

    /// The player has reached the map. From now on, new events are joined as soon as they are loaded.
    void onMapReached() { _hasReachedMap = true; }
    /// Called when the player comes to the map: ends the events whose time has run out, then joins new ones.
    void checkEventProgress();
    /// Returns functions that open the panels that are due, in their order. The panel for a victory shows the contents
    /// of the last chest, unless the player opens this chest first (`opensChest`).
    std::vector<std::function<void()>> getStartEvents(bool opensChest = false) const;
    /// Opens the panel for the event's start as soon as no other panel is due on the map.
    void queueIntroPanel(int eventId) const;
    /// The panel for the event's start was shown since the game was started.
    bool wasShown(int eventId) const { return _shownIntros.contains(eventId); }
    void setIntroWasShown(int eventId);

protected:
    EventSender& dispatcher;

    StatsContext::SpecialEvent eventStatsOf(const LiveOpVO& op) const;
    /// Called when an event has begun or ended: updates the list of running events and stores all events.
    void updateActiveOps();
    /// Opens the panel for an event that has ended without a victory, unless the player has seen it.
    void openFailPanel(const LiveOpVO& op) const;
    /// Called when `loadData` has created all records again.
    virtual void onEventsLoaded() {}
    /// The player is on the event's map or in one of its levels.
    virtual bool isOpened(int /*eventId*/) const { return false; }

private:
    Ops _allOps;
    Ops _activeOps;
    LiveOpsPictures _pictures;
    bool _hasReachedMap = false; // since the game was started; before that, no event is joined
    Value _reminderRules;
    std::string _playerId; // id of the player to whom `_shownIntros` belongs
    std::set<int> _shownIntros;
    std::set<int>
        _joiningEventIds; // ids of the events for which the server has not answered yet whether the player has joined

    static bool isOfType(const LiveOpVO& op, std::string_view type) { return type.empty() || op.type == type; }
    void restoreUnseenPanels();
    void addEvent(const Ref<LiveOpVO>& op);
    void removeTimedOutEvents();
    bool canShowEndPanel(int eventId) const;
    void showTimeOutPanel(int eventId);
    void joinAllEvents();
    void onPicturesLoaded();
    bool canJoin(const LiveOpVO& op) const;
    void onEventJoined(int eventId);
    static void resetStageIfRequested(LiveOpVO& op);
    /// Opens a panel about an event, unless the event's pictures are missing. Then the panel is opened another time.
    template <class Panel>
    void openPanel(const Panel& panel, const LiveOpInit& init) const;
    bool isIntroPanelDue(const LiveOpVO& op) const;
    std::function<void()> startPanelOpener(const LiveOpVO& op) const;
    std::function<void()> failPanelOpener(const LiveOpVO& op) const;
    bool isEndPanelDue(const LiveOpVO& op) const;
    std::function<void()> winPanelOpener(const LiveOpVO& op, bool showsChest) const;
    int countDueReminders(const LiveOpVO& op) const;
};
