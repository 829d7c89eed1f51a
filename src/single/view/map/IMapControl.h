#pragma once

#include "display/Container.h"
#include "records/BubbleVO.h"
#include "view/map/OccupiedAreas.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

/// Anything that stands on a map: a level, a house, a gate, a treasure or a decoration. The map, its guide and the
/// tutorials only use these functions. A kind that does not support a function keeps the default. Positions are
/// relative to the map, unless a comment says that they are on the display stage.
class IMapControl : public Container {
public:
    /// The bounds of the visible parts, without areas that only take taps.
    virtual Rect visibleBounds() const { return bounds(); }
    /// The bounds of what the player reads here: a number with its stars, a counter, or a list of items. Empty if there
    /// is nothing to read.
    virtual Rect signBounds() const { return {}; }
    /// Adds the parts that other views should not cover.
    virtual void addOccupiedAreas(OccupiedAreas& areas) const
    {
        areas.add(visibleBounds(), OccupiedAreas::TEXT_OVERLAP_WEIGHT, this);
    }

    /// The number of the level or house. Gates return their own number, treasures the number of their chest.
    virtual int levelNo() const { return -1; }
    virtual int zone() const = 0;
    virtual bool isPoi() const { return false; }
    virtual bool isLevel() const { return false; }
    virtual bool isLock() const { return false; }

    virtual void simulateTap() {}

    /// The point that the camera brings into the middle of the screen.
    virtual Point pos() const { return position(); }
    /// Where the guide stands while he is at this node.
    virtual Point characterPos() const { return {}; }
    virtual int characterDir() const { return 1; } // 1 if the guide looks to the right, -1 if to the left
    /// The offset from this node to one of the merchant's parcels.
    virtual Point prizePos() const { return {}; }

    /// Where rewards that are won here appear.
    virtual Point fixedPos() const { return pos(); }
    /// Where a reward of this height lands, after it has hopped out and before it flies to its target.
    virtual Point flyingItemDestination(double /*height*/) const { return pos(); }

    using OnLanded = std::function<void(bool isGate)>;
    /// Flies an icon that lies on the map into its slot, and disposes it there. `id` names the item, `lastAmount` is
    /// how many of its kind were just won.
    virtual void startItemsFlying(const Ref<DisplayObject>& /*item*/, const std::string& /*id*/, int /*lastAmount*/,
                                  double /*delay*/, const OnLanded& /*onLanded*/)
    {
    }
    /// The bounds of the slots for items, while they are shown; otherwise an empty rectangle at `pos()`.
    virtual Rect itemSlotsBounds() const { return {pos().x, pos().y, 0, 0}; }
    /// Called when all items have landed. Returns the duration of what is still animated then, in seconds.
    virtual double finishItemsFlying() { return 0; }

    /// Called when this node is lit while the rest of the screen is dark, and when that ends.
    virtual void setHighlighting(bool /*isHighlighting*/) {}
    /// The areas on the display stage that a tutorial leaves lit to show this node.
    virtual std::vector<BubbleVO> asTutorialBubble() { return {}; }
    /// Where on the display stage an arrow to this node ends; empty if arrows never point at this kind.
    virtual std::optional<Point> asTutorialArrow() const { return {}; }
};
