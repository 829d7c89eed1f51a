/*
 * Describes the progressive sale to the shared sale button: its looks, its events and two
 * functions that read the current profile afresh at each call, so that the button follows a
 * profile that has been replaced.
 */
#include "view/bars/ProgressiveSaleBar.h"

#include "model/ProfileModel.h"
#include "services/Context.h"

ProgressiveSaleBar::ProgressiveSaleBar(OnChange onChange)
    : SaleBar({.layout = "ProgressiveSaleBar",
               .texture = "bars/progressiveSaleButton",
               .tooltip = "tooltip_progressiveSale",
               .isRunning = [] { return Context::isOnline() && ProfileModel::current().isProgressiveSale(); },
               .secondsLeft =
                   [] {
                       // Without a sale the countdown gets 0.
                       const auto sale = ProfileModel::current().progressiveSale();
                       return sale ? sale->secondsLeft() : 0;
                   },
               .offerChangeEvent = ProductEvent::PROGRESSIVE_SALE_UPDATED,
               .timeUpdateEvent = ProfileEvent::PROGRESSIVE_SALE_COOLDOWN_TICK,
               .openPanelEvent = OpenPanelEvent::PROGRESSIVE_SALE_PANEL},
              std::move(onChange))
{
}
