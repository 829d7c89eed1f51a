#pragma once

#include "display/Container.h"
#include "model/vos/BubbleVO.h"
#include "view/map/MapRooms.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Whatever stands on a map: a level, a house, a gate, a treasure, a decoration. The map, its character and the
/// tutorials know no more of it than this. What a kind has nothing to say to is answered here.
///
/// Places are the map's own unless they are told to be the stage's.
class IMapControl : public Container {
public:
    /// What is seen of it, without what only takes its taps.
    virtual Rect room() const { return bounds(); }
    /// Which parts of it nothing should hide.
    virtual void addRooms(MapRooms& rooms) const { rooms.add(room(), MapRooms::TEXT, this); }

    virtual int levelNo() const { return -1; }
    virtual int zone() const = 0;
    virtual bool isPoi() const { return false; }
    virtual bool isLevel() const { return false; }
    virtual bool isLock() const { return false; }

    /// As a finger does that taps it.
    virtual void press() {}

    /// What the camera looks at.
    virtual Point pos() const { return position(); }
    virtual Point characterPos() const { return {}; }
    virtual int characterDir() const { return 1; } // 1 or -1
    /// Where a box of the merchant stands, seen from here.
    virtual Point prizePos() const { return {}; }

    /// What is won here comes out of it.
    virtual Point fixedPos() const { return pos(); }
    /// Where something won here lands first, before it flies on.
    virtual Point flyingItemDestination(double /*height*/) const { return pos(); }

    using OnLanded = std::function<void(bool isGate)>;
    /// Takes an icon over that lies on the map, and flies it into its slot. So many of its kind were just won.
    virtual void startItemsFlying(const Ref<DisplayObject>& /*item*/, const std::string& /*id*/, int /*lastAmount*/,
                                  double /*delay*/, const OnLanded& /*onLanded*/)
    {
    }
    /// The box of its slots, while it shows; otherwise what the camera looks at.
    virtual Rect slots() const { return {pos().x, pos().y, 0, 0}; }
    /// All have landed. Tells how many seconds it still needs.
    virtual double finishItemsFlying() { return 0; }

    /// The player is shown this place while all else is dark.
    virtual void setHighlighting(bool /*isHighlighting*/) {}
    /// Places of the stage that a tutorial leaves light.
    virtual std::vector<BubbleVO> asTutorialBubble() { return {}; }
    /// Where an arrow points to on the stage; nowhere if not told.
    virtual std::optional<Point> asTutorialArrow() const { return {}; }
};
