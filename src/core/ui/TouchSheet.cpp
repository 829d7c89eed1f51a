#include "ui/TouchSheet.h"

#include "app/Application.h"
#include "display/Stage.h"
#include "time/Clock.h"
#include "touch/Touch.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"

namespace {

constexpr int64_t DOUBLE_TAP = 300;  // milliseconds
constexpr int64_t QUICK_PINCH = 400; // milliseconds
constexpr double QUICK_PINCH_STEPS = 20;
constexpr double THROW = 10;           // times the finger's last way
constexpr double GLIDE = 10, JUMP = 5; // from how far on the content glides, or jumps
constexpr double ZOOM_TIME = 0.3;
constexpr double END_DELAY = 0.5;
constexpr double LEAST_SIZE = 1.5; // of the stage

Point floored(Point point)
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
    if (!Application::exists())
        return;
    listen(Application::current(), WheelEvent::WHEEL, &TouchSheet::onWheel);
    listen(Application::current(), ApplicationEvent::DEACTIVATE, &TouchSheet::savePosition);
    listen(Application::current(), ApplicationEvent::ACTIVATE, &TouchSheet::restorePosition);
}

void TouchSheet::setContents(Ref<DisplayObject> contents)
{
    if (_contents)
        _contents->removeFromParent();
    _contents = std::move(contents);
    if (_contents)
        addChild(_contents);
}

void TouchSheet::setViewport(const Rect& viewport)
{
    _viewport = viewport;
    if (_isClipped)
        setClip(viewport);
    zoomOutAndReset();
}

bool TouchSheet::isMoving() const
{
    return _contents && Tweens::current().isMoving(*_contents);
}

Point TouchSheet::corner() const
{
    return {_contents->x() - _contents->pivotX() * _contents->scaleX(),
            _contents->y() - _contents->pivotY() * _contents->scaleY()};
}

/// Keeps the window covered; a side that had to be set never lies inside of it.
Rect TouchSheet::clamp(Rect bounds, double tolerance) const
{
    if (bounds.x > _viewport.x + tolerance)
        bounds.x = std::min(0.0, std::floor(_viewport.x + tolerance));
    if (bounds.right() < _viewport.right() - tolerance)
        bounds.x = std::min(0.0, std::floor(_viewport.right() - tolerance - bounds.width));
    if (bounds.y > _viewport.y + tolerance)
        bounds.y = std::min(0.0, std::floor(_viewport.y + tolerance));
    if (bounds.bottom() < _viewport.bottom() - tolerance)
        bounds.y = std::min(0.0, std::floor(_viewport.bottom() - tolerance - bounds.height));
    return bounds;
}

/// The largest and the least scale; the least sizes win.
void TouchSheet::clampZoom()
{
    DisplayObject& map = *_contents;
    const double stageWidth = AlignUtil::STAGE_WIDTH, stageHeight = AlignUtil::STAGE_HEIGHT;
    const double leastWidth = _viewport.width - 2 * scrollerTolerance - map.width() * zoomTolerance;
    const double leastHeight = _viewport.height - 2 * scrollerTolerance - map.height() * zoomTolerance;
    if (std::floor(map.height()) >= std::floor(map.width()) - 10) {
        map.setScaleX(std::min(map.scaleX(), 1 + zoomTolerance));
        if (map.width() < leastWidth)
            map.setWidth(leastWidth);
        if (map.width() < LEAST_SIZE * stageWidth)
            map.setWidth(LEAST_SIZE * stageWidth);
        map.setScaleY(map.scaleX());
        if (map.height() < leastHeight) {
            map.setHeight(leastHeight);
            map.setScaleX(map.scaleY());
        }
    } else {
        map.setScaleY(std::min(map.scaleY(), 1 + zoomTolerance));
        if (map.height() < leastHeight)
            map.setHeight(leastHeight);
        if (map.height() < LEAST_SIZE * stageHeight)
            map.setHeight(LEAST_SIZE * stageHeight);
        map.setScaleX(map.scaleY());
    }
    if (map.height() < stageHeight) {
        map.setHeight(stageHeight);
        map.setScaleX(map.scaleY());
    }
    if (map.width() < stageWidth) {
        map.setWidth(stageWidth);
        map.setScaleY(map.scaleX());
    }
    SCALE = map.scaleX();
}

void TouchSheet::placeCorner(Point corner)
{
    _contents->setPosition(corner.x + _contents->pivotX() * _contents->scaleX(),
                           corner.y + _contents->pivotY() * _contents->scaleY());
}

void TouchSheet::coverWindow()
{
    const Rect clamped = clamp(_contents->bounds(), scrollerTolerance);
    placeCorner({clamped.x, clamped.y});
}

void TouchSheet::change(Point position)
{
    if (ROUND_COORDINATES)
        AlignUtil::position(*_contents, _contents->x(), _contents->y());
    _position = position;
    send(Event::CHANGE);
}

void TouchSheet::onTouch(const TouchEvent& event)
{
    const auto touches = event.allOn(*this);
    if (!enabled || !_contents || touches.empty())
        return;
    if (touches.size() > 1) {
        _finger.reset();
        if (touches.size() == 2)
            pinch(*touches[0], *touches[1]);
        return;
    }
    const Touch& touch = *touches.front();
    if (touch.phase == Touch::Phase::BEGAN)
        press(touch);
    else if (touch.phase == Touch::Phase::MOVED)
        move(touch);
    else if (touch.phase == Touch::Phase::ENDED)
        release();
}

void TouchSheet::press(const Touch& touch)
{
    if (dragStart)
        dragStart();
    if (!_contents)
        return;
    if (isMoving()) {
        Tweens::current().stop(*_contents);
        coverWindow();
    }
    _pinch.reset();
    grab(touch);
    const int64_t now = Clock::current().now();
    const bool isDoubleTap = now - std::exchange(_lastPress, now) < DOUBLE_TAP;
    if (!DOUBLE_TAP_TO_ZOOM || lockZoom || !isDoubleTap)
        return;
    const bool isLargest = _contents->scaleX() == 1 + zoomTolerance;
    onZoom(isLargest ? -(1 + zoomTolerance - defaultZoom) : 0.4, _press, true);
}

/// From here the finger drags.
void TouchSheet::grab(const Touch& touch)
{
    _finger = touch.id;
    _press = touch.placeIn(*this);
    _dragOrigin.reset();
    _isDragging = false;
    _throw = {};
    _cornerAtPress = corner();
}

/// The content follows from where the finger has proved that it means to drag, so that nothing jumps.
void TouchSheet::move(const Touch& touch)
{
    if (_pinch)
        return;
    if (_finger != touch.id || isMoving())
        return grab(touch);
    const Point place = touch.placeIn(*this);
    if (!_press || (place - *_press).length() <= MIN_MOVE_DISTANCE)
        return;
    if (!_dragOrigin)
        _dragOrigin = place;
    _isDragging = _isDragging || (place - *_dragOrigin).length() > MIN_DRAG_DISTANCE;
    if (!_isDragging)
        return;
    _throw = place - touch.beforeIn(*this);
    const Point wanted = floored(_cornerAtPress + place - *_dragOrigin);
    const Rect clamped = clamp({wanted.x, wanted.y, _contents->width(), _contents->height()}, scrollerTolerance);
    placeCorner({clamped.x, clamped.y});
    _contents->setPosition(floored(_contents->position()));
    change({});
}

void TouchSheet::release()
{
    _finger.reset();
    if (std::exchange(_pinch, {}))
        return;
    Rect bounds = _contents->bounds();
    const Point thrown = std::exchange(_throw, {});
    if (thrown.length() > MIN_THROW_DISTANCE) {
        bounds.x += THROW * thrown.x;
        bounds.y += THROW * thrown.y;
    }
    const Rect clamped = clamp(bounds, scrollerTolerance);
    const Point target{clamped.x + _contents->pivotX() * _contents->scaleX(),
                       clamped.y + _contents->pivotY() * _contents->scaleY()};
    const Point way = target - _contents->position();
    if (way.length() > GLIDE)
        moveContents(target, THROW_INERTIA_DELAY);
    else if (std::abs(way.x) > JUMP || std::abs(way.y) > JUMP)
        _contents->setPosition(floored(target));
    callLaterOnce(_dragEndCall, dragEnd);
}

void TouchSheet::moveContents(Point place, double seconds)
{
    tween(*_contents, seconds, {.x = place.x, .y = place.y})
        .atStep([this] {
            if (ROUND_COORDINATES)
                AlignUtil::position(*_contents, _contents->x(), _contents->y());
        })
        .then([this] { change(_contents->position()); });
}

/// Each step of the fingers zooms by the same amount; a quick pinch by twenty at once.
void TouchSheet::pinch(const Touch& one, const Touch& other)
{
    if (lockZoom || isMoving())
        return;
    const int64_t now = Clock::current().now();
    if (one.phase == Touch::Phase::BEGAN || other.phase == Touch::Phase::BEGAN)
        _lastPress = now;
    const double distance = (one.place - other.place).length(), before = (one.before - other.before).length();
    const double step = distance == before ? 0 : distance > before ? FINGER_ZOOM_SENSITIVITY : -FINGER_ZOOM_SENSITIVITY;
    if (!_pinch)
        _pinch = (one.placeIn(*this) + other.placeIn(*this)) * 0.5;
    const bool isLifted = one.phase == Touch::Phase::ENDED || other.phase == Touch::Phase::ENDED;
    if (isLifted && now - _lastPress < QUICK_PINCH)
        onZoom(QUICK_PINCH_STEPS * step, _pinch, true);
    else
        onZoom(step, _pinch);
}

void TouchSheet::onWheel(const WheelEvent& event)
{
    if (!enabled || !stage() || !_contents || lockZoom || isMoving())
        return;
    const DisplayObject* under = stage()->hitTest(event.place);
    if (!under || !under->isInside(*this))
        return;
    _press.reset();
    onZoom(event.delta < 0 ? -0.03 : 0.03, fromGlobal(event.place));
}

void TouchSheet::onZoom(double direction, std::optional<Point> pos, bool tweened)
{
    if (!_contents)
        return;
    if (zoomStart)
        zoomStart();
    if (!_contents)
        return;
    const Point about = pos ? *pos : fromGlobal(AlignUtil::screenCenter());
    const Point pivot = floored(_contents->matrix().inverse() * about);
    _contents->setPivot(pivot.x, pivot.y);
    _contents->setPosition(about);
    const double oldScale = _contents->scaleX();
    _contents->setScale(oldScale * (1 + direction));
    clampZoom();
    coverWindow();
    _contents->setPosition(std::max(0.0, std::floor(_contents->x())), std::max(0.0, std::floor(_contents->y())));
    if (tweened)
        tweenFrom(*_contents, ZOOM_TIME, {.x = about.x, .y = about.y, .scale = oldScale}, Ease::cubicOut);
    change(about);
    callLaterOnce(_zoomEndCall, zoomEnd);
}

void TouchSheet::scroll(Point delta, bool tweened)
{
    if (!enabled || !_contents)
        return;
    Rect bounds = _contents->bounds();
    bounds.x += delta.x;
    bounds.y += delta.y;
    const Rect clamped = clamp(bounds, 2 * scrollerTolerance);
    const Point place{clamped.x + _contents->pivotX() * _contents->scaleX(),
                      clamped.y + _contents->pivotY() * _contents->scaleY()};
    if (tweened)
        return moveContents(place, ZOOM_TIME);
    _contents->setPosition(place);
    change(place);
}

void TouchSheet::zoomOutAndReset()
{
    if (!_contents)
        return;
    _contents->setPivot(0, 0);
    if (_contents->height() >= _contents->width()) {
        _contents->setWidth(_viewport.width);
        _contents->setScaleY(_contents->scaleX());
    } else {
        _contents->setHeight(_viewport.height);
        _contents->setScaleX(_contents->scaleY());
    }
    _contents->setPosition(0, 0);
    change({});
}

void TouchSheet::showAll(Point pos)
{
    if (!_contents)
        return;
    _contents->setPivot(0, 0);
    if (std::ceil(_contents->height()) > std::ceil(_contents->width())) {
        _contents->setWidth(_viewport.width);
        _contents->setScaleY(_contents->scaleX());
    } else {
        _contents->setHeight(_viewport.height);
        _contents->setScaleX(_contents->scaleY());
    }
    clampZoom();
    _contents->setPosition(0, 0);
    coverWindow();
    change(pos);
}

void TouchSheet::autoZoom(Point pos, bool tweened, double duration)
{
    if (!_contents)
        return;
    const MapPos old = getMapPos();
    zoomOutAndReset();
    if (!_contents)
        return;
    const Point middle{_viewport.width / 2, _viewport.height / 2};
    if (lockZoom)
        return scroll({middle.x - pos.x * _contents->scaleX(), middle.y - pos.y * _contents->scaleY()}, tweened);
    _contents->setPivot(pos.x, pos.y);
    _contents->setPosition(middle);
    _contents->setScale(defaultZoom);
    clampZoom();
    coverWindow();
    if (tweened)
        tweenFrom(*_contents, duration == -1 ? THROW_INERTIA_DELAY : duration,
                  {.x = std::trunc(old[0]),
                   .y = std::trunc(old[1]),
                   .pivotX = std::trunc(old[2]),
                   .pivotY = std::trunc(old[3]),
                   .width = std::trunc(old[4]),
                   .height = std::trunc(old[5])})
            .then([this, pos] { change(pos); });
    change(pos);
}

TouchSheet::MapPos TouchSheet::getMapPos() const
{
    return {_contents->x(),      _contents->y(),     _contents->pivotX(),
            _contents->pivotY(), _contents->width(), _contents->height()};
}

void TouchSheet::restoreByPos(const MapPos& values)
{
    _contents->setPivot(values[2], values[3]);
    _contents->setWidth(values[4]);
    _contents->setHeight(values[5]);
    _contents->setPosition(values[0], values[1]);
}

Point TouchSheet::scrollPos() const
{
    const Rect bounds = _contents->bounds();
    const Point room{bounds.width - _viewport.width, bounds.height - _viewport.height};
    return {room.x == 0 ? 0 : (_viewport.x - bounds.x) / room.x, room.y == 0 ? 0 : (_viewport.y - bounds.y) / room.y};
}

void TouchSheet::savePosition()
{
    if (_contents)
        _saved = getMapPos();
}

void TouchSheet::restorePosition()
{
    if (const auto saved = std::exchange(_saved, {}); saved && _contents)
        restoreByPos(*saved);
}

void TouchSheet::callLaterOnce(DelayedCall& call, const std::function<void()>& what)
{
    call.cancel();
    if (what)
        call = later(END_DELAY, what);
}

void TouchSheet::dispose()
{
    if (_contents)
        Tweens::current().stop(*_contents);
    Container::dispose();
    _contents = nullptr;
}
