#pragma once

#include "base/Owner.h"
#include "display/Geometry.h"

#include <vector>

class IMapControl;
class Map;

/// Decides where on the map the player looks. It moves the sheet, and the map takes no taps meanwhile.
class MapCamera : public Owner {
public:
    explicit MapCamera(Map& map) : _map(map) {}

    /// To where the player has something to do. Tells whether it has to move for that.
    bool updateZoom(bool tweened = false, bool hasTutorial = false);
    /// To a chest that waits, the house that is next, the current level: the first of these.
    bool setFocusTo(bool tweened);
    /// To a level or a house, if it stands here. Tells in how many seconds it sets out.
    double focus(int levelNo)
    {
        std::vector one{levelNo};
        return focus(one);
    }
    /// The same for several: those for which there is no room between the bars beside the first are left out.
    double focus(std::vector<int>& levelNos, bool tweened = true);
    /// No further than it takes for these parts of the map to be seen between the bars; the last one in any case.
    void bringIntoView(const std::vector<Rect>& rooms);
    /// The same for one room, after a while; it comes as near to the place as that allows.
    void follow(Point place, const Rect& room, double delay, double duration);
    /// A duration below 0 is the usual one.
    void zoomMap(Point place, bool tweened, double delay = 0, double duration = -1);
    /// On its way or about to set out.
    bool isMoving() const { return isLater(&MapCamera::giveTouchBack); }

    /// The next `setFocusTo` leaves it where it is.
    void keepOnce() { _isKept = true; }
    /// The world is shown from here when the player comes back.
    void remember();
    void restore();

private:
    Map& _map;
    bool _isKept = false;

    bool look(const IMapControl* node, bool tweened);
    Point viewOf(const IMapControl& node) const;
    bool isCut(const Rect& room, Point middle, const std::vector<Rect>& buttons) const;
    Rect window() const;
    Point nearestView(Point middle, const Rect& room) const;
    Point onGround(Point middle) const;
    void move(Point place, bool tweened, double duration);
    void giveTouchBack();
    const IMapControl* merchantLevel() const;
    const IMapControl* nextHouse() const;
    const IMapControl* chestToOpen() const;
    /// All levels up to the next gate are won.
    bool isGateReached() const;
};
