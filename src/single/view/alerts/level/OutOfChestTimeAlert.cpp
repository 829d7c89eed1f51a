/*
 * Configures the general offer with the clock booster and END_TIMEOUT as the ending. It names no
 * ad placement, so the base class creates no ad button.
 */
#include "view/alerts/level/OutOfChestTimeAlert.h"

#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"

static const EventsMap::Route<OutOfChestTimeAlert> route{OpenAlertEvent::OUT_OF_CHEST_TIME_ALERT};

OutOfChestTimeAlert::OutOfChestTimeAlert()
    : BuyHelperAlert({.layout = "OutOfChestTimeAlert",
                      .helper = HelpersModel::CLOCK,
                      .ending = GameModel::END_TIMEOUT,
                      .title = "alert_outOfTime_title",
                      .useButtonLabel = "button_use"})
{
}

void OutOfChestTimeAlert::createHelperPictures(const LayoutParts& parts, const HelperVO& helper)
{
    parts.image("helper", "helpers/clockIcon");
    // The added time comes from the booster's data, so the text follows a change of its value.
    parts.text("externalTime", LangManager::current().getLang("alert_outOfTime_externalTime", helper.extraTime()));
}
