#pragma once

#include "base/Owner.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "events/GameEvent.h"
#include "model/attempt/ScoreMultiplier.h"

#include <cmath>

struct FrameEvent;
struct HelperEvent;

/// The clock of an attempt. It runs while the board is in play and the game is not paused: then the remaining seconds
/// are counted down, and the score's multiplier falls. Seconds that the player gets count at once, although the clock's
/// bar shows them only when they land.
class AttemptClock : public Owner {
public:
    /// The remaining seconds of an attempt without a time limit.
    static constexpr int INFINITY_TIME = 1'000'000'000;
    static void readTuning(const Value& data);

    explicit AttemptClock(EventSender& dispatcher);

    /// Sets the time limit. The clock does not run until the board is in play.
    void start(int seconds);
    bool isRunning() const;

    int secondsLeft() const { return static_cast<int>(std::ceil(_secondsLeft)); }
    int secondsPlayed() const { return static_cast<int>(_secondsPlayed); }

private:
    inline static Static<double> UNCOUNTED_SECONDS_AFTER_HELPER{
        0}; // after the use of a booster, this many seconds are not counted

    EventSender& _dispatcher;
    double _secondsLeft = INFINITY_TIME, _secondsPlayed = 0;
    double _countdownPauseSecondsLeft =
        0; // after the use of a booster: seconds until the time limit is counted down again
    bool _isBoardInPlay = false;
    bool _wasRunningInLastFrame = false;
    ScoreMultiplier _multiplier;

    void onFrame(const FrameEvent& frame);
    void countDown(double seconds);
    void addSeconds(int seconds);

    void onBoardStart() { _isBoardInPlay = true; }
    void onBoardStop() { _isBoardInPlay = false; }
    void onMakePair() { _multiplier.addMatch(); }
    void onActivateHelper(const HelperEvent& event);
    void onExtraTime(const GameEvent::ExtraTimeRequest& event) { addSeconds(event.seconds); }
};
