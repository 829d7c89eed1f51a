#pragma once

#include "display/Image.h"
#include "display/Quad.h"

class IMapControl;
class Map;

/// Points at what comes next on the map, from where it hides least: from above, a side, a corner or from below. A tap
/// on the arrow is one on what it points at.
class MapArrow {
public:
    explicit MapArrow(Map& map) : _map(map) {}

    /// At a level or a house; away from all when there is none of this number here.
    void pointAt(int levelNo);
    void hide();
    bool isShown() const { return static_cast<bool>(_picture); }
    int levelNo() const { return _levelNo; }
    /// On the map, in which it hops.
    const Rect& room() const { return _room; }
    /// The same if it pointed there.
    Rect roomAt(const IMapControl& node) const;

private:
    Map& _map;
    int _levelNo = 0;
    Ref<Image> _picture;
    Ref<Quad> _middle; // takes taps above all else
    Ref<Quad> _ground; // lies below all that stands there, which keeps its own taps
    Rect _room;

    struct Way {
        Point tip;
        double angle; // in degrees
        double odd;
        Rect room;
    };
    std::optional<Way> freestWay(const IMapControl& node) const;
    Ref<Quad> takeTaps(const Rect& room, size_t layer);
};
