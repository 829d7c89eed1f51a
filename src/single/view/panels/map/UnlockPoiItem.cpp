/*
 * Shows one required item with its amount or a mark, and reports taps on it while it is missing.
 * The background and the button share one handler, and update() recomputes the state that solved()
 * returns.
 */
#include "view/panels/map/UnlockPoiItem.h"

#include "model/ItemsModel.h"
#include "ui/LayoutParts.h"
#include "utils/DisplayUtil.h"

UnlockPoiItem::UnlockPoiItem(RequiredItem item, int itemOffset, OnFind onFind)
    : _item(std::move(item)), _itemOffset(itemOffset)
{
    const auto find = [onFind = std::move(onFind), name = _item.name] {
        if (onFind)
            onFind(name);
    };
    const LayoutParts parts(*this, "UnlockPoiItem");
    _background = parts.image("itemsSupport", "panels/itemsSupport");
    DisplayUtil::addTouchAction(*_background, {.onRelease = [find](Point) { find(); }});
    parts.fittedImage("icon", "items/" + _item.name)->setTouchable(false);
    _label = parts.text("label", "");
    _foundMark = parts.image("foundMark", "panels/itemFoundMark");
    _findButton = parts.button("findButton", "panels/poiFindButton", "", find);
    update();
}

void UnlockPoiItem::update()
{
    // Items reserved for earlier houses don't count here. With 8 items, an offset of 5 and 4
    // needed, the label reads "3/4"; with 3 items the difference is -2 and is shown as 0.
    const int gathered = std::max(0, ItemsModel::current().getAmount(_item.name) - _itemOffset);
    _hasEnoughItems = gathered >= _item.amount;
    _label->setText(std::to_string(gathered) + "/" + std::to_string(_item.amount));
    _foundMark->setVisible(_hasEnoughItems);
    _findButton->setVisible(!_hasEnoughItems);
    _label->setVisible(!_hasEnoughItems);
    _background->setTouchable(!_hasEnoughItems);
}
