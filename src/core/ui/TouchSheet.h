#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "tween/Tween.h"

#include <functional>
#include <optional>

struct Touch;
struct TouchEvent;
struct WheelEvent;

/// Shows a part of a large object, such as the world map, within a viewport. One finger scrolls the content; two
/// fingers, a double tap or the mouse wheel zoom it. The content always covers the whole viewport. A finger that
/// scrolls or zooms doesn't press the buttons on the content.
class TouchSheet : public Container {
public:
    struct Event {
        static constexpr EventType<Event> CHANGE{"change"}; // the content moved or changed its size
    };

    static constexpr double FINGER_ZOOM_SENSITIVITY = 0.02; // how much two fingers zoom in a sixtieth of a second
    inline static Static<bool> DOUBLE_TAP_TO_ZOOM{false};
    inline static Static<bool> ROUND_COORDINATES{false};
    static constexpr double THROW_INERTIA_DELAY = 0.45; // seconds for which released content scrolls on
    /// A finger starts to scroll when it has moved by `MIN_MOVE_DISTANCE` and then by `MIN_DRAG_DISTANCE` more.
    static constexpr double MIN_DRAG_DISTANCE = 3;
    /// How fast a finger has to be when it is lifted, so that the content scrolls on: stage units in a sixtieth of a
    /// second.
    static constexpr double MIN_THROW_DISTANCE = 5;
    static constexpr double MIN_MOVE_DISTANCE = 25;
    /// The current zoom of the world map; strictly, of the sheet that was zoomed last.
    inline static Static<double> SCALE{1};

    /// `scrollerTolerance` is how far the content may be scrolled beyond its edges; if negative, it always reaches
    /// beyond the viewport's edges. `zoomTolerance` is how far it may be zoomed beyond its own size.
    TouchSheet(Ref<DisplayObject> contents, const Rect& viewport, int scrollerTolerance = 0, double zoomTolerance = 0,
               bool clip = false);

    using Point = ::Point;

    /// Zooms by the factor 1 + `direction`. `pos` is the point of the sheet that stays where it is; if empty, the
    /// stage's centre.
    void onZoom(double direction, std::optional<Point> pos = {}, bool tweened = false);
    void scroll(Point delta, bool tweened = false);
    /// Moves a point of the content into the centre of the viewport, at the default zoom. Duration -1 stands for
    /// `THROW_INERTIA_DELAY`.
    void autoZoom(Point pos, bool tweened = false, double duration = -1);
    /// Zooms out as far as possible. `pos` is only remembered for `haveToMove`.
    void showAll(Point pos);
    void zoomOutAndReset();

    /// Describes the visible part of the content, so that it can be restored after the viewport has changed its shape.
    struct MapPos {
        Point center;               // the point of the content that should be in the centre of the viewport
        double zoom;                // relative to `defaultZoom`
        bool isSetByPlayer = false; // whether the player has scrolled or zoomed there
    };
    MapPos getMapPos() const;
    void restoreByPos(const MapPos& pos);
    /// Whether the player has scrolled or zoomed since the game itself last moved the content. Rotating the device
    /// doesn't change this.
    bool wasMovedByPlayer() const { return !_posSetByGame || _posSetByGame->isSetByPlayer; }
    /// Whether `pos` differs from the point that was shown last.
    bool haveToMove(Point pos) const { return (pos - _position).length() > 5; }
    /// How far the content is scrolled: 0 at its left or upper edge, 1 at the opposite one.
    Point scrollPos() const;

    const Ref<DisplayObject>& contents() const { return _contents; }
    void setContents(Ref<DisplayObject> contents);
    const Rect& viewport() const { return _viewport; }
    /// Keeps the same point of the content in the centre and the same zoom, as far as the content's edges allow. With a
    /// new default zoom, the present zoom changes by the same factor.
    void setViewport(const Rect& viewport, std::optional<double> newDefaultZoom = {});

    int scrollerTolerance;
    double zoomTolerance;
    bool lockZoom = false;
    bool enabled = true;
    double defaultZoom = 1;
    /// `defaultZoom`, or more if the content would be too small to cover the viewport.
    double allowedDefaultZoom() const;
    std::function<void()> dragStart, dragEnd, zoomStart, zoomEnd;

    DisplayObject* hitTest(Point local) override;
    void dispose() override;

private:
    Ref<DisplayObject> _contents;
    Rect _viewport;
    const bool _isClipped;
    Point _position;                     // the point that was shown last, for `haveToMove`
    std::optional<MapPos> _posSetByGame; // what the game has moved into view; empty after the player has moved it
    double _lastPressTime = -1000;       // in seconds; shows whether the next press is a double tap
    std::optional<int> _dragTouchId;
    std::optional<Point> _pressPosition, _dragOrigin;
    struct Pinch {
        Point middle;
        double startDistance; // the distance between the fingers at the start
        double lastEventTime; // in seconds
    };
    std::optional<Pinch> _pinch;
    Point _contentsTopLeftAtPress;
    bool _isDragging = false;
    Tween _moveTween; // moves or zooms the content
    DelayedCall _dragEndCall, _zoomEndCall;

    bool isMoving() const { return _moveTween.isUnfinished(); }
    Point contentsTopLeft() const;
    Rect clampBounds(Rect bounds, double tolerance) const;
    double minZoom() const;
    double clampedZoom(double zoom) const;
    void clampZoom();
    void setContentsTopLeft(Point corner);
    void clampPosition();
    void onContentsChanged(Point position);
    void onTouch(const TouchEvent& event);
    void press(const Touch& touch);
    bool isOnBackground(const Touch& touch) const;
    void startDrag(const Touch& touch);
    void drag(const Touch& touch);
    void release(const Touch& touch);
    void pinch(const Touch& one, const Touch& other);
    void onWheel(const WheelEvent& event);
    void stopMoving();
    void moveContents(Point place, double seconds);
    void scheduleEndCallback(DelayedCall& call, const std::function<void()>& what);
};
