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

/// Shows the time of an attempt. Seconds that fly in count there as they land. When time runs short it brings the clock
/// booster; at the end it turns what is left into coins.
class CountdownBar : public LevelBar {
public:
    /// Seconds left at which the clock booster comes.
    inline static Static<int> CLOCK_BOOSTER_APPEAR_TIME{30};
    static void readTuning(const Value& data);

    void dispose() override;

    /// Where the clock booster's button is, on the stage.
    Rect getHelperAsTutorialBubble() const;
    bool isClockOut() const { return !_isClockHidden; }

protected:
    /// Its places and styles begin with this name.
    CountdownBar(EventSender& dispatcher, std::string name);

    const std::string name;
    Ref<TextField> txtTime;
    bool isInfinityTime = false;
    int appearTime = 0; // as CLOCK_BOOSTER_APPEAR_TIME, unless the attempt is very short

    void setupListeners() override;

    // The countdown.

    /// For a new attempt.
    void prepare();
    void refresh();
    virtual void showTime(int seconds);
    virtual void onClockShown() {}

    // The end.

    Ref<Clip> endClip;
    Ref<TextField> txtAwardCoins;
    std::function<void()> levelEnd; // goes on with it, once

    /// Nothing can be touched while the clip plays.
    void block();
    void continueLevelEnd();
    void removeEndClip();
    /// So many, and how a subscription multiplies them.
    void showCoins(double coins);
    /// As the clip of the end plays on.
    double secondsUntil(int frame) const;
    /// Calls in each frame of the clip, from one to another, with the part of the way.
    void count(int fromFrame, int toFrame, const std::function<void(double part)>& show);
    /// The seconds run out between these frames of the clip.
    void countSecondsDown(int fromFrame, int toFrame);

private:
    const Ref<Button> _clockButton;
    bool _isClockHidden = true;
    int _flying = 0; // seconds that are the player's already
    Ref<Quad> _blocker;

    void onTimeChanged();
    void onActivateHelper(const HelperEvent& event);
    void onExtraTime(const GameEvent::ExtraTime& event);
    void flySeconds(int seconds, Point from, double delay);
    void landSeconds(int seconds);

    void onClockClick();
    void slideClock(bool isIn);
    void dismissClock();
};
