#include "ui/TouchSheet.h"

#include "app/Application.h"
#include "display/Stage.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"

#include <algorithm>

namespace {

constexpr double MAX_DOUBLE_TAP_INTERVAL = 0.3; // in seconds
constexpr double MAX_QUICK_PINCH_TIME = 0.4;    // seconds; a shorter pinch zooms by `QUICK_PINCH_ZOOM_STEPS`
constexpr double QUICK_PINCH_ZOOM_STEPS = 20;
/// Two fingers zoom for as long as they move. If they rest between two touch events, only this many seconds count.
constexpr double MAX_PINCH_STEP_TIME = 2.0 / 60;
constexpr double THROW_DISTANCE_FACTOR = 10; // a released content scrolls on by the finger's speed times this
/// After a release, the content moves to its final position: with an animation if that is farther away than the first
/// distance, with a jump if it is farther than the second one, otherwise not at all.
constexpr double MIN_ANIMATED_CONTENT_MOVE = 10, MIN_CONTENT_MOVE = 5;
constexpr double ZOOM_DURATION = 0.3;              // seconds for a zoom by a double tap, or a scroll by the game
constexpr double GESTURE_END_CALLBACK_DELAY = 0.5; // seconds before `dragEnd` or `zoomEnd` is called
constexpr double MIN_CONTENT_TO_STAGE_RATIO = 1.5; // the longer side of the content, as a multiple of the stage's

Point roundDown(Point point)
{
    return {std::floor(point.x), std::floor(point.y)};
}

} // namespace

TouchSheet::TouchSheet(Ref<DisplayObject> contents, const Rect& viewport, int scrollerTolerance, double zoomTolerance,
                       bool clip)
    : scrollerTolerance(scrollerTolerance), zoomTolerance(zoomTolerance), _viewport(viewport), _isClipped(clip)
{
    setContents(std::move(contents));
    if (_isClipped)
        setClip(viewport);
    listen(*this, TouchEvent::TOUCH, &TouchSheet::onTouch);
    if (Application::exists())
        listen(Application::current(), WheelEvent::WHEEL, &TouchSheet::onWheel);
}

void TouchSheet::setContents(Ref<DisplayObject> contents)
{
    if (_contents)
        _contents->removeFromParent();
    _contents = std::move(contents);
    if (_contents)
        addChild(_contents);
}

void TouchSheet::setViewport(const Rect& viewport, std::optional<double> newDefaultZoom)
{
    const std::optional<MapPos> shown = _contents ? std::optional(getMapPos()) : std::nullopt;
    _viewport = viewport;
    defaultZoom = newDefaultZoom.value_or(defaultZoom);
    if (_isClipped)
        setClip(viewport);
    if (!shown)
        return;
    restoreByPos(*shown);
    onContentsChanged(_position);
}

/// The whole viewport can be touched, also where the content is transparent, so that it can be scrolled from there.
DisplayObject* TouchSheet::hitTest(Point local)
{
    DisplayObject* hit = Container::hitTest(local);
    const bool isWaiting = isVisible() && isTouchable() && _contents && _contents->isTouchable();
    return hit || !isWaiting || !_viewport.contains(local) ? hit : this;
}

Point TouchSheet::contentsTopLeft() const
{
    return {_contents->x() - _contents->pivotX() * _contents->scaleX(),
            _contents->y() - _contents->pivotY() * _contents->scaleY()};
}

/// Moves the bounds of the content so that they reach beyond the viewport's edges by no more than the tolerance allows.
Rect TouchSheet::clampBounds(Rect bounds, double tolerance) const
{
    if (bounds.x > _viewport.x + tolerance)
        bounds.x = std::min(_viewport.x, std::floor(_viewport.x + tolerance));
    if (bounds.right() < _viewport.right() - tolerance)
        bounds.x = std::min(_viewport.x, std::floor(_viewport.right() - tolerance - bounds.width));
    if (bounds.y > _viewport.y + tolerance)
        bounds.y = std::min(_viewport.y, std::floor(_viewport.y + tolerance));
    if (bounds.bottom() < _viewport.bottom() - tolerance)
        bounds.y = std::min(_viewport.y, std::floor(_viewport.bottom() - tolerance - bounds.height));
    return bounds;
}

/// The zoom at which the content just covers the viewport.
double TouchSheet::minZoom() const
{
    const Rect own = _contents->localBounds();
    return own.isEmpty() ? 1 : std::max(_viewport.width / own.width, _viewport.height / own.height);
}

/// Limits a zoom to 1 + `zoomTolerance`. But the content is always large enough to cover the stage and the viewport.
double TouchSheet::clampedZoom(double zoom) const
{
    const Rect own = _contents->localBounds();
    if (own.isEmpty())
        return zoom;
    const Point stage{AlignUtil::STAGE_WIDTH / own.width, AlignUtil::STAGE_HEIGHT / own.height};
    const double rim = 2 * scrollerTolerance, tolerated = zoom * zoomTolerance;
    const double leastHigh = (_viewport.height - rim) / own.height - tolerated,
                 leastWide = (_viewport.width - rim) / own.width - tolerated;
    const bool isHigh = std::floor(own.height * zoom) >= std::floor(own.width * zoom) - 10;
    return std::max({std::min(zoom, 1 + zoomTolerance), stage.x, stage.y, leastHigh,
                     MIN_CONTENT_TO_STAGE_RATIO * (isHigh ? stage.x : stage.y), isHigh ? leastWide : 0});
}

void TouchSheet::clampZoom()
{
    _contents->setScale(clampedZoom(_contents->scaleX()));
    SCALE = _contents->scaleX();
}

double TouchSheet::allowedDefaultZoom() const
{
    return lockZoom ? std::max(defaultZoom, minZoom()) : clampedZoom(defaultZoom);
}

void TouchSheet::setContentsTopLeft(Point corner)
{
    _contents->setPosition(corner.x + _contents->pivotX() * _contents->scaleX(),
                           corner.y + _contents->pivotY() * _contents->scaleY());
}

void TouchSheet::clampPosition()
{
    const Rect clamped = clampBounds(_contents->bounds(), scrollerTolerance);
    setContentsTopLeft({clamped.x, clamped.y});
}

void TouchSheet::onContentsChanged(Point position)
{
    if (ROUND_COORDINATES)
        AlignUtil::position(*_contents, _contents->x(), _contents->y());
    _position = position;
    send(Event::CHANGE);
}

void TouchSheet::onTouch(const TouchEvent& event)
{
    const auto touches = event.findTouches(*this);
    if (!enabled || !_contents || touches.empty())
        return;
    if (touches.size() > 1) {
        _dragTouchId.reset();
        if (touches.size() == 2)
            pinch(*touches[0], *touches[1]);
        return;
    }
    const Touch& touch = *touches.front();
    if (touch.phase == Touch::Phase::BEGAN)
        press(touch);
    else if (touch.phase == Touch::Phase::MOVED)
        drag(touch);
    else if (touch.phase == Touch::Phase::ENDED)
        release(touch);
}

void TouchSheet::press(const Touch& touch)
{
    if (dragStart)
        dragStart();
    if (!_contents)
        return;
    if (isMoving()) {
        Tweens::current().stop(*_contents);
        clampPosition();
    }
    _pinch.reset();
    startDrag(touch);
    const bool isDoubleTap =
        touch.time - std::exchange(_lastPressTime, touch.time) < MAX_DOUBLE_TAP_INTERVAL && isOnBackground(touch);
    if (!DOUBLE_TAP_TO_ZOOM || lockZoom || !isDoubleTap)
        return;
    const bool isLargest = _contents->scaleX() == 1 + zoomTolerance;
    onZoom(isLargest ? -(1 + zoomTolerance - defaultZoom) : 0.4, _pressPosition, true);
    _dragTouchId.reset(); // the next movement starts a new drag
}

/// False if the finger touches an object on the content that reacts to taps itself, such as a button.
bool TouchSheet::isOnBackground(const Touch& touch) const
{
    const auto ground = std::ranges::find(touch.path, _contents);
    return std::none_of(touch.path.begin(), ground == touch.path.end() ? touch.path.begin() : ground,
                        [](const auto& object) { return object->hasListener(TouchEvent::TOUCH); });
}

void TouchSheet::startDrag(const Touch& touch)
{
    _dragTouchId = touch.id;
    _pressPosition = touch.positionIn(*this);
    _dragOrigin.reset();
    _isDragging = false;
    _contentsTopLeftAtPress = contentsTopLeft();
}

/// Scrolls the content. The drag only starts after a certain distance, and the content moves from there on, so that it
/// doesn't jump.
void TouchSheet::drag(const Touch& touch)
{
    if (_pinch)
        return;
    if (_dragTouchId != touch.id || isMoving())
        return startDrag(touch);
    const Point place = touch.positionIn(*this);
    if (!_pressPosition || (place - *_pressPosition).length() <= MIN_MOVE_DISTANCE)
        return;
    if (!_dragOrigin)
        _dragOrigin = place;
    if (!_isDragging) {
        if ((place - *_dragOrigin).length() <= MIN_DRAG_DISTANCE)
            return;
        _isDragging = true;
        Touches::current().claimTouch(touch.id, *this);
    }
    _posSetByGame.reset();
    const Point wanted = roundDown(_contentsTopLeftAtPress + place - *_dragOrigin);
    const Rect clamped = clampBounds({wanted.x, wanted.y, _contents->width(), _contents->height()}, scrollerTolerance);
    setContentsTopLeft({clamped.x, clamped.y});
    _contents->setPosition(roundDown(_contents->position()));
    onContentsChanged({});
}

void TouchSheet::release(const Touch& touch)
{
    _dragTouchId.reset();
    if (std::exchange(_pinch, {}))
        return;
    Rect bounds = _contents->bounds();
    const Point speed = touch.speedIn(*this);
    if (std::exchange(_isDragging, false) && speed.length() > MIN_THROW_DISTANCE) {
        bounds.x += THROW_DISTANCE_FACTOR * speed.x;
        bounds.y += THROW_DISTANCE_FACTOR * speed.y;
    }
    const Rect clamped = clampBounds(bounds, scrollerTolerance);
    const Point target{clamped.x + _contents->pivotX() * _contents->scaleX(),
                       clamped.y + _contents->pivotY() * _contents->scaleY()};
    const Point distance = target - _contents->position();
    if (distance.length() > MIN_ANIMATED_CONTENT_MOVE)
        moveContents(target, THROW_INERTIA_DELAY);
    else if (std::abs(distance.x) > MIN_CONTENT_MOVE || std::abs(distance.y) > MIN_CONTENT_MOVE)
        _contents->setPosition(roundDown(target));
    scheduleEndCallback(_dragEndCall, dragEnd);
}

/// Stops the animation and the drag before the game moves the content itself.
void TouchSheet::stopMoving()
{
    Tweens::current().stop(*_contents);
    _dragTouchId.reset();
    _isDragging = false;
}

void TouchSheet::moveContents(Point place, double seconds)
{
    _moveTween = tween(*_contents, seconds, {.x = place.x, .y = place.y})
                     .atStep([this] {
                         if (ROUND_COORDINATES)
                             AlignUtil::position(*_contents, _contents->x(), _contents->y());
                     })
                     .then([this] { onContentsChanged(_contents->position()); });
}

/// Zooms by a fixed amount in each sixtieth of a second in which the fingers move, however fast they are. A quick pinch
/// zooms by `QUICK_PINCH_ZOOM_STEPS` such amounts when the fingers are lifted.
void TouchSheet::pinch(const Touch& one, const Touch& other)
{
    const double distance = (one.position - other.position).length(),
                 before = (one.previousPosition - other.previousPosition).length();
    if (distance != before)
        for (const Touch* touch : {&one, &other})
            Touches::current().claimTouch(touch->id, *this);
    const double now = std::max(one.time, other.time);
    if (one.phase == Touch::Phase::BEGAN || other.phase == Touch::Phase::BEGAN) {
        _lastPressTime = now;
        _pinch.reset();
    }
    if (lockZoom || isMoving())
        return;
    if (!_pinch)
        _pinch = {(one.positionIn(*this) + other.positionIn(*this)) * 0.5, before, now};
    const double seconds = std::min(now - std::exchange(_pinch->lastEventTime, now), MAX_PINCH_STEP_TIME);
    const auto stepFrom = [distance](double from) {
        return distance == from ? 0 : distance > from ? FINGER_ZOOM_SENSITIVITY : -FINGER_ZOOM_SENSITIVITY;
    };
    const bool isLifted = one.phase == Touch::Phase::ENDED || other.phase == Touch::Phase::ENDED;
    if (isLifted && now - _lastPressTime < MAX_QUICK_PINCH_TIME)
        onZoom(QUICK_PINCH_ZOOM_STEPS * stepFrom(_pinch->startDistance), _pinch->middle, true);
    else
        onZoom(60 * seconds * stepFrom(before), _pinch->middle);
}

void TouchSheet::onWheel(const WheelEvent& event)
{
    if (!enabled || !stage() || !_contents || lockZoom || isMoving())
        return;
    const DisplayObject* under = stage()->hitTest(event.position);
    if (!under || !under->isDescendantOf(*this))
        return;
    _pressPosition.reset();
    onZoom(event.delta < 0 ? -0.03 : 0.03, fromGlobal(event.position));
}

void TouchSheet::onZoom(double direction, std::optional<Point> pos, bool tweened)
{
    if (!_contents)
        return;
    if (zoomStart)
        zoomStart();
    if (!_contents)
        return;
    Tweens::current().stop(*_contents);
    _isDragging = false; // otherwise the content would scroll on after the finger is lifted
    _posSetByGame.reset();
    const Point about = pos ? *pos : fromGlobal(AlignUtil::screenCenter());
    const Point pivot = roundDown(_contents->matrix().inverse() * about);
    _contents->setPivot(pivot.x, pivot.y);
    _contents->setPosition(about);
    const double oldScale = _contents->scaleX();
    _contents->setScale(oldScale * (1 + direction));
    clampZoom();
    clampPosition();
    _contents->setPosition(std::max(0.0, std::floor(_contents->x())), std::max(0.0, std::floor(_contents->y())));
    if (tweened)
        _moveTween =
            tweenFrom(*_contents, ZOOM_DURATION, {.x = about.x, .y = about.y, .scale = oldScale}, Ease::cubicOut);
    onContentsChanged(about);
    scheduleEndCallback(_zoomEndCall, zoomEnd);
}

void TouchSheet::scroll(Point delta, bool tweened)
{
    if (!enabled || !_contents)
        return;
    stopMoving();
    _posSetByGame.reset();
    Rect bounds = _contents->bounds();
    bounds.x += delta.x;
    bounds.y += delta.y;
    const Rect clamped = clampBounds(bounds, 2 * scrollerTolerance);
    const Point place{clamped.x + _contents->pivotX() * _contents->scaleX(),
                      clamped.y + _contents->pivotY() * _contents->scaleY()};
    if (tweened)
        return moveContents(place, ZOOM_DURATION);
    _contents->setPosition(place);
    onContentsChanged(place);
}

void TouchSheet::zoomOutAndReset()
{
    if (!_contents)
        return;
    stopMoving();
    _posSetByGame.reset();
    _contents->setPivot(0, 0);
    _contents->setScale(minZoom());
    _contents->setPosition(0, 0);
    onContentsChanged({});
}

void TouchSheet::showAll(Point pos)
{
    if (!_contents)
        return;
    stopMoving();
    _posSetByGame.reset();
    _contents->setPivot(0, 0);
    _contents->setScale(minZoom());
    clampZoom();
    _contents->setPosition(0, 0);
    clampPosition();
    onContentsChanged(pos);
}

void TouchSheet::autoZoom(Point pos, bool tweened, double duration)
{
    if (!_contents)
        return;
    if (lockZoom) {
        zoomOutAndReset();
        return _contents ? scroll(_viewport.center() - _contents->matrix() * pos, tweened) : void();
    }
    const Point before = _contents->matrix() * pos;
    const double oldScale = _contents->scaleX();
    restoreByPos({pos, 1});
    if (tweened) // position and scale change together, so that the content covers the viewport all the time
        _moveTween = tweenFrom(*_contents, duration == -1 ? THROW_INERTIA_DELAY : duration,
                               {.x = before.x, .y = before.y, .scale = oldScale})
                         .then([this, pos] { onContentsChanged(pos); });
    onContentsChanged(pos);
}

TouchSheet::MapPos TouchSheet::getMapPos() const
{
    return _posSetByGame
               ? *_posSetByGame
               : MapPos{_contents->matrix().inverse() * _viewport.center(), _contents->scaleX() / defaultZoom, true};
}

void TouchSheet::restoreByPos(const MapPos& pos)
{
    stopMoving();
    _contents->setPivot(pos.center.x, pos.center.y);
    _contents->setPosition(_viewport.center());
    const double zoom = pos.zoom * defaultZoom;
    _contents->setScale(lockZoom ? std::max(zoom, minZoom()) : zoom);
    if (!lockZoom)
        clampZoom();
    _posSetByGame = {pos.center, _contents->scaleX() / defaultZoom, pos.isSetByPlayer};
    _position = pos.center;
    clampPosition();
}

Point TouchSheet::scrollPos() const
{
    const Rect bounds = _contents->bounds();
    const Point room{bounds.width - _viewport.width, bounds.height - _viewport.height};
    return {room.x == 0 ? 0 : (_viewport.x - bounds.x) / room.x, room.y == 0 ? 0 : (_viewport.y - bounds.y) / room.y};
}

void TouchSheet::scheduleEndCallback(DelayedCall& call, const std::function<void()>& what)
{
    call.cancel();
    if (what)
        call = later(GESTURE_END_CALLBACK_DELAY, what);
}

void TouchSheet::dispose()
{
    if (_contents)
        Tweens::current().stop(*_contents);
    Container::dispose();
    _contents = nullptr;
}
