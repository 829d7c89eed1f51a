#pragma once

#include "display/Container.h"
#include "view/components/PointedPlate.h"
#include "view/components/SmallEglTooltipItem.h"

/// What a gift holds, side by side in a bubble as wide as needed. Whoever shows it places it and takes it away.
class RewardToolTip : public Container {
public:
    void close() { removeFromParent(); }
    /// Fades in, and after so many seconds out for good.
    void showFor(double seconds);
    /// It belongs to what stands at this place of the parent.
    void pointAt(Point place) { _support->pointAt(matrix().inverse() * place); }

protected:
    /// The width of each thing, and the room above them.
    RewardToolTip(double slotWidth, double top);

    void add(const Ref<SmallEglTooltipItem>& item);

private:
    const double _slotWidth, _top;
    Ref<PointedPlate> _support;
    Ref<Container> _items;
};
