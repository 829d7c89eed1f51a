/*
 * Adapts `NoLifeAlert` to energy. The constructor supplies the layout and the keys, and the base
 * calls the three overrides to learn when to close, to sell energy and to react to a refusal.
 */
#include "view/alerts/NoEnergyAlert.h"

#include "model/CrossPromotionModel.h"
#include "model/EnergyModel.h"
#include "model/HelpersModel.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"

static const EventsMap::Route<NoEnergyAlert> route{OpenAlertEvent::NO_ENERGY_ALERT};

NoEnergyAlert::NoEnergyAlert()
    : NoLifeAlert({.layout = "NoEnergyAlert",
                   .textKeyPrefix = "alert_noEnergy",
                   .icon = "energyIcon",
                   .buyButtonLayoutKey = "addEnergyButton",
                   .buyButtonLabel = "button_addEnergy"})
{
}

bool NoEnergyAlert::hasLivesOrEnergy() const
{
    return EnergyModel::current().fullEnergy() > 0;
}

void NoEnergyAlert::offerLivesOrEnergy(const Ref<PendingAction>& level)
{
    ConfirmBuyHelperPanel::offerHelper(HelpersModel::REFILL_ENERGY, level);
}

void NoEnergyAlert::onCancelled()
{
    const char* slot = CrossPromotionModel::OUT_OF_LIVES_SLOT;
    // Offline, or if the slot has no games, a refusal just closes the alert and nothing else
    // opens.
    if (Context::isOnline() && CrossPromotionModel::current().hasPromoGames(slot))
        dispatcher->send(OpenPanelEvent::CROSS_PROMOTION_PANEL, {.initObj = {.slot = slot}});
}
