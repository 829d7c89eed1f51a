/*
 * Configures the general offer with a single booster that stands for both a shuffle and extra
 * time. There is no ad placement, so the player uses or buys it.
 */
#include "view/alerts/level/OutOfMovesTimeAlert.h"

#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"

static const EventsMap::Route<OutOfMovesTimeAlert> route{OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT,
                                                         {{"buy"}, {"free", {.isFree = true}}}};

OutOfMovesTimeAlert::OutOfMovesTimeAlert()
    : BuyHelperAlert({.layout = "OutOfMovesTimeAlert",
                      .helper = HelpersModel::EXTRA_TIME_RESHUFFLE,
                      .ending = GameModel::END_MOVESOUT,
                      .title = "alert_noPossibleMoves_title",
                      .useButtonLabel = "button_free"})
{
}

void OutOfMovesTimeAlert::createChildren()
{
    // Must be set before the base call, which decides from it between the price and the use
    // button.
    isFree = initObj.as<ContinueInit>().isFree;
    BuyHelperAlert::createChildren();
}

void OutOfMovesTimeAlert::createHelperPictures(const LayoutParts& parts, const HelperVO& helper)
{
    const LangManager& texts = LangManager::current();
    // Two icons joined by a plus picture present the one booster; only the amount of time is read
    // from it.
    parts.image("shuffleIcon", "helpers/shuffleIcon");
    parts.image("plus", "panels/plusOutOfMoves");
    parts.image("extraTimeIcon", "helpers/extraTimeIcon");
    parts.text("txtShuffle", texts.getLang("button_shuffle"));
    parts.text("txtExtraTime", texts.getLang("alert_outOfTime_externalTime", helper.extraTime()));
}
