#pragma once

#include "base/Owner.h"
#include "display/Geometry.h"

#include <vector>

class IMapControl;
class Map;

/// Decides which part of the map is visible and moves the map's sheet there. The map takes no taps while it moves.
class MapCamera : public Owner {
public:
    explicit MapCamera(Map& map) : _map(map) {}

    /// Shows the place where the player can go on. Returns whether the map has to move for that.
    bool updateZoom(bool tweened = false, bool hasTutorial = false);
    /// Shows the first of these that exists: a level where the merchant is about to speak, a full treasure, the next
    /// house, the current level. Returns whether the map has to move for that.
    bool setFocusTo(bool tweened);
    /// Shows a level or house of this map. Returns the seconds until the map starts to move; 0 if it does not have to.
    double focus(int levelNo)
    {
        std::vector singleLevel{levelNo};
        return focus(singleLevel);
    }
    /// Shows several levels and houses. Removes those from the list that do not fit between the screen's bars together
    /// with the first one.
    double focus(std::vector<int>& levelNos, bool tweened = true);
    /// Moves the map just far enough to show these areas between the screen's bars. If they don't all fit, the last one
    /// is visible.
    void moveIntoView(const std::vector<Rect>& areas);
    /// After the delay, brings `place` as close to the middle as possible while the area `area` stays visible.
    void focusLater(Point place, const Rect& area, double delay, double duration);
    /// Brings `place` into the middle. A negative duration stands for the default one.
    void zoomMap(Point place, bool tweened, double delay = 0, double duration = -1);
    /// The map is moving, or about to move.
    bool isMoving() const { return isCallScheduled(&MapCamera::enableTouch); }

    /// Makes the next call of `setFocusTo` do nothing, so that the map does not move when the player returns from the
    /// story.
    void skipNextFocus() { _skipsNextFocus = true; }
    /// Stores the position, so that `restorePosition` can show it when the player returns to this world.
    void savePosition();
    void restorePosition();
    /// Called when the display stage has changed its size. Shows what the camera has shown before, unless the player
    /// has moved the map.
    void onResize();

    struct Window {
        Rect map;
        std::vector<Rect> buttons;
    };

private:
    Map& _map;
    bool _skipsNextFocus = false;
    const IMapControl* _shownNode = nullptr; // the level, house or treasure that the camera was last moved to
    Point _shownCenter;                      // the point of the map that was in the middle of the screen then

    bool showNode(const IMapControl* node, bool tweened);
    Point findCenterFor(const IMapControl& node) const;
    Window window() const;
    Rect visibleArea() const;
    Rect areaBetweenButtons() const;
    Point nearestCenterShowing(Point middle, const Rect& area) const;
    Point limitToBackground(Point middle) const;
    void move(Point place, bool tweened, double duration);
    void enableTouch();
    const IMapControl* merchantLevel() const;
    const IMapControl* nextPoi() const;
    const IMapControl* chestToOpen() const;
    /// The player has won all levels in front of the next gate.
    bool isGateReached() const;
};
