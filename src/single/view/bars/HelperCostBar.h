#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The plate below a booster that the player has to pay for. Shows the price, or that the player can watch an ad
/// instead.
class HelperCostBar : public Container {
public:
    static constexpr int UNLIMITED_USE_COST = -1; // the cost for a subscriber, who can always use the lamp

    explicit HelperCostBar(std::string helper);

    /// Also checks whether an ad can be watched instead.
    void setCost(int cost);
    bool hasAdsBtn() const { return _adIcon->isVisible(); }
    /// The price as `Button::setPrice` takes it: a number of coins, `Button::AD_PRICE`, or "" if the use is unlimited.
    std::string price() const;

private:
    const std::string _helper;
    Ref<Image> _costBackground, _coinIcon, _lampInfinitySign, _adIcon;
    Ref<TextField> _txtCost;
    int _cost = 0;

    Ref<Image> addPicture(const char* texture, const char* name);
};
