#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class LayoutParts;

/// Base of the panels that ask whether to buy something for coins or cash. Shows a picture, the price and the player's
/// balance.
class ConfirmBuyPanel : public Panel {
public:
    using Init = ConfirmBuyInit;

protected:
    ConfirmBuyInit _init;

    Ref<Image> createPicture(const LayoutParts& parts, const std::string& icon);
    /// Creates the button that shows the price and buys, and the balance below it.
    Ref<Button> createBuyButton(const LayoutParts& parts, int cost, const std::string& currency, Button::Action onBuy);

private:
    Ref<TextField> _txtBalance;
    bool _isPaidWithCash = false;

    void updateBalance();
};
