#pragma once

#include "display/Container.h"
#include "tween/Tween.h"

struct Touch;
struct TouchEvent;
struct WheelEvent;

/// A window on content that is longer than it, moved along one direction by a finger or the wheel. It stops dead at
/// both ends. A finger that scrolls is taken away from what it came down on, so that no button in it is pressed.
class ScrollContainer : public Container {
public:
    enum class Direction { ACROSS, DOWN };
    struct Event {
        static constexpr EventType<Event> SCROLL{"scroll"}; // the content has moved
    };

    static constexpr double LEAST_DRAG = 17; // units; a finger that moves less only presses

    ScrollContainer(double width, double height, Direction direction = Direction::DOWN);

    /// What is scrolled. It may grow and shrink at any time.
    Container& content() const { return *_content; }

    /// How far the content has moved, from 0 to `largestScroll`. To glide there:
    /// `tween<&ScrollContainer::scroll, &ScrollContainer::setScroll>(*_list, 0.3, target)`.
    double scroll() const { return _scroll; }
    void setScroll(double scroll);
    double largestScroll() const;
    /// The length of what is seen at once.
    double pageSize() const { return _direction == Direction::DOWN ? _size.y : _size.x; }

    /// Shows where in the content one is; it is stretched to the seen part, seen only while the content moves, and
    /// floats above the content's far edge.
    void setThumb(Ref<DisplayObject> thumb);

    /// The window, whatever is in it.
    Rect measure(const Matrix& space) const override { return space.around({0, 0, _size.x, _size.y}); }
    DisplayObject* hitTest(Point local) override;

private:
    const Point _size;
    const Direction _direction;
    const Ref<Container> _content;
    Ref<DisplayObject> _thumb;
    double _scroll = 0;
    bool _isDragging = false;
    double _pressedAt = 0;
    Tween _glide;

    double along(Point point) const { return _direction == Direction::DOWN ? point.y : point.x; }
    void onTouch(const TouchEvent& event);
    void drag(const Touch& touch);
    void release(const Touch& touch);
    void onWheel(const WheelEvent& event);
    void showThumb();
};
