#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"
#include "model/vos/GameEndVO.h"
#include "time/Timer.h"

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

/// Decides what the player sees when the map comes up, and in which order: chests, offers, the character's flight. Each
/// thing waits until the panel before it is closed. How often offers come is told by the server, as a rule for each.
class AutoPopController : public Owner, public Current<AutoPopController> {
public:
    explicit AutoPopController(EventSender& dispatcher);

    /// The server's rules by name.
    void setRules(const Value& rules);

    void registerGameEndData(const GameEndVO& game) { _game = game; }
    void clearGameEndData() { _game.reset(); }
    const std::optional<GameEndVO>& gameEndData() const { return _game; }

    void showAutoPopElements();
    /// The story behind the last level does not wait.
    void showAutoPopElementsForce();
    /// Once nothing else is due or open, if the player is still on this screen: the next one tells it anyway.
    void showLast(std::function<void()> show);
    /// Somebody is back on the map after a long time. He gets there what a new start would offer.
    void greet();
    void forceExecutePendingEvents();
    void clearPendingEvents(bool checkMapAvailable = true);
    bool hasEvents() const { return !_events.empty(); }
    /// The player leaves the map for the first time.
    void clearJustLaunched() { _isLaunch = false; }

    /// Whether the offer's rule lets it show now. Asking counts: it may be shown once only.
    bool isTimeFor(const std::string& rule, int levelNo = 0, bool needsLogin = false);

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
    };
    static constexpr int STEP = 60; // milliseconds

    EventSender& _dispatcher;
    std::map<std::string, Rule> _rules;
    std::optional<GameEndVO> _game;
    std::deque<std::function<void()>> _events, _last;
    Timer _step, _lastStep;
    bool _isLaunch = true;
    std::set<std::string> _launched; // judged already since the start

    template <class E>
    void add(EventType<E> type, E event = {})
    {
        _events.push_back([this, type, event] { _dispatcher.send(type, event); });
    }
    void step();
    void stepLast();
    void dropLast() { _last.clear(); }
    bool isFirstVictory() const;
    void addFirstLevel();
    void addSetLevel(const GameEndVO& game);
    void addLiveOpLevel(const GameEndVO& game);
    void addGameEnd(const GameEndVO& game);
    void addOffers(int levelNo);
    void addPassedFriend(int levelNo);
    void addFlight(const GameEndVO& game);
    void addCrossPromotion();
    bool isTimeForSubscription(const std::string& rule, int levelNo);
    bool isLaunchOf(const std::string& name);
    bool isDue(const std::string& name, const Rule& rule, int levelNo);
    static bool isFirstToday(const std::string& name);
};
