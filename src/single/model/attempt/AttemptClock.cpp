/*
 * Advances the attempt's time on each stage frame and announces changes through the dispatcher.
 * Board events open and close the period in which time counts, and the pause state can suspend it.
 * A frame that counts first adds to the played time, then moves the multiplier, and last reduces
 * the remaining time by whatever the pause after a booster has not absorbed. Matches and extra
 * time arrive as events between frames and change the same fields directly.
 */
#include "model/attempt/AttemptClock.h"

#include "app/Window.h"
#include "display/Stage.h"
#include "events/BoardEvent.h"
#include "events/HelperEvent.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/attempt/GamePause.h"
#include "services/DataReaders.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{AttemptClock::readTuning};

void AttemptClock::readTuning(const Value& data)
{
    UNCOUNTED_SECONDS_AFTER_HELPER = data["PAUSE_TIME_FOR_X_SECONDS_WHEN_BOOSTER_USED"].number();
}

AttemptClock::AttemptClock(EventSender& dispatcher) : _dispatcher(dispatcher)
{
    listen(_dispatcher, BoardEvent::BOARD_START, &AttemptClock::onBoardStart);
    listen(_dispatcher, BoardEvent::BOARD_STOP, &AttemptClock::onBoardStop);
    listen(_dispatcher, GameEvent::MAKE_PAIR, &AttemptClock::onMakePair);
    listen(_dispatcher, GameEvent::CHECK_EXTRA_TIME, &AttemptClock::onExtraTime);
    listen(_dispatcher, HelperEvent::ACTIVATE_HELPER, &AttemptClock::onActivateHelper);
}

void AttemptClock::start(int seconds)
{
    _secondsLeft = seconds;
    // Both this and the flags below go back to zero, so frames count nothing until `BOARD_START`
    // arrives.
    _secondsPlayed = _countdownPauseSecondsLeft = 0;
    _isBoardInPlay = _wasRunningInLastFrame = false;
    _multiplier = {};
    listen(Stage::current(), FrameEvent::FRAME, &AttemptClock::onFrame);
}

bool AttemptClock::isRunning() const
{
    return GameModel::current().playing && _isBoardInPlay && !GamePause::isOn();
}

void AttemptClock::onFrame(const FrameEvent& frame)
{
    // Of a longer frame only this much counts, since the delay is not the player's fault.
    constexpr double MAX_COUNTED_FRAME_SECONDS = 0.5;
    const bool isOn = isRunning();
    Window::current().keepScreenOn(isOn);
    // `std::exchange` stores the new state and returns the old one, so an event goes out only when
    // the state changes. A clock that has not run yet therefore sends no `PAUSE_GAME`.
    if (std::exchange(_wasRunningInLastFrame, isOn) != isOn)
        _dispatcher.send(isOn ? GameEvent::RESUME_GAME : GameEvent::PAUSE_GAME);
    if (!isOn)
        return;
    const double seconds = std::min(frame.seconds, MAX_COUNTED_FRAME_SECONDS);
    _secondsPlayed += seconds;
    GameModel& game = GameModel::current();
    if (!game.isPOI()) {
        _multiplier.advance(seconds);
        game.multiplier = _multiplier.value();
    }
    // With 0.2 seconds of pause left, a frame of 0.5 seconds uses up the pause and counts down
    // 0.3. The pause also runs out in infinity time.
    const double given = std::min(_countdownPauseSecondsLeft, seconds);
    _countdownPauseSecondsLeft -= given;
    if (!game.isInfinityTime())
        countDown(seconds - given);
}

/// When no time is left, `BOARD_STABLE` is sent in each frame, until the level ends or the player is offered more time.
void AttemptClock::countDown(double seconds)
{
    // The event follows the rounded-up seconds: 10.3 to 9.9 changes 11 to 10 and is sent, 9.9 to
    // 9.4 stays at 10.
    const int before = secondsLeft();
    _secondsLeft = std::max(0.0, _secondsLeft - seconds);
    if (secondsLeft() != before)
        _dispatcher.send(GameEvent::REMAINING_TIME_CHANGED);
    if (_secondsLeft == 0)
        _dispatcher.send(BoardEvent::BOARD_STABLE);
}

void AttemptClock::addSeconds(int seconds)
{
    _secondsLeft = std::max(0.0, _secondsLeft + seconds);
    _dispatcher.send(GameEvent::ADDED_EXTRA_TIME, {.seconds = seconds});
    _dispatcher.send(GameEvent::REMAINING_TIME_CHANGED);
}

void AttemptClock::onActivateHelper(const HelperEvent& event)
{
    // This replaces the rest of an earlier pause and does not add to it.
    _countdownPauseSecondsLeft = UNCOUNTED_SECONDS_AFTER_HELPER;
    if (GameModel::current().isInfinityTime())
        return;
    const HelperVO* helper = HelpersModel::current().getHelper(event.helper);
    if (helper && helper->extraTime() > 0)
        addSeconds(helper->extraTime());
}
