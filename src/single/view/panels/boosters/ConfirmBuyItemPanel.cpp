/*
 * Builds the purchase dialog for one item out of the shared parts in ConfirmBuyPanel. The name in
 * the init object selects the record that supplies the price, while the purchase itself is left to
 * the init object's callback.
 */
#include "view/panels/boosters/ConfirmBuyItemPanel.h"

#include "managers/LangManager.h"
#include "model/ItemsModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "utils/LogUtil.h"

static const EventsMap::Route<ConfirmBuyItemPanel> route{OpenPanelEvent::CONFIRM_BUY_ITEM_PANEL,
                                                         {{"", {.name = ItemsModel::INFINITY_TIME}}}};

void ConfirmBuyItemPanel::createChildren()
{
    _init = initObj.as<ConfirmBuyInit>();
    const ItemVO* item = ItemsModel::current().getItem(_init.name);
    if (!item) {
        LogUtil::log("There is no item", _init.name);
        return Panel::close();
    }
    const LangManager& texts = LangManager::current();
    const LayoutParts parts(*this, "ConfirmBuyPanel");
    // Any name that contains "time" shares the texts and the picture of INFINITY_TIME, so a new
    // duration needs no resources of its own. The cost and the currency below still come from the
    // item's own record.
    const std::string itemKind = item->name.find("time") == std::string::npos ? item->name : ItemsModel::INFINITY_TIME;
    createCommonChildren("ConfirmBuyPanel",
                         texts.getLang("panel_confirmBuy_title_buy", texts.getLang("item_" + itemKind)));
    createPicture(parts, "items/" + itemKind + "Icon");
    parts.text("txtDescription", texts.getLang("item_" + itemKind + "_descr"));
    createBuyButton(parts, item->cost, item->currency, [this] { onBuy(); });
    announceContentReady();
}

/// Always closes: if the player has too few coins, the item is bought as soon as he has enough, without asking again.
void ConfirmBuyItemPanel::onBuy()
{
    // The callback's result is ignored here, unlike in ConfirmBuyHelperPanel, where false keeps
    // the panel open.
    if (_init.callback)
        _init.callback();
    close();
}
