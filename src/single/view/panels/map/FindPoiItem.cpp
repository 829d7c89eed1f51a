/*
 * Offers the missing amount of one item, either for sale or to be looked for in the levels.
 * createChildren works out the amount from the FindItemInit and uses it for the text, the price
 * and the purchase. Both buttons tell the opener through a callback of that struct, if it is set,
 * and then close the panel; buying does so after the purchase has reported back.
 */
#include "view/panels/map/FindPoiItem.h"

#include "managers/LangManager.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/ArrayUtil.h"
#include "utils/LogUtil.h"

#include <algorithm>

static const EventsMap::Route<FindPoiItem> route{OpenPanelEvent::FIND_POI_ITEM_PANEL,
                                                 {{"", {.item = "item1", .amount = 2}}}};

namespace {

/// A level that can give the item. A bought item is stored as if it was found there.
int findLevelWithItem(const std::string& item)
{
    // Takes the first match in the order of levels(). Houses are skipped because of their mode,
    // and level 1 stands in if no normal level has the item.
    for (const auto& [number, level] : LevelsModel::current().levels())
        if (level.mode == LevelVO::NORMAL_LEVEL && ArrayUtil::arrayContainsValue(level.itemNames(), item))
            return number;
    return 1;
}

} // namespace

void FindPoiItem::createChildren()
{
    _wantedItem = initObj.as<FindItemInit>();
    const ItemVO* item = ItemsModel::current().getItem(_wantedItem.item);
    if (!item) {
        LogUtil::log("There is no item", _wantedItem.item);
        return Panel::close();
    }
    // With 5 wanted, 2 owned and an offset of 1, 4 are missing. The lower limit of 1 keeps the
    // price and the purchase from covering zero or fewer items.
    _missingAmount = std::max(1, _wantedItem.amount - item->amount + _wantedItem.itemOffset);
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "FindPoiItemPanel");
    createCommonChildren("FindPoiItemPanel", texts.getLang("panel_find_poi_item_title"));
    createPicture(parts, "items/" + item->name);
    parts.text("txtAmount", "x" + std::to_string(_missingAmount));
    parts.text("txtDescription", texts.getLang("panel_find_poi_item_subtitle"));
    parts.button("findButton", "panels/cancelButton", texts.getLang("button_find"), [this] { onFindButton(); });
    createBuyButton(parts, item->cost * _missingAmount, item->currency, [this] { onBuyButton(); });
    announceContentReady();
}

void FindPoiItem::onFindButton()
{
    if (_wantedItem.onLookForItem)
        _wantedItem.onLookForItem(_wantedItem.item);
    close();
}

void FindPoiItem::onBuyButton()
{
    // The panel may be gone when the purchase reports back, so the callback holds it weakly and
    // then does nothing.
    ItemsModel::current().buyItem(_wantedItem.item, std::to_string(findLevelWithItem(_wantedItem.item)), _missingAmount,
                                  [panel = Weak(this)] {
                                      if (panel)
                                          panel->onItemBought();
                                  });
}

void FindPoiItem::onItemBought()
{
    if (_wantedItem.callBack)
        _wantedItem.callBack(_wantedItem.item);
    close();
}
