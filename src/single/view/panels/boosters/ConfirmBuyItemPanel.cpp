#include "view/panels/boosters/ConfirmBuyItemPanel.h"

#include "controller/EventsMap.h"
#include "managers/LangManager.h"
#include "model/ItemsModel.h"
#include "ui/Parts.h"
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
    const Parts parts(*this, "ConfirmBuyPanel");
    const std::string look = item->name.find("time") == std::string::npos ? item->name : ItemsModel::INFINITY_TIME;
    createCommonChildren("ConfirmBuyPanel", texts.getLang("panel_confirmBuy_title_buy", texts.getLang("item_" + look)));
    createPicture(parts, "items/" + look + "Icon");
    parts.text("txtDescription", texts.getLang("item_" + look + "_descr"));
    createPrice(parts, item->cost, item->currency, [this] { onBuy(); });
    announceContentReady();
}

/// What can't be paid now is bought once there are coins; the player has been asked.
void ConfirmBuyItemPanel::onBuy()
{
    if (_init.callback)
        _init.callback();
    close();
}
