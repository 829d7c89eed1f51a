#pragma once

#include "base/Owner.h"
#include "controller/PlayState.h"
#include "model/LiveOpsPictures.h"
#include "model/vos/LiveOpVO.h"

#include <functional>
#include <set>
#include <string>
#include <vector>

struct LiveOpInit;

/// All live events that the player can join or has joined. Whoever comes to the map joins them all by itself; from then
/// on their time runs. What a player does not see in time is told later: each event's end has a panel of its own.
///
/// A load makes all records anew. So whoever wants to keep one keeps its `event_id`.
class LiveOpsCalendar : public Owner {
public:
    using Ops = std::vector<Ref<LiveOpVO>>;

    explicit LiveOpsCalendar(EventSender& dispatcher);

    void loadGameData(const Value& gameData) { _reminders = gameData["SHOW_EVENT_INTRO_PANEL_AFTER_STARTED"]; }
    /// From the server or the device: whatever has a list `liveOps`.
    void loadData(const Value& source);
    /// Puts all on the device.
    void updateSO() const;

    /// In any state.
    Ops getOpsByType(std::string_view type) const;
    /// Those that can be played or joined, and shown; of all types if none is told.
    Ops getActiveOpsByType(std::string_view type = "") const;
    /// Those of which something is still to be told.
    Ops getInactiveOpsByType(std::string_view type = "") const;
    /// None when there is no such event.
    LiveOpVO* getOpByEventId(int eventId) const;
    static int numLevelsLeft(const LiveOpVO& op) { return op.levelsNo() - op.maxCompletedLevel(); }

    /// What is left, rather less than more: "2 days", "36 hours", "59:59".
    static std::string formatTime(int64_t seconds);

    /// Joins the event; the server agrees or not.
    void liveOpsStartEvent(int eventId);
    /// Tells the server that it is over for the player. With `postpone` he will read of it on the map.
    void liveOpsAckEvent(int eventId, bool postpone = false);
    void liveOpsStartLevel(int eventId, int eventStep) const;
    void liveOpsSaveData(int eventId, int eventStep, bool isWon, bool isFuuu) const;
    /// Reports the event's "start" or "end".
    void sendStat(int eventId, const std::string& action, const Value& completed = {}) const;

    /// He joins what the server tells of from now on.
    void onPlayerHere() { _isPlayerHere = true; }
    /// The player comes to the map: ends what has run out, then joins what is new.
    void checkEventProgress();
    /// Opens what is to be told of the events, one call for each panel, in their order. A victory tells what was in its
    /// chest, unless the player opens that before.
    std::vector<std::function<void()>> getStartEvents(bool opensChest = false) const;
    /// On the map, where the player is. Once nothing else is to be told.
    void introduce(int eventId) const;
    /// The panel of its start, in this run.
    bool wasShown(int eventId) const { return _shown.contains(eventId); }
    void setIntroWasShown(int eventId);

protected:
    EventSender& dispatcher;

    PlayState::Event statOf(const LiveOpVO& op) const;
    /// Which events run may have changed.
    void updateActiveOps();
    /// Unless the player has seen it.
    void openFailPanel(const LiveOpVO& op) const;
    /// All records are new.
    virtual void onLoaded() {}
    /// The player is on its map, or in one of its levels.
    virtual bool isOpened(int /*eventId*/) const { return false; }

private:
    Ops _ops;
    Ops _active;
    LiveOpsPictures _pictures;
    bool _isPlayerHere = false; // on the map or beyond
    Value _reminders;
    std::string _player; // whose events they are
    std::set<int> _shown;
    std::set<int> _joining; // asked for, not answered

    static bool isOfType(const LiveOpVO& op, std::string_view type) { return type.empty() || op.type == type; }
    void recallUntold();
    void add(const Ref<LiveOpVO>& op);
    void tick();
    bool canTellEnd(int eventId) const;
    void endTime(int eventId);
    void joinAll();
    void onPictures();
    bool canJoin(const LiveOpVO& op) const;
    void onJoined(int eventId);
    static void resetStages(LiveOpVO& op);
    /// One whose pictures are missing comes another time.
    template <class Panel>
    void openPanel(const Panel& panel, const LiveOpInit& init) const;
    bool isIntroductionDue(const LiveOpVO& op) const;
    std::function<void()> startPanelOf(const LiveOpVO& op) const;
    std::function<void()> failPanelOf(const LiveOpVO& op) const;
    bool isFarewellDue(const LiveOpVO& op) const;
    std::function<void()> winPanelOf(const LiveOpVO& op, bool showsChest) const;
    int countReminders(const LiveOpVO& op) const;
};
