/*
 * Lines up items in slots of equal width and lets the plate grow with them. Subclasses call add()
 * for each item, and every call sets the plate's width and centres the group again, so the tooltip
 * is complete after any number of items.
 */
#include "view/components/RewardToolTip.h"

#include "tween/Tween.h"
#include "ui/ToolTip.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

RewardToolTip::RewardToolTip(double slotWidth, double top) : _slotWidth(slotWidth), _itemsTop(top)
{
    setTouchable(false);
    _background = addChild(make<ToolTipPlate>());
    _items = addChild(make<Container>());
    LayoutManager::apply(_items.get(), "EglToolTip.itemsGroup");
    _background->setWidth(40);
}

void RewardToolTip::add(const Ref<SmallEglTooltipItem>& item)
{
    // The count is read before the item is added, so the first one is at 0. With slots of 60 the
    // second is at 60, the items take 120 and the plate becomes 160 wide.
    item->setX(static_cast<double>(_items->childCount()) * _slotWidth);
    _items->addChild(item);
    const double width = static_cast<double>(_items->childCount()) * _slotWidth;
    _background->setWidth(width + 40);
    _items->setPosition(_background->x() + _background->width() / 2 - width / 2 - 2, _itemsTop);
}

void RewardToolTip::showFor(double seconds)
{
    tweenFrom(*this, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear);
    later(seconds, [this] { DisplayUtil::fade(*this, ToolTip::TOOLTIP_FADE_TIME); });
}
