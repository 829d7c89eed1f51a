/*
 * Creates, animates and recolours display objects and turns touches into actions. Fading,
 * shrinking, jiggling and flickering first stop the target's running tweens, so that two
 * animations don't compete for one property. The colour functions each set a new ColorFilter in
 * place of the present filter. For touches, a listener keeps a Press for its object and hands it
 * to onTouch, which picks the action by the phase of the touch.
 */
#include "utils/DisplayUtil.h"

#include "clip/Clip.h"
#include "display/ColorFilter.h"
#include "display/Image.h"
#include "managers/ToolTipManager.h"
#include "time/Clock.h"
#include "time/Timers.h"
#include "touch/Touch.h"
#include "tween/Tweens.h"
#include "ui/Button.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"

#include <memory>
#include <numbers>

namespace {

void stopTweensAndCenterPivot(DisplayObject& target)
{
    Tweens::current().stop(target);
    AlignUtil::pivotCenter(&target);
}

void hideOrDispose(DisplayObject& target, bool destroy)
{
    if (destroy)
        return target.dispose();
    // Full alpha is restored so that a faded object can be seen again once it is made visible.
    target.setAlpha(1);
    target.setVisible(false);
}

Timeline repeatShake(Timeline timeline, const DisplayUtil::Shake& shake)
{
    // `callBack` is used only for a shake that isn't repeated.
    if (shake.repeat > 1)
        timeline.repeat(shake.repeat, shake.repeatDelay);
    else if (shake.callBack)
        timeline.then(shake.callBack);
    return timeline;
}

Ref<ColorFilter> addColorFilter(DisplayObject& target)
{
    const Ref<ColorFilter> colors = make<ColorFilter>();
    target.setFilter(colors);
    return colors;
}

/// Gives the object a new colour filter and sets one of its values, animated if `time` is not 0.
void animateColorFilter(DisplayObject& target, void (ColorFilter::*set)(double), double from, double value, double time,
                        double delay, std::function<void()> callBack)
{
    const Ref<ColorFilter> colors = addColorFilter(target);
    // The lambda holds its own reference to the filter, so the filter lives as long as the tween
    // uses it.
    const auto show = [colors, set](double now) { (colors.get()->*set)(now); };
    // Time 0 sets the value at once; `delay` and `callBack` play no part then.
    if (time == 0)
        return show(value);
    // The start value has to show during the delay too, before the tween sets anything.
    show(from);
    Tween tween = Tweens::current().tween(target, show, time, from, value);
    tween.after(std::trunc(delay));
    if (callBack)
        tween.then(std::move(callBack));
}

} // namespace

Ref<TextField> DisplayUtil::createTextFieldFromStyle(const TextStyle& style)
{
    const Ref<TextField> field = make<TextField>(style.width, style.height);
    style.applyTo(*field);
    field->setTouchable(false);
    return field;
}

Timer DisplayUtil::loadingPoints(TextField& field)
{
    // The count is shared because `show` is copied for the timer, and the copy has to go on from
    // the first call. All points are removed and 1, 2, 3 or 0 added in turn: "Loading.",
    // "Loading..", "Loading...", "Loading".
    const auto show = [&field, points = std::make_shared<size_t>(0)] {
        std::string text = field.text();
        std::erase(text, '.');
        *points = (*points + 1) % 4;
        field.setText(text + std::string(*points, '.'));
    };
    show();
    return Timers::current().start(field, 200, 0, Call(field, show));
}

Tween DisplayUtil::fade(DisplayObject& target, double duration, bool destroy)
{
    Tweens::current().stop(target);
    return Tweens::current().tween(target, target, duration, {.alpha = 0}).then([&target, destroy] {
        hideOrDispose(target, destroy);
    });
}

Tween DisplayUtil::shrink(DisplayObject& target, double duration, bool destroy)
{
    stopTweensAndCenterPivot(target);
    return Tweens::current().tween(target, target, duration, {.scale = 0}, Ease::backIn).then([&target, destroy] {
        hideOrDispose(target, destroy);
    });
}

Timeline DisplayUtil::jiggle(DisplayObject& target, const Shake& shake)
{
    constexpr double SWING_ANGLE = std::numbers::pi / 20;
    stopTweensAndCenterPivot(target);
    Tweens& tweens = Tweens::current();
    Timeline timeline = tweens.timeline(target);
    // Read after the pivot has moved, because that can change the position. The last tween leads
    // back to these values.
    const double y = target.y(), rotation = target.rotation();
    if (shake.toUp)
        timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.y = y - 10}));
    // Each step swings to both sides of angle 0, not of the present rotation. At speed 1, three
    // steps take 0.6 seconds and the return 0.2; speed 2 halves both.
    for (int i = 0; i < shake.steps; ++i) {
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.rotation = -SWING_ANGLE}));
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.rotation = SWING_ANGLE}));
    }
    timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.y = y, .rotation = rotation}));
    return repeatShake(timeline, shake);
}

Timeline DisplayUtil::flicker(DisplayObject& target, const Shake& shake)
{
    stopTweensAndCenterPivot(target);
    Tweens& tweens = Tweens::current();
    Timeline timeline = tweens.timeline(target);
    const double alpha = target.alpha();
    for (int i = 0; i < shake.steps; ++i) {
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.alpha = 1}));
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.alpha = 0.2}));
    }
    timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.alpha = alpha}));
    return repeatShake(timeline, shake);
}

void DisplayUtil::playAndDispose(Clip& clip, std::function<void()> callBack)
{
    clip.setLooping(false);
    clip.addListener<ClipEvent>(ClipEvent::COMPLETE, clip, [&clip, callBack](const auto&) {
        // Disposing the clip may drop its last reference, and this listener with its captures. So
        // the clip is held and the callback copied first, and only the copy is used afterwards.
        const Ref<Clip> kept = &clip;
        const std::function<void()> call = callBack;
        clip.dispose();
        if (call)
            call();
    });
    clip.playFrom(1);
}

void DisplayUtil::reset(DisplayObject& target)
{
    target.setRotation(0);
    target.setScale(1);
    target.setPivot(0, 0);
    target.setPosition(0, 0);
    target.setAlpha(1);
}

void DisplayUtil::greyOut(DisplayObject& target, double time, double value, double delay,
                          std::function<void()> callBack)
{
    // Greying out runs from 0 to -1. Any other value starts at the grey end, so value 0 brings the
    // colours back.
    animateColorFilter(target, &ColorFilter::setSaturation, value == -1 ? 0 : -1, value, time, delay,
                       std::move(callBack));
}

void DisplayUtil::brightnessIn(DisplayObject& target, double time, double value, double delay,
                               std::function<void()> callBack)
{
    animateColorFilter(target, &ColorFilter::setBrightness, 0, value, time, delay, std::move(callBack));
}

void DisplayUtil::contrast(DisplayObject& target, int value)
{
    addColorFilter(target)->setContrast(value);
}
void DisplayUtil::tint(DisplayObject& target, Color color, double value)
{
    addColorFilter(target)->setTint(color, value);
}

/// The present touch of an object with touch actions.
struct DisplayUtil::Press {
    enum State { UP, OVER, DOWN };
    State state = UP;
    Point position;
    double startTime = 0; // in seconds

    void setState(State now, DisplayObject* view)
    {
        // The state is updated even without a view, as onTouch decides by it.
        const bool wasDown = std::exchange(state, now) == DOWN;
        if (!view || view->isDisposed())
            return;
        const ButtonEffects& effects = Button::DEFAULT_EFFECT;
        // The view moves only when it enters or leaves DOWN, so each shift is undone later: with
        // an effect of 2, y goes from 100 to 102 and back.
        if (wasDown != (now == DOWN))
            view->setY(view->y() + (wasDown ? -1 : 1) * *effects.down->vars->y);
        const double light = (now == DOWN ? effects.down : now == OVER ? effects.over : effects.up)->brightness;
        if (light == 0)
            view->setFilter(nullptr);
        else if (!view->filter() || dynamic_cast<ColorFilter*>(view->filter().get()))
            addColorFilter(*view)->setBrightness(light);
    }
};

void DisplayUtil::addTouchAction(DisplayObject& target, const TouchActions& actions, bool clearPreviousActions)
{
    if (clearPreviousActions)
        clearTouchActions(target);
    const auto press = std::make_shared<Press>();
    target.addListener<TouchEvent>(TouchEvent::TOUCH, target, [&target, actions, press](const TouchEvent& event) {
        const std::shared_ptr<Press> kept = press; // the action may call `clearTouchActions`
        // The actions are copied for the same reason; the copy lives until onTouch returns.
        onTouch(target, TouchActions(actions), *kept, event);
    });
}

void DisplayUtil::clearTouchActions(DisplayObject& target)
{
    target.removeListeners(TouchEvent::TOUCH);
}

/// The time since the last press counts for all objects together, so that two fingers can't press two objects at once.
void DisplayUtil::onTouch(DisplayObject& target, const TouchActions& actions, Press& press, const TouchEvent& event)
{
    if (actions.isEnable && !actions.isEnable())
        return;
    const Touch* touch = event.findTouch(target);
    if (!touch) {
        if (actions.onRollOut)
            actions.onRollOut();
        return press.setState(Press::UP, actions.viewObject);
    }
    const auto call = [place = touch->position](const TouchActions::Action& action) {
        if (action)
            action(place);
    };
    const double now = Clock::current().seconds();
    switch (touch->phase) {
    case Touch::Phase::BEGAN:
        // With a delay of 100, a press 100 after the last one is ignored and one at 101 can pass.
        // A refused press doesn't set DOWN, so its release goes to onReleaseOutSide.
        if (Clock::current().now() - _lastClickTime <= actions.delay || !Button::isPressable(target))
            return;
        _lastClickTime = Clock::current().now();
        press.position = touch->position;
        press.startTime = now;
        if (ToolTipManager::canDo())
            call(actions.onPress);
        // The object counts as pressed even if onPress was held back.
        return press.setState(Press::DOWN, actions.viewObject);
    case Touch::Phase::ENDED:
        if (press.state != Press::DOWN)
            return call(actions.onReleaseOutSide);
        // The view goes back before the action runs, since the action may dispose it.
        press.setState(Press::UP, actions.viewObject);
        // The press must have begun after the object's earliest valid time; it isn't enough that
        // it ends after it.
        if (target.earliestValidPressTime() < press.startTime && (actions.noCanDo || ToolTipManager::canDo()))
            call(actions.onRelease);
        return;
    case Touch::Phase::MOVED:
        call(actions.onMove);
        // A touch that wanders too far loses its press even if it comes back, so dragging ends in
        // onReleaseOutSide and not in onRelease.
        if (press.state == Press::DOWN && (touch->position - press.position).length() > TouchSheet::MIN_MOVE_DISTANCE)
            press.setState(Press::UP, actions.viewObject);
        return;
    case Touch::Phase::HOVER:
        call(actions.onRollOver);
        return press.setState(Press::OVER, actions.viewObject);
    case Touch::Phase::RESTING:
        return;
    }
}

Ref<Image> DisplayUtil::showArrow(Ref<Texture> texture, Point place, const Arrow& arrow)
{
    const Ref<Image> image = make<Image>(std::move(texture));
    const bool isLying = image->width() > image->height();
    // The tip is at the left middle of a wide image and at the bottom middle of a tall one: 80 by
    // 40 gives (0, 20), 40 by 80 gives (20, 80). It is measured before the image is scaled.
    const Point tip = isLying ? Point{0, image->height() / 2} : Point{image->width() / 2, image->height()};
    const Point pivot = arrow.pivot.value_or(tip);
    image->setPivot(pivot.x, pivot.y);
    image->setScale(arrow.scale);
    image->setRotation(arrow.angle);
    image->setPosition(place);
    image->setTouchable(false);
    constexpr double ARROW_FADE_IN_TIME = 0.3;
    Tweens::current().tweenFrom(*image, *image, ARROW_FADE_IN_TIME, {.alpha = 0});
    if (arrow.displacement != 0 && arrow.duration != 0) {
        const double sine = std::sin(arrow.angle), cosine = std::cos(arrow.angle);
        // The arrow backs away from its tip along its own axis: at angle 0, a positive
        // displacement moves a wide image right and a tall one up.
        const Point end = place + (isLying ? Point{cosine, sine} : Point{sine, -cosine}) * arrow.displacement;
        Tweens::current()
            .tween(*image, *image, arrow.duration, {.x = end.x, .y = end.y})
            .after(arrow.delay)
            .repeat(Tween::FOREVER)
            .alternatingDirection();
    }
    return image;
}

void DisplayUtil::fixAnimationPlace(DisplayObject& clip)
{
    // On a stage 700 high, an unscaled clip of 380 by 350 doubles to 760 by 700, while one that is
    // high enough keeps its size. Centring comes last because it depends on the new size.
    if (clip.height() < AlignUtil::STAGE_HEIGHT) {
        clip.setHeight(AlignUtil::STAGE_HEIGHT);
        clip.setScaleX(clip.scaleY());
    }
    AlignUtil::centerMiddle(AlignUtil::stageRect(), &clip);
}
