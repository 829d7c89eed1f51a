#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/vos/GameEndVO.h"
#include "time/Timer.h"

#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// Decides what the player sees when a map comes up, and in which order: chests, offers, the character's flight. Each
/// thing waits until the panel before it is closed, and is asked then whether it is due. The game just played decides
/// what flies and what is celebrated. All else follows from what is stored, so that it is also there after a new start.
/// How often offers come is told by the server, as a rule for each.
class AutoPopController : public Owner, public Current<AutoPopController> {
public:
    explicit AutoPopController(EventSender& dispatcher);

    /// The server's rules by name.
    void setRules(const Value& rules);

    void registerGameEndData(const GameEndVO& game);
    void clearGameEndData() { _game.reset(); }
    const std::optional<GameEndVO>& gameEndData() const { return _game; }
    /// The game just played has won the very first level.
    bool isFirstVictory() const;

    void showAutoPopElements();
    /// The story behind the last level does not wait for the curtain, nor does what was claimed before a new start.
    void showAutoPopElementsForce();
    /// Once nothing else is due or open, if the player is still on this screen: the next one tells it anyway.
    void showLast(std::function<void()> show);
    /// The same for a panel, which takes over the shade of the one before it.
    void showPanelLast(std::function<bool()> isDue, std::function<void()> show);
    /// Nor for so many seconds: it would hide what the player sees until then.
    void holdLast(double seconds);
    /// Before all else that is due, but not for so many seconds: it would hide what flies until then.
    void showAfter(double seconds, std::function<void()> show);
    /// Somebody is back on the map after a long time. He gets there what a new start would offer.
    void greet();
    void clearPendingEvents(bool checkMapAvailable = true);
    /// Also while something has its turn.
    bool hasEvents() const { return !_events.empty() || isTurnTaken(); }
    /// The player leaves the map for the first time.
    void clearJustLaunched() { _isLaunch = false; }

    /// What moves on the map holds a turn: until that is let go, or gone with its holder, nothing else comes and the
    /// screen takes no touches.
    using Turn = std::shared_ptr<const void>;
    Turn takeTurn();
    bool isTurnTaken() const { return !_turn.expired(); }

    /// Whether the offer's rule lets it show now. Asking counts: it may be shown once only.
    bool isTimeFor(const std::string& rule, bool needsLogin = false);

private:
    struct Rule {
        bool showAtLaunch = false;
        int showAfterGames = 0;
        int showFirstAfter = 0;
        std::vector<int> showAfterLevels = {};
        int showAfterMaxLevel = 0;
        int showEveryLevels = 0;
        double showChance = 1;
        bool showOncePerDay = false;

        bool isForLevel(int levelNo) const;
    };
    struct Entry {
        std::function<bool()> isDue; // asked when its turn comes
        std::function<void()> show;
    };
    static constexpr int STEP = 60; // milliseconds

    EventSender& _dispatcher;
    std::map<std::string, Rule> _rules;
    std::optional<GameEndVO> _game;
    std::deque<Entry> _events;
    std::deque<Entry> _last;
    std::weak_ptr<const void> _turn;
    double _heldUntil = 0; // by the clock
    Timer _step, _lastStep;
    bool _isLaunch = true;
    std::set<std::string> _launched; // judged already since the start

    template <class E>
    void add(EventType<E> type, E event = {})
    {
        addIf([] { return true; }, type, event);
    }
    template <class E>
    void addIf(std::function<bool()> isDue, EventType<E> type, E event = {})
    {
        _events.push_back({std::move(isDue), [this, type, event] { _dispatcher.send(type, event); }});
    }
    void step();
    void addLast(Entry entry);
    void stepLast();
    void showNextOfLast();
    bool isQuiet() const;
    void dropLast() { _last.clear(); }
    void addFirstLevel();
    void addSetLevel(const GameEndVO& game);
    void addLiveOpLevel(const GameEndVO& game);
    void addGameEnd(const GameEndVO& game);
    void addMissedLessons();
    void addUntold();
    void addOffers();
    void addNews();
    void addLiveOps();
    void addPassedFriend(const GameEndVO& game);
    void addFlight(const GameEndVO& game);
    void addCrossPromotion();
    bool isTimeForSubscription(const std::string& rule, const std::optional<GameEndVO>& game);
    bool isLaunchOf(const std::string& name);
    bool isDue(const std::string& name, const Rule& rule);
    static bool isFirstSinceVictory(const std::string& name);
    static bool isFirstToday(const std::string& name);
};
