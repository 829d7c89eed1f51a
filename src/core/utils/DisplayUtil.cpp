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

#include <numbers>

namespace {

/// Ends what moved the object, and turns it about its middle from here on.
void beginEffect(DisplayObject& target)
{
    Tweens::current().stop(target);
    AlignUtil::pivotCenter(&target);
}

void vanish(DisplayObject& target, bool destroy)
{
    if (destroy)
        return target.dispose();
    target.setAlpha(1);
    target.setVisible(false);
}

Timeline repeated(Timeline timeline, const DisplayUtil::Shake& shake)
{
    if (shake.repeat > 1)
        timeline.repeat(shake.repeat, shake.repeatDelay);
    else if (shake.callBack)
        timeline.then(shake.callBack);
    return timeline;
}

Ref<ColorFilter> newColors(DisplayObject& target)
{
    const Ref<ColorFilter> colors = make<ColorFilter>();
    target.setFilter(colors);
    return colors;
}

/// Sets a number of a new colour filter, at once or little by little.
void changeColors(DisplayObject& target, void (ColorFilter::*set)(double), double from, double value, double time,
                  double delay, std::function<void()> callBack)
{
    const Ref<ColorFilter> colors = newColors(target);
    const auto show = [colors, set](double now) { (colors.get()->*set)(now); };
    if (time == 0)
        return show(value);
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
        vanish(target, destroy);
    });
}

Tween DisplayUtil::shrink(DisplayObject& target, double duration, bool destroy)
{
    beginEffect(target);
    return Tweens::current().tween(target, target, duration, {.scale = 0}, Ease::backIn).then([&target, destroy] {
        vanish(target, destroy);
    });
}

Timeline DisplayUtil::jiggle(DisplayObject& target, const Shake& shake)
{
    constexpr double SWING = std::numbers::pi / 20;
    beginEffect(target);
    Tweens& tweens = Tweens::current();
    Timeline timeline = tweens.timeline(target);
    const double y = target.y(), rotation = target.rotation();
    if (shake.toUp)
        timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.y = y - 10}));
    for (int i = 0; i < shake.steps; ++i) {
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.rotation = -SWING}));
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.rotation = SWING}));
    }
    timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.y = y, .rotation = rotation}));
    return repeated(timeline, shake);
}

Timeline DisplayUtil::flicker(DisplayObject& target, const Shake& shake)
{
    beginEffect(target);
    Tweens& tweens = Tweens::current();
    Timeline timeline = tweens.timeline(target);
    const double alpha = target.alpha();
    for (int i = 0; i < shake.steps; ++i) {
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.alpha = 1}));
        timeline.add(tweens.tween(target, target, 0.1 / shake.speed, {.alpha = 0.2}));
    }
    timeline.add(tweens.tween(target, target, 0.2 / shake.speed, {.alpha = alpha}));
    return repeated(timeline, shake);
}

void DisplayUtil::playAndDispose(Clip& clip, std::function<void()> callBack)
{
    clip.setLooping(false);
    clip.addListener<ClipEvent>(ClipEvent::COMPLETE, clip, [&clip, callBack](const auto&) {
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
    changeColors(target, &ColorFilter::setSaturation, value == -1 ? 0 : -1, value, time, delay, std::move(callBack));
}

void DisplayUtil::brightnessIn(DisplayObject& target, double time, double value, double delay,
                               std::function<void()> callBack)
{
    changeColors(target, &ColorFilter::setBrightness, 0, value, time, delay, std::move(callBack));
}

void DisplayUtil::contrast(DisplayObject& target, int value)
{
    newColors(target)->setContrast(value);
}
void DisplayUtil::tint(DisplayObject& target, Color color, double value)
{
    newColors(target)->setTint(color, value);
}

void DisplayUtil::addTouchAction(DisplayObject& target, const TouchActions& actions, bool clearPreviousActions)
{
    if (clearPreviousActions)
        clearTouchActions(target);
    target.addListener<TouchEvent>(TouchEvent::TOUCH, target, [&target, actions](const TouchEvent& event) {
        onTouch(target, TouchActions(actions), event); // a copy: an action may clear them
    });
}

void DisplayUtil::clearTouchActions(DisplayObject& target)
{
    target.removeListeners(TouchEvent::TOUCH);
}

/// Presses count for all objects together: a second tap within the pause is none, wherever it falls.
void DisplayUtil::onTouch(DisplayObject& target, const TouchActions& actions, const TouchEvent& event)
{
    if (actions.isEnable && !actions.isEnable())
        return;
    const Touch* touch = event.on(target);
    if (!touch) {
        if (actions.onRollOut)
            actions.onRollOut();
        return applyEffect(Look::UP, actions.viewObject);
    }
    const auto call = [place = touch->place](const TouchActions::Action& action) {
        if (action)
            action(place);
    };
    switch (touch->phase) {
    case Touch::Phase::BEGAN:
        if (Clock::current().now() - _lastClickTime <= actions.delay)
            return;
        _touchPos = touch->place;
        _lastClickTime = Clock::current().now();
        if (ToolTipManager::canDo())
            call(actions.onPress);
        if (*_currentState != Look::DOWN)
            applyEffect(Look::DOWN, actions.viewObject);
        return;
    case Touch::Phase::ENDED:
        if (*_currentState != Look::DOWN)
            return call(actions.onReleaseOutSide);
        applyEffect(Look::UP, actions.viewObject);
        if (actions.noCanDo || ToolTipManager::canDo())
            call(actions.onRelease);
        return;
    case Touch::Phase::MOVED:
        call(actions.onMove);
        if (*_currentState == Look::DOWN && (touch->place - *_touchPos).length() > TouchSheet::MIN_MOVE_DISTANCE)
            applyEffect(Look::UP, actions.viewObject);
        return;
    case Touch::Phase::HOVER:
        call(actions.onRollOver);
        return applyEffect(Look::OVER, actions.viewObject);
    case Touch::Phase::RESTING:
        return;
    }
}

void DisplayUtil::applyEffect(Look look, DisplayObject* view)
{
    _currentState = look;
    if (!view || view->isDisposed())
        return;
    const ButtonEffects& effects = Button::DEFAULT_EFFECT;
    const ButtonEffect& effect = *(look == Look::DOWN ? effects.down : look == Look::OVER ? effects.over : effects.up);
    if (effect.brightness == 0)
        view->setFilter(nullptr);
    else if (!view->filter() || dynamic_cast<ColorFilter*>(view->filter().get()))
        newColors(*view)->setBrightness(effect.brightness);
}

Ref<Image> DisplayUtil::showArrow(Ref<Texture> texture, Point place, const Arrow& arrow)
{
    const Ref<Image> image = make<Image>(std::move(texture));
    const bool isLying = image->width() > image->height();
    const Point tip = isLying ? Point{0, image->height() / 2} : Point{image->width() / 2, image->height()};
    const Point pivot = arrow.pivot.value_or(tip);
    image->setPivot(pivot.x, pivot.y);
    image->setScale(arrow.scale);
    image->setRotation(arrow.angle);
    image->setPosition(place);
    image->setTouchable(false);
    if (arrow.displacement != 0 && arrow.duration != 0) {
        const double sine = std::sin(arrow.angle), cosine = std::cos(arrow.angle);
        const Point end = place + (isLying ? Point{cosine, sine} : Point{sine, -cosine}) * arrow.displacement;
        Tweens::current()
            .tween(*image, *image, arrow.duration, {.x = end.x, .y = end.y})
            .after(arrow.delay)
            .repeat(Tween::FOREVER)
            .returning();
    }
    return image;
}

void DisplayUtil::fixAnimationPlace(DisplayObject& clip)
{
    if (clip.height() < AlignUtil::STAGE_HEIGHT) {
        clip.setHeight(AlignUtil::STAGE_HEIGHT);
        clip.setScaleX(clip.scaleY());
    }
    AlignUtil::centerMiddle(AlignUtil::stageRect(), &clip);
}
