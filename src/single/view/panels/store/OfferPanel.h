#pragma once

#include "records/ProductVO.h"
#include "time/Timer.h"
#include "ui/Panel.h"

class LayoutParts;
struct ProductEvent;

/// Base of the panels that sell one product for money. `ProductsModel` gives the player what he has paid for, even if
/// he has closed the panel before.
class OfferPanel : public Panel {
protected:
    /// The product itself is not stored, since its price may change while the panel is open.
    std::string productId;
    /// Null if there is nothing to sell.
    const ProductVO* product() const;

    Ref<Button> buyButton; // with the price, or with moving dots while a payment is running

    /// Creates the texts `txtCurrency` and `lblCurrency`: the amount of coins or cash, and the currency's name.
    void createCurrencyTexts(const LayoutParts& parts, const std::string& coinsLabel) const;
    /// How long the player has unlimited lives, such as "3 hours". For products that are not measured in time, returns
    /// the product's own text.
    static std::string livesText(const ProductVO& product);
    void createBuyButton(const LayoutParts& parts, const std::string& texture);

    /// Closes the panel if the device can't pay. Has to be called when the panel's content is ready.
    void loadPricesOrClose();

    /// Called after every payment, perhaps one from another panel or long ago, since the server may confirm it late.
    virtual void onPaymentSuccess(const ProductEvent&) { close(); }
    void stopPaymentProgress();

private:
    Timer _paymentDotsTimer;

    void showPrice();
    void schedulePaymentServiceCheck();
    void buyProduct();
};
