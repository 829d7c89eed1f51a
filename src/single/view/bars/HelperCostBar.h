#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The plate below a booster that the player would have to buy: its price, or the film that pays for it.
class HelperCostBar : public Container {
public:
    static constexpr int UNLIMITED = -1; // a subscriber uses it as often as he likes

    explicit HelperCostBar(std::string helper);

    /// Asks anew whether there is a film instead.
    void setCost(int cost);
    bool hasAdsBtn() const { return _adsBtn->isVisible(); }
    /// As a `Button` wants to know it.
    std::string price() const;

private:
    const std::string _helper;
    Ref<Image> _costBg, _coinIcon, _lampInfinitySign, _adsBtn;
    Ref<TextField> _txtCost;
    int _cost = 0;

    Ref<Image> addPicture(const char* texture, const char* name);
};
