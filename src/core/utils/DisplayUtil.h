#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Filter.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "tween/Tween.h"
#include "utils/DeviceUtil.h"
#include "utils/TextStyle.h"

#include <functional>
#include <optional>

class Clip;
class Texture;
class Timer;

/// Small things that every view does: write a text, let something vanish or dance, colour it, react to a finger. (What
/// it knows of the device stands in `DeviceUtil`.)
struct DisplayUtil : DeviceUtil {
    /// Untouchable, with the style's box.
    static Ref<TextField> createTextFieldFromStyle(const TextStyle& style);
    /// Dots that come and go behind the text, until the timer is stopped.
    static Timer loadingPoints(TextField& field);

    // Effects. `fade`, `shrink`, `jiggle` and `flicker` stop whatever moves the object when they begin.

    /// Fades away; then it is disposed, or hidden and opaque again.
    static Tween fade(DisplayObject& target, double duration = 0.3, bool destroy = true);
    static Tween shrink(DisplayObject& target, double duration = 0.3, bool destroy = true);
    struct Shake {
        std::function<void()> callBack = {}; // after the only time
        double speed = 1;
        int steps = 3;
        bool toUp = false; // rises first
        int repeat = -1;   // further times
        double repeatDelay = 1;
    };
    static Timeline jiggle(DisplayObject& target, const Shake& shake);
    static Timeline flicker(DisplayObject& target, const Shake& shake);
    static void playAndDispose(Clip& clip, std::function<void()> callBack = {});
    /// As if it had just been made.
    static void reset(DisplayObject& target);

    // Colours; each takes the place of the object's filter.

    static void greyOut(DisplayObject& target, double time = 0, double value = -1, double delay = 0,
                        std::function<void()> callBack = {});
    static void brightnessIn(DisplayObject& target, double time = 0, double value = 0.3, double delay = 0,
                             std::function<void()> callBack = {});
    static void contrast(DisplayObject& target, int value = -1);
    static void tint(DisplayObject& target, Color color = 0, double value = 1);
    static void clearFilter(DisplayObject& target) { target.setFilter(nullptr); }

    // Touches.

    /// What happens when a finger plays with an object; each gets the place on the stage. Presses mean what they mean
    /// on a `Button`.
    struct TouchActions {
        using Action = std::function<void(Point)>;
        Action onPress = {};
        Action onRelease = {};
        Action onReleaseOutSide = {}; // the finger had moved away, or the press did not count
        Action onMove = {};
        Action onRollOver = {};
        std::function<void()> onRollOut = {};
        bool noCanDo = false;                // also while a tooltip shows
        int delay = 300;                     // milliseconds between two presses, on whatever object
        DisplayObject* viewObject = nullptr; // shows that it is pressed
        std::function<bool()> isEnable = {};
    };
    static void addTouchAction(DisplayObject& target, const TouchActions& actions, bool clearPreviousActions = true);
    static void clearTouchActions(DisplayObject& target);

    /// An arrow that bounces towards what it points at; the angle is in radians, 0 is up for one that stands.
    struct Arrow {
        double angle = 0;
        double scale = 1;
        double duration = 0.3;
        double displacement = 20;
        std::optional<Point> pivot = {};
        double delay = 0;
    };
    static Ref<Image> showArrow(Ref<Texture> texture, Point place, const Arrow& arrow);
    /// Fills the stage's height with a clip that is made for it.
    static void fixAnimationPlace(DisplayObject& clip);

private:
    struct Press;
    inline static Static<int64_t> _lastClickTime{-1'000'000};

    static void onTouch(DisplayObject& target, const TouchActions& actions, Press& press,
                        const struct TouchEvent& event);
};
