/*
 * Configures the general offer with the GET_ALL_GEMS booster and END_MOVESOUT as the ending,
 * without an ad.
 */
#include "view/alerts/level/OutOfMovesAlert.h"

#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"

static const EventsMap::Route<OutOfMovesAlert> route{OpenAlertEvent::OUT_OF_MOVES_ALERT};

OutOfMovesAlert::OutOfMovesAlert()
    : BuyHelperAlert({.layout = "OutOfMovesAlert",
                      .helper = HelpersModel::GET_ALL_GEMS,
                      .ending = GameModel::END_MOVESOUT,
                      .title = "alert_outOfMoves_title",
                      .useButtonLabel = "button_use"})
{
}

void OutOfMovesAlert::createHelperPictures(const LayoutParts& parts, const HelperVO& helper)
{
    parts.image("helper", "helpers/" + helper.name + "Icon");
    // This button declines the offer directly, whereas the close button first opens the exit
    // question. Both pass through tryToRegisterChoice, so only one takes effect.
    parts.button("endGameButton", "panels/cancelButton", LangManager::current().getLang("button_endGame"),
                 [this] { declineOffer(); });
}
