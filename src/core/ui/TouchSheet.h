#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "tween/Tween.h"

#include <functional>
#include <optional>

struct Touch;
struct TouchEvent;
struct WheelEvent;

/// Shows a large thing, such as the world map, through a window: one finger moves and throws it, two fingers, a double
/// tap or the wheel zoom it. The window stays covered. Fingers that move or zoom it press nothing that stands on it.
class TouchSheet : public Container {
public:
    struct Event {
        static constexpr EventType<Event> CHANGE{"change"}; // the content moved or changed its size
    };

    static constexpr double FINGER_ZOOM_SENSITIVITY = 0.02; // in each sixtieth of a second
    inline static Static<bool> DOUBLE_TAP_TO_ZOOM{false};
    inline static Static<bool> ROUND_COORDINATES{false};
    static constexpr double THROW_INERTIA_DELAY = 0.45; // seconds
    static constexpr double MIN_DRAG_DISTANCE = 3;
    static constexpr double MIN_THROW_DISTANCE = 5;
    static constexpr double MIN_MOVE_DISTANCE = 25;
    /// How much the world map is magnified just now: the zoom of whichever sheet was zoomed last.
    inline static Static<double> SCALE{1};

    /// A tolerance below 0 lets the content reach beyond the window's edges.
    TouchSheet(Ref<DisplayObject> contents, const Rect& viewport, int scrollerTolerance = 0, double zoomTolerance = 0,
               bool clip = false);

    using Point = ::Point;

    /// By the factor 1 + direction, about a place of the sheet; about the stage's middle when none is named.
    void onZoom(double direction, std::optional<Point> pos = {}, bool tweened = false);
    void scroll(Point delta, bool tweened = false);
    /// Brings a point of the content into the middle, at the usual zoom. Duration -1 is the usual one.
    void autoZoom(Point pos, bool tweened = false, double duration = -1);
    void showAll(Point pos);
    void zoomOutAndReset();

    /// Enough to show the same part of the content again, whatever shape the window has by then.
    struct MapPos {
        Point middle; // of the window, in the content; or as near to it as the content's edges allow
        double zoom;
        bool isByHand = false;
    };
    MapPos getMapPos() const;
    void restoreByPos(const MapPos& pos);
    /// A finger has moved or zoomed it since a place was to be shown. A turned device changes nothing about that.
    bool isInHand() const { return !_focus || _focus->isByHand; }
    bool haveToMove(Point pos) const { return (pos - _position).length() > 5; }
    /// How far it is scrolled, from 0 to 1 each way.
    Point scrollPos() const;

    const Ref<DisplayObject>& contents() const { return _contents; }
    void setContents(Ref<DisplayObject> contents);
    const Rect& viewport() const { return _viewport; }
    /// What lay in its middle stays there, at the same zoom, as far as the content reaches.
    void setViewport(const Rect& viewport);

    int scrollerTolerance;
    double zoomTolerance;
    bool lockZoom = false;
    bool enabled = true;
    double defaultZoom = 1;
    /// The default one, unless the content is too small for it.
    double usualZoom() const;
    std::function<void()> dragStart, dragEnd, zoomStart, zoomEnd;

    DisplayObject* hitTest(Point local) override;
    void dispose() override;

private:
    Ref<DisplayObject> _contents;
    Rect _viewport;
    const bool _isClipped;
    Point _position;              // where the content lies, or is gliding to
    std::optional<MapPos> _focus; // what was to be shown, until a finger moves the content
    double _lastPress = -1000;    // seconds
    std::optional<int> _finger;   // the one that drags
    std::optional<Point> _press, _dragOrigin;
    struct Pinch {
        Point middle;
        double width; // between the fingers when it began
        double time;  // of its last event
    };
    std::optional<Pinch> _pinch;
    Point _cornerAtPress;
    bool _isDragging = false;
    std::optional<MapPos> _saved;
    Tween _move; // of the content, also one that begins in the next frame
    DelayedCall _dragEndCall, _zoomEndCall;

    bool isMoving() const { return _move.isPending(); }
    Point corner() const;
    Rect clamp(Rect bounds, double tolerance) const;
    double leastZoom() const;
    double allowedZoom(double zoom) const;
    void clampZoom();
    void placeCorner(Point corner);
    void coverWindow();
    void change(Point position);
    void onTouch(const TouchEvent& event);
    void press(const Touch& touch);
    bool isOnGround(const Touch& touch) const;
    void grab(const Touch& touch);
    void move(const Touch& touch);
    void release(const Touch& touch);
    void pinch(const Touch& one, const Touch& other);
    void onWheel(const WheelEvent& event);
    void savePosition();
    void restorePosition();
    void endMove();
    void moveContents(Point place, double seconds);
    void callLaterOnce(DelayedCall& call, const std::function<void()>& what);
};
