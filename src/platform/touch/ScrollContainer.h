#pragma once

#include "display/Container.h"
#include "tween/Tween.h"

struct Touch;
struct TouchEvent;
struct WheelEvent;

/// A container that scrolls its content in one direction, by a finger or the mouse wheel. Once a finger scrolls, the
/// button below the finger is no longer pressed.
class ScrollContainer : public Container {
public:
    enum class Direction { HORIZONTAL, VERTICAL };
    struct Event {
        static constexpr EventType<Event> SCROLL{"scroll"};
    };

    static constexpr double MIN_DRAG_DISTANCE = 17; // stage units; a finger that moves less is a tap

    ScrollContainer(double width, double height, Direction direction = Direction::VERTICAL);

    /// The scrolled content. Its size may change at any time.
    Container& content() const { return *_content; }

    /// The scroll position, from 0 to `maxScroll`. To scroll with an animation:
    /// `tween<&ScrollContainer::scroll, &ScrollContainer::setScroll>(*_list, 0.3, target)`.
    double scroll() const { return _scroll; }
    void setScroll(double scroll);
    double maxScroll() const;
    double visibleLength() const { return _direction == Direction::VERTICAL ? _size.y : _size.x; }

    /// Sets the scroll bar's thumb. It is stretched in proportion to the visible part, lies at the right or lower edge,
    /// and is only visible while the content moves.
    void setThumb(Ref<DisplayObject> thumb);

    /// The size of the container itself, whatever its content.
    Rect transformedBounds(const Matrix& space) const override { return space.boundsOf({0, 0, _size.x, _size.y}); }
    DisplayObject* hitTest(Point local) override;

private:
    const Point _size;
    const Direction _direction;
    const Ref<Container> _content;
    Ref<DisplayObject> _thumb;
    double _scroll = 0;
    bool _isDragging = false;
    double _pressPosition = 0;
    Tween _glideTween;

    double scrollCoordinate(Point point) const { return _direction == Direction::VERTICAL ? point.y : point.x; }
    void onTouch(const TouchEvent& event);
    void drag(const Touch& touch);
    void release(const Touch& touch);
    void onWheel(const WheelEvent& event);
    void showThumb();
};
