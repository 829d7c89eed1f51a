#pragma once

#include "PriceMonitor.h"
#include "base/Owner.h"
#include "events/GameEvent.h"

#include <set>
#include <string_view>

struct HelperEvent;
struct ProductEvent;

/// Checks levels while they are played, and reports faults: time runs although the board is covered; the clock does not
/// show the time left; an attempt ends twice or without a visible reason; the player can't do anything but give up;
/// coins are spent without a result or without a visible price.
class LevelMonitor : public Owner {
public:
    LevelMonitor();
    ~LevelMonitor() override { removeCallbacks(); }

    /// Returns whether the center of the board takes taps.
    static bool isBoardTouchable();

    /// Checks the game's state. `seconds` is the time since the last call, at most a quarter of a second.
    void check(double seconds);
    /// Call it after coins were spent outside of a level, so that they are not reported.
    void acceptSpentCoins();
    /// A description of the first fault that was found, or "".
    const std::string& fault() const { return _fault; }

private:
    const PriceMonitor _priceMonitor;
    std::string _fault;
    int _attemptEndCount = 0; // how often the end of the current attempt was reported; more than once is a fault
    std::set<std::string_view> _openAlerts; // alerts that were open at the last check
    double _boardCoveredSeconds = 0;        // 0 while the board takes taps
    int _timeLeftWhenCovered = 0;           // the level's remaining time when the board was covered
    double _wrongClockSeconds = 0;          // seconds for which no text has shown the remaining time
    double _stuckSeconds = 0;               // seconds for which the player could do nothing
    int _coins = 0;
    int _expectedLivesPrice = 0; // coins that will be spent when the server has answered an order of lives
    std::string _boughtBooster;  // the booster that was bought and has not worked yet, or ""
    double _secondsSincePurchase = 0;

    void reportFault(const std::string& fault);
    void checkTime(double seconds);
    void checkClock(double seconds);
    void checkNotStuck(double seconds);
    void checkCoins(double seconds);
    void checkAlerts();

    void onStart();
    void onEnd(const GameEvent::AttemptEnd& event);
    void onBuyLives(const ProductEvent& event);
    void onActivateHelper(const HelperEvent& event);
    void onHelperUsed(const HelperEvent& event);
    bool wasAlertOpen(std::string_view alert) const { return _openAlerts.contains(alert); }
    bool isEndingJustified(const std::string& ending) const;
};
