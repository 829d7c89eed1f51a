/*
 * Moves a clipped content container against the scroll position. Drags, the glide after a release
 * and the wheel all go through `setScroll`, which keeps the range, moves the content, updates the
 * thumb and sends the event. A drag passes through three steps: the press stores its position, a
 * long enough move claims the touch, and later moves scroll.
 */
#include "touch/ScrollContainer.h"

#include "app/Application.h"
#include "display/Stage.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"

namespace {

constexpr double GLIDE_DISTANCE_PER_SPEED = 12; // the content glides on by the finger's speed times this
constexpr double GLIDE_SECONDS = 0.45;
constexpr double SCROLL_PER_WHEEL_STEP = 60;
constexpr double THUMB_MARGIN = 4;
constexpr double THUMB_VISIBLE_SECONDS = 0.6; // seconds from the last scrolling until the thumb fades out
constexpr double MIN_THUMB_LENGTH = 24;

} // namespace

ScrollContainer::ScrollContainer(double width, double height, Direction direction)
    : _size(width, height), _direction(direction), _content(addChild(make<Container>()))
{
    setClip(Rect{0, 0, width, height});
    listen(*this, TouchEvent::TOUCH, &ScrollContainer::onTouch);
    if (Application::exists())
        listen(Application::current(), WheelEvent::WHEEL, &ScrollContainer::onWheel);
}

double ScrollContainer::maxScroll() const
{
    const Rect content = _content->localBounds();
    const double end = _direction == Direction::VERTICAL ? content.bottom() : content.right();
    return std::max(0.0, end - visibleLength());
}

void ScrollContainer::setScroll(double scroll)
{
    scroll = std::clamp(scroll, 0.0, maxScroll());
    // `std::clamp` lets NaN through, and only NaN differs from itself. An unchanged position
    // returns here too, so listeners hear only of real changes.
    if (scroll == _scroll || scroll != scroll)
        return;
    _scroll = scroll;
    if (_direction == Direction::VERTICAL)
        _content->setY(-scroll);
    else
        _content->setX(-scroll);
    showThumb();
    send(Event::SCROLL);
}

void ScrollContainer::setThumb(Ref<DisplayObject> thumb)
{
    if (_thumb)
        _thumb->removeFromParent();
    _thumb = addChild(std::move(thumb));
    _thumb->setTouchable(false);
    _thumb->setAlpha(0);
}

void ScrollContainer::showThumb()
{
    if (!_thumb)
        return;
    const double page = visibleLength();
    // With 400 units visible of 1000, `maxScroll` is 600 and the thumb is 400 * 400 / 1000 = 160
    // long; at scroll 300 it lies at 240 * 300 / 600 = 120. The lower bound of 1 in the next line
    // prevents a division by zero when everything fits.
    const double length = std::max(MIN_THUMB_LENGTH, page * page / (page + maxScroll()));
    const double place = (page - length) * _scroll / std::max(1.0, maxScroll());
    if (_direction == Direction::VERTICAL) {
        _thumb->setHeight(length);
        _thumb->setPosition(_size.x - _thumb->width() - THUMB_MARGIN, place);
    } else {
        _thumb->setWidth(length);
        _thumb->setPosition(place, _size.y - _thumb->height() - THUMB_MARGIN);
    }
    _thumb->setAlpha(1);
    // A fade left from earlier scrolling would otherwise go on and hide the thumb too early.
    Tweens::current().stop(*_thumb);
    tween(*_thumb, 0.3, {.alpha = 0}).after(THUMB_VISIBLE_SECONDS);
}

DisplayObject* ScrollContainer::hitTest(Point local)
{
    if (DisplayObject* const hit = Container::hitTest(local))
        return hit;
    const bool isInside = Rect{0, 0, _size.x, _size.y}.contains(local);
    return isInside && isVisible() && isTouchable() ? this : nullptr; // so that a finger between two rows scrolls, too
}

void ScrollContainer::onTouch(const TouchEvent& event)
{
    const Touch* const touch = event.findTouch(*this);
    if (!touch)
        _isDragging = false;
    else if (touch->phase == Touch::Phase::BEGAN) {
        _glideTween.stop();
        _pressPosition = scrollCoordinate(touch->positionIn(*this));
    } else if (touch->phase == Touch::Phase::MOVED)
        drag(*touch);
    else if (touch->phase == Touch::Phase::ENDED)
        release(*touch);
}

void ScrollContainer::drag(const Touch& touch)
{
    const double place = scrollCoordinate(touch.positionIn(*this));
    if (!_isDragging) {
        if (std::abs(place - _pressPosition) < MIN_DRAG_DISTANCE || maxScroll() == 0)
            return;
        // From here on, the objects below this container lose the touch, so a button under the
        // finger is not triggered by the release. This move itself does not scroll; the next one
        // counts only from the previous position, so the content does not jump by the drag
        // distance.
        _isDragging = true;
        return Touches::current().claimTouch(touch.id, *this);
    }
    // The content follows the finger: if it goes from 300 to 290, the scroll position grows by 10.
    setScroll(_scroll + scrollCoordinate(touch.previousPositionIn(*this)) - place);
}

void ScrollContainer::release(const Touch& touch)
{
    const double speed = scrollCoordinate(touch.speedIn(*this));
    // The exchange comes first so that the drag ends even if the finger was too slow to glide.
    if (!std::exchange(_isDragging, false) || std::abs(speed) < 1)
        return;
    // A speed of -10 adds 120 to the scroll position. The target is clamped so that the curve
    // slows down towards the real end instead of being cut off there.
    const double target = std::clamp(_scroll - GLIDE_DISTANCE_PER_SPEED * speed, 0.0, maxScroll());
    _glideTween =
        tween<&ScrollContainer::scroll, &ScrollContainer::setScroll>(*this, GLIDE_SECONDS, target, Ease::cubicOut);
}

void ScrollContainer::onWheel(const WheelEvent& event)
{
    // The event comes from the application, not from a touched object, so the container must check
    // for itself that the pointer is over it.
    const DisplayObject* const under = stage() ? stage()->hitTest(event.position) : nullptr;
    if (under && under->isDescendantOf(*this))
        setScroll(_scroll - event.delta * SCROLL_PER_WHEEL_STEP);
}
