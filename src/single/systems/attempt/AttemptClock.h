#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "events/GameEvent.h"
#include "systems/attempt/ScoreMultiplier.h"

#include <cmath>

struct FrameEvent;
struct HelperEvent;

/// The time of an attempt, and the one place that decides whether it runs: while the board is in play and nothing
/// pauses the game. Then the seconds count down and the score's multiplier sinks. Seconds that the player gets are his
/// at once; bars show them as they land.
class AttemptClock : public Owner {
public:
    /// Seconds left where none are counted.
    static constexpr int INFINITY_TIME = 1'000'000'000;
    static void readTuning(const Value& data);

    explicit AttemptClock(EventSender& dispatcher);

    /// Stands still until the board is in play.
    void start(int seconds);
    bool isRunning() const;

    /// Those that have begun count.
    int secondsLeft() const { return static_cast<int>(std::ceil(_left)); }
    int secondsPlayed() const { return static_cast<int>(_played); }

private:
    inline static Static<double> BOOSTER_PAUSE{0}; // so many seconds are a present with each booster

    EventSender& _dispatcher;
    double _left = INFINITY_TIME, _played = 0;
    double _gift = 0; // seconds that pass without being counted down
    bool _isBoardInPlay = false;
    bool _wasRunning = false;
    ScoreMultiplier _multiplier;

    void onFrame(const FrameEvent& frame);
    void countDown(double seconds);
    void add(int seconds);

    void onBoardStart() { _isBoardInPlay = true; }
    void onBoardStop() { _isBoardInPlay = false; }
    void onMakePair() { _multiplier.addMatch(); }
    void onActivateHelper(const HelperEvent& event);
    void onExtraTime(const GameEvent::ExtraTime& event) { add(event.seconds); }
};
