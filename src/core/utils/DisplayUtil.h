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

/// Functions that many views need: text fields, animations, colour filters and reactions to touches.
struct DisplayUtil : DeviceUtil {
    /// Returns a text field with the style's size, which can't be touched.
    static Ref<TextField> createTextFieldFromStyle(const TextStyle& style);
    /// Animates up to three dots after the text until the returned timer is stopped.
    static Timer loadingPoints(TextField& field);

    // ---- animations. `fade`, `shrink`, `jiggle` and `flicker` stop all other animations of the object.

    /// Fades the object out. Then disposes it or, without `destroy`, hides it and makes it opaque again.
    static Tween fade(DisplayObject& target, double duration = 0.3, bool destroy = true);
    static Tween shrink(DisplayObject& target, double duration = 0.3, bool destroy = true);
    struct Shake {
        std::function<void()> callBack = {}; // called at the end, but not if the animation is repeated
        double speed = 1;
        int steps = 3;          // how often the object swings or flickers
        bool toUp = false;      // the object is lifted first
        int repeat = -1;        // how often the whole animation is repeated; 1 or less: never
        double repeatDelay = 1; // in seconds
    };
    static Timeline jiggle(DisplayObject& target, const Shake& shake);
    static Timeline flicker(DisplayObject& target, const Shake& shake);
    static void playAndDispose(Clip& clip, std::function<void()> callBack = {});
    /// Resets position, pivot, scale, rotation and opacity.
    static void reset(DisplayObject& target);

    // ---- colour filters. Each replaces the object's current filter.

    static void greyOut(DisplayObject& target, double time = 0, double value = -1, double delay = 0,
                        std::function<void()> callBack = {});
    static void brightnessIn(DisplayObject& target, double time = 0, double value = 0.3, double delay = 0,
                             std::function<void()> callBack = {});
    static void contrast(DisplayObject& target, int value = -1);
    static void tint(DisplayObject& target, Color color = 0, double value = 1);
    static void clearFilter(DisplayObject& target) { target.setFilter(nullptr); }

    // ---- touches

    /// Callbacks for touches of an object. Each gets the position on the stage. A press counts under the same
    /// conditions as on a `Button`.
    struct TouchActions {
        using Action = std::function<void(Point)>;
        Action onPress = {};
        Action onRelease = {};
        Action onReleaseOutSide = {}; // called if the finger had moved away or the press did not count
        Action onMove = {};
        Action onRollOver = {};
        std::function<void()> onRollOut = {};
        bool noCanDo = false;                // `onRelease` is also called while a tooltip is shown
        int delay = 300;                     // the shortest time between presses of any objects, in milliseconds
        DisplayObject* viewObject = nullptr; // gets brighter and moves down a little while the object is pressed
        std::function<bool()> isEnable = {};
    };
    static void addTouchAction(DisplayObject& target, const TouchActions& actions, bool clearPreviousActions = true);
    static void clearTouchActions(DisplayObject& target);

    /// An arrow that moves to and fro in the direction in which it points.
    struct Arrow {
        double angle = 0; // in radians; 0 leaves the picture as it is
        double scale = 1;
        double duration = 0.3;           // duration of a movement in one direction, in seconds
        double displacement = 20;        // how far the arrow moves
        std::optional<Point> pivot = {}; // the point of the picture at `place`; if empty, the tip
        double delay = 0;                // seconds before the arrow starts to move
    };
    static Ref<Image> showArrow(Ref<Texture> texture, Point place, const Arrow& arrow);
    /// Scales a clip to the height of the stage if it is smaller, and centres it.
    static void fixAnimationPlace(DisplayObject& clip);

private:
    struct Press;
    inline static Static<int64_t> _lastClickTime{-1'000'000};

    static void onTouch(DisplayObject& target, const TouchActions& actions, Press& press,
                        const struct TouchEvent& event);
};
