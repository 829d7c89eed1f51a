#include "view/bars/SpecialSaleBar.h"

#include "model/ProfileModel.h"

SpecialSaleBar::SpecialSaleBar(OnChange onChange)
    : SaleBar({.layout = "SpecialSaleBar",
               .texture = "bars/specialSaleButton",
               .tooltip = "tooltip_specialSale",
               .isRunning = [] { return ProfileModel::current().isDeal(); },
               .secondsLeft =
                   [] {
                       const auto sale = ProfileModel::current().specialSale();
                       return sale ? sale->secondsLeft() : 0;
                   },
               .updateEvent = ProductEvent::SPECIAL_SALE_UPDATED,
               .tickEvent = ProfileEvent::SALE_COOLDOWN_TICK,
               .panelEvent = OpenPanelEvent::DEALS_PANEL},
              std::move(onChange))
{
}
