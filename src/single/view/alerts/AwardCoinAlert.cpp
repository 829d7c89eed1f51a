/*
 * Pays out the coins exactly once, whichever way the alert ends. `close` starts their flight to
 * the bars, while `dispose` lands them without a flight if the alert is removed without having
 * been closed. Both methods set `_areCoinsClaimed`, so the later one finds nothing left to do.
 */
#include "view/alerts/AwardCoinAlert.h"

#include "managers/LangManager.h"
#include "model/Awards.h"
#include "model/LivesModel.h"
#include "services/EventsMap.h"
#include "ui/LayoutParts.h"
#include "view/components/ClaimFlight.h"

static const EventsMap::Route<AwardCoinAlert> route{OpenAlertEvent::AWARD_COIN_ALERT, {{"", {50}}}};

void AwardCoinAlert::createChildren()
{
    const LangManager& texts = LangManager::current();
    createFrame(texts.getLang("alert_awardCoin_title"),
                texts.getLang("alert_awardCoin_body", initObj.as<AwardCoinInit>().amount));
    const LayoutParts parts(*this, "AwardCoinAlert");
    parts.image("itemsSupport", "panels/itemsSupport");
    parts.image("coin", "bars/coin");
    createButton("okButton", texts.getLang("button_ok"), [this] { close(); });
    PictureAlert::createChildren();
}

void AwardCoinAlert::close(std::function<void()> onClose)
{
    // `std::exchange` returns the old flag, so a second tap on the button can't start a second
    // flight.
    if (!std::exchange(_areCoinsClaimed, true))
        ClaimFlight::animateCoinsAndLivesToBars(*this);
    PictureAlert::close(std::move(onClose));
}

void AwardCoinAlert::dispose()
{
    if (!std::exchange(_areCoinsClaimed, true) && LivesModel::exists())
        Awards::landAllCoinsAndLives();
    PictureAlert::dispose();
}
