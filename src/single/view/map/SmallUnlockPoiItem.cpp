/*
 * Compares the player's stock of an item with what one house needs and shows either a counter or a
 * check mark. Each new correction value recounts the items; the step from too few to enough is
 * animated.
 */
#include "view/map/SmallUnlockPoiItem.h"

#include "managers/SoundsManager.h"
#include "model/ItemsModel.h"
#include "tween/Tween.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"

SmallUnlockPoiItem::SmallUnlockPoiItem(RequiredItem item, int itemOffset)
    : _item(std::move(item)), _itemOffset(itemOffset)
{
    const LayoutParts parts(*this, "SmallUnlockPoiItem");
    _icon = parts.fittedImage("icon", "items/" + _item.name);
    _checkMark = parts.image("mark", "panels/itemFoundMarkSmall");
    _label = parts.text("label", "");
    // Sets the state without animation, so an item that is complete from the start simply shows
    // its check mark.
    updateCount();
    _checkMark->setVisible(_hasEnoughItems);
    _label->setVisible(!_hasEnoughItems);
}

int SmallUnlockPoiItem::owned() const
{
    return ItemsModel::current().getAmount(_item.name) - _itemOffset;
}

void SmallUnlockPoiItem::updateCount()
{
    // With 7 in stock, an offset of 5 and a correction of -1, 1 item counts here, shown as "1/2"
    // if 2 are needed. Below zero, the counter stays at 0.
    const int gathered = std::max(0, owned() + _fixRequiredValue);
    _hasEnoughItems = gathered >= _item.amount;
    _label->setText(std::to_string(gathered) + "/" + std::to_string(_item.amount));
}

void SmallUnlockPoiItem::setFixRequiredValue(int value)
{
    if (_fixRequiredValue < 0 && std::abs(value) == owned())
        return;
    _fixRequiredValue = value;
    updateCount();
    if (_hasEnoughItems && !_checkMark->isVisible())
        return animateCheckMark();
    _checkMark->setVisible(_hasEnoughItems);
    _label->setVisible(!_hasEnoughItems);
}

void SmallUnlockPoiItem::animateCheckMark()
{
    // Both centres are read before the pivot changes. Moving pivot and position together leaves
    // the mark where it was but lets it shrink around its middle.
    const Point middle = _checkMark->bounds().center(), own = _checkMark->localBounds().center();
    _checkMark->setPivot(own.x, own.y);
    _checkMark->setPosition(middle);
    _checkMark->setVisible(true);
    tweenFrom(*_checkMark, 0.3, {.scale = 2.5, .alpha = 0});
    DisplayUtil::fade(*_label, 0.5, false);
    SoundsManager::current().playSound("starAchieve");
}
