#include "view/alerts/AwardCoinAlert.h"

#include "controller/EventsMap.h"
#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "utils/LayoutManager.h"

static const EventsMap::Route<AwardCoinAlert> route{OpenAlertEvent::AWARD_COIN_ALERT, {{"", {50}}}};

void AwardCoinAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("alert_awardCoin_title"),
                texts.getLang("alert_awardCoin_body", initObj.as<AwardCoinInit>().amount));
    for (const auto& [texture, place] : {std::pair("panels/itemsSupport", "AwardCoinAlert.itemsSupport"),
                                         std::pair("bars/coin", "AwardCoinAlert.coin")}) {
        const Ref<Image> image = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
        LayoutManager::apply(image.get(), place);
    }
    createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    PictureAlert::createChildren();
}
