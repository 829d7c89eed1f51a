#pragma once

#include "base/Static.h"
#include "clip/Clip.h"
#include "display/Quad.h"
#include "events/HelperEvent.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "view/bars/LevelBar.h"

#include <functional>
#include <string>

/// The remaining time of an attempt. Seconds that the player wins fly to this bar and are added when they land. When
/// little time is left, the bar offers the clock booster. After a victory it turns the remaining seconds into coins.
class CountdownBar : public LevelBar {
public:
    /// The clock booster appears when this many seconds are left.
    inline static Static<int> CLOCK_BOOSTER_APPEAR_TIME{30};
    static void readTuning(const Value& data);

    void dispose() override;

    /// The clock booster's button in stage coordinates, for a tutorial to highlight.
    Rect getHelperAsTutorialBubble() const;
    bool isClockButtonVisible() const { return !_isClockButtonHidden; }

protected:
    /// `name` is the first part of the bar's keys in the layout.
    CountdownBar(EventSender& dispatcher, std::string name);

    const std::string name;
    Ref<TextField> txtTime;
    bool isInfinityTime = false;
    /// `CLOCK_BOOSTER_APPEAR_TIME` for this attempt: fewer seconds than usual if the attempt is very short.
    int secondsLeftWhenClockButtonAppears = 0;

    void setupListeners() override;

    /// Called at the start of each attempt.
    void resetCountdown();
    void updateTimeLeft();
    virtual void showTimeLeft(int seconds);
    virtual void onClockButtonShown() {}

    Ref<Clip> levelEndClip;
    Ref<TextField> txtAwardCoins;
    /// Called once the player has seen the reward, to continue the end of the level.
    std::function<void()> levelEndCallback;

    /// Covers the stage, so that nothing can be touched while the clip plays.
    void blockTouches();
    void finishLevelEndAnimation();
    void removeLevelEndClip();
    /// Shows the won coins, and the factor by which a subscription multiplies them.
    void showWonCoins(double coins);
    double secondsUntilFrame(int frame) const;
    /// Calls `show` in each frame while `levelEndClip` plays from `fromFrame` to `toFrame`, with a number that grows
    /// from 0 to 1.
    void animateDuringClip(int fromFrame, int toFrame, const std::function<void(double progress)>& show);
    /// Counts the remaining seconds down to 0 while `levelEndClip` plays from `fromFrame` to `toFrame`.
    void countSecondsDown(int fromFrame, int toFrame);

private:
    const Ref<Button> _clockButton;
    bool _isClockButtonHidden = true;
    int _bonusSecondsInFlight = 0; // won seconds that are not part of the shown time yet
    Ref<Quad> _touchBlocker;

    void onTimeChanged();
    void onActivateHelper(const HelperEvent& event);
    void onExtraTime(const GameEvent::ExtraTimeRequest& event);
    void animateSecondsToTimer(int seconds, Point from, double delay);
    void onBonusSecondsLanded(int seconds);

    void onClockButtonClick();
    void slideClockButton(bool isIn);
    void removeClockButton();
};
