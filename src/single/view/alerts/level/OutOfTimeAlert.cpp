/*
 * Configures the general offer with the EXTRA_TIME booster and END_TIMEOUT as the ending. It names
 * an ad placement, so an ad button can appear if the booster has a price and the placement is
 * known.
 */
#include "view/alerts/level/OutOfTimeAlert.h"

#include "managers/LangManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"

static const EventsMap::Route<OutOfTimeAlert> route{OpenAlertEvent::OUT_OF_TIME_ALERT};

OutOfTimeAlert::OutOfTimeAlert()
    : BuyHelperAlert({.layout = "OutOfTimeAlert",
                      .helper = HelpersModel::EXTRA_TIME,
                      .ending = GameModel::END_TIMEOUT,
                      .title = "alert_outOfTime_title",
                      .useButtonLabel = "button_use",
                      .adPlacement = AdMediationModel::AD_NO_TIME})
{
}

void OutOfTimeAlert::createHelperPictures(const LayoutParts& parts, const HelperVO& helper)
{
    const LangManager& texts = LangManager::current();
    parts.image("helper", "helpers/extraTimeIcon");
    // Both texts take the same extraTime(), so the label on the clock and the message agree.
    parts.text("clockLabel", texts.getLang("helper_clock_label", helper.extraTime()));
    parts.text("externalTime", texts.getLang("alert_outOfTime_externalTime", helper.extraTime()));
}
