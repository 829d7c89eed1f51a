#include "view/alerts/AwardCoinAlert.h"

#include "controller/EventsMap.h"
#include "managers/LangManager.h"
#include "ui/Parts.h"

static const EventsMap::Route<AwardCoinAlert> route{OpenAlertEvent::AWARD_COIN_ALERT, {{"", {50}}}};

void AwardCoinAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("alert_awardCoin_title"),
                texts.getLang("alert_awardCoin_body", initObj.as<AwardCoinInit>().amount));
    const Parts parts(*this, "AwardCoinAlert");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("coin", "bars/coin");
    createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    PictureAlert::createChildren();
}
