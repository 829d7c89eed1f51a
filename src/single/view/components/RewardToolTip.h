#pragma once

#include "display/Container.h"
#include "view/components/SmallEglTooltipItem.h"
#include "view/components/ToolTipPlate.h"

/// A tooltip that shows the contents of a reward in a row. The caller sets its position and closes it.
class RewardToolTip : public Container {
public:
    void close() { removeFromParent(); }
    /// Fades in, and disposes itself after `seconds`.
    void showFor(double seconds);
    /// `place` is the position of the reward, in the coordinates of the parent.
    void pointAt(Point place) { _background->pointAt(matrix().inverse() * place); }

protected:
    /// `slotWidth` is the width of each picture and `top` the space above it.
    RewardToolTip(double slotWidth, double top);

    void add(const Ref<SmallEglTooltipItem>& item);

private:
    const double _slotWidth, _itemsTop;
    Ref<ToolTipPlate> _background;
    Ref<Container> _items;
};
