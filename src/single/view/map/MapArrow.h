#pragma once

#include "display/Image.h"
#include "display/Quad.h"

class IMapControl;
class Map;

/// The arrow that points at the next level or house. It comes from the direction in which it covers least: above, a
/// side, a corner or below. A tap on the arrow counts as a tap on its target.
class MapArrow {
public:
    explicit MapArrow(Map& map) : _map(map) {}

    /// Points at a level or a house. Hides the arrow if this map has none with this number.
    void pointAt(int levelNo);
    void hide();
    bool isShown() const { return static_cast<bool>(_picture); }
    int levelNo() const { return _levelNo; }
    /// The area on the map in which the arrow bounces.
    const Rect& bounds() const { return _bounds; }
    /// The area in which the arrow would bounce if it pointed at this node.
    Rect boundsAt(const IMapControl& node) const;

private:
    Map& _map;
    int _levelNo = 0;
    Ref<Image> _picture;
    Ref<Quad> _centerTouchArea; // invisible; takes taps in the middle of the arrow, above everything else
    Ref<Quad> _touchArea;       // invisible; takes taps on the whole arrow, below everything that stands there
    Rect _bounds;

    struct Placement {
        Point tip;
        double angle;   // in degrees
        double penalty; // added to what the arrow covers, so that it usually comes from above
        Rect bounds;
    };
    std::optional<Placement> findPlacement(const IMapControl& node) const;
    Ref<Quad> addTouchArea(const Rect& room, size_t layer);
};
