/*
 * Builds a goodbye panel from one layout that the subclasses share, differing in text and picture,
 * and has the model look for the next event on closing.
 */
#include "view/panels/merchant/MerchantEndPanel.h"

#include "managers/LangManager.h"
#include "model/MapMerchantModel.h"
#include "ui/LayoutParts.h"

void MerchantEndPanel::createViews(const std::string& key, const std::string& picture)
{
    const LangManager& texts = LangManager::current();
    createCommonChildren("MapMerchantFailPanel", texts.getLang(key + "_title"));
    const LayoutParts parts(*this, "MapMerchantFailPanel");
    parts.image("merchantFailIcon", "panels/" + picture);
    parts.text("txtStatus", texts.getLang(key));
    parts.button("playButton", "panels/playButton", texts.getLang("button_continue"), [this] { close(); })->addShadow();
    announceContentReady();
}

void MerchantEndPanel::close(std::function<void()> onClose)
{
    // Only the first call checks for a new event, while each call is passed on with its callback.
    if (!std::exchange(_isClosed, true))
        MapMerchantModel::current().checkNewEventAfterFinished();
    Panel::close(std::move(onClose));
}
