/*
 * Compares the player's amount of an item with the amount needed, and shows either a mark or the
 * two numbers. The constructor creates both views and `update` switches between them from the
 * current model, so it has to be called again when the amount has changed.
 */
#include "view/components/SmallPossibleItem.h"

#include "model/ItemsModel.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"

SmallPossibleItem::SmallPossibleItem(std::string itemName, int needed, int levelNo)
    : _itemName(std::move(itemName)), _needed(needed), _levelNo(levelNo)
{
    const LayoutParts parts(*this, "SmallPossibleItem");
    parts.fittedImage("icon", "items/" + _itemName);
    _completedMark = parts.image("markSmall", "panels/markSmall");
    _txtAmount = parts.text("txtAmount", "");
    update();
}

void SmallPossibleItem::hideAmount()
{
    _completedMark->removeFromParent();
    _txtAmount->removeFromParent();
}

void SmallPossibleItem::update(bool useFilter)
{
    const ItemsModel& items = ItemsModel::current();
    const int amount = items.getAmount(_itemName);
    // With 3 needed, an amount of 2 shows "2/3", and 3 or more shows the mark.
    _completedMark->setVisible(amount >= _needed);
    _txtAmount->setVisible(amount < _needed);
    _txtAmount->setText(std::to_string(amount) + "/" + std::to_string(_needed));
    // Cleared first, so that an item found since the last call does not stay grey.
    DisplayUtil::clearFilter(*this);
    if (useFilter && !items.hasGotForLevel(_itemName, _levelNo))
        DisplayUtil::greyOut(*this);
}
