#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;

/// Asks whether to buy something for coins or cash: what it is, what it costs, what the player has.
class ConfirmBuyPanel : public Panel {
public:
    using Init = ConfirmBuyInit;

protected:
    ConfirmBuyInit _init;

    Ref<Image> createPicture(const Parts& parts, const std::string& icon);
    /// The button that buys, and the balance below it.
    Ref<Button> createPrice(const Parts& parts, int cost, const std::string& currency, Button::Action onBuy);

private:
    Ref<TextField> _txtBalance;
    bool _isCash = false;

    void showBalance();
};
