/*
 * Describes the special sale to the shared sale button. Visibility and remaining time are both
 * read from the current profile whenever the button updates, so nothing about the sale is stored
 * here.
 */
#include "view/bars/SpecialSaleBar.h"

#include "model/ProfileModel.h"

SpecialSaleBar::SpecialSaleBar(OnChange onChange)
    : SaleBar({.layout = "SpecialSaleBar",
               .texture = "bars/specialSaleButton",
               .tooltip = "tooltip_specialSale",
               .isRunning = [] { return ProfileModel::current().isDeal(); },
               .secondsLeft =
                   [] {
                       // Without a sale the countdown gets 0.
                       const auto sale = ProfileModel::current().specialSale();
                       return sale ? sale->secondsLeft() : 0;
                   },
               .offerChangeEvent = ProductEvent::SPECIAL_SALE_UPDATED,
               .timeUpdateEvent = ProfileEvent::SALE_COOLDOWN_TICK,
               .openPanelEvent = OpenPanelEvent::DEALS_PANEL},
              std::move(onChange))
{
}
