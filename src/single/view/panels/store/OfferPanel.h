#pragma once

#include "model/vos/ProductVO.h"
#include "time/Timer.h"
#include "ui/Panel.h"

class Parts;
struct ProductEvent;

/// Base of the panels that sell one product for money. What the player pays for is credited by `ProductsModel`, whether
/// the panel is still there or not: he may leave at any time.
class OfferPanel : public Panel {
protected:
    /// Prices may change while the panel is open: it keeps the id alone.
    std::string productId;
    /// None when there is nothing to sell.
    const ProductVO* product() const;

    Ref<Button> buyButton; // with the price, or with moving dots while the payment runs

    /// The coins, or the second currency, with their word: `txtCurrency` and `lblCurrency`.
    void createCurrency(const Parts& parts, const std::string& coinsLabel) const;
    /// How long or how many: "3 hours". What has no unit of time is told by the product's own text.
    static std::string livesText(const ProductVO& product);
    void createBuyButton(const Parts& parts, const std::string& texture);

    /// Closes the panel when the device can't pay; to be called when the content is ready.
    void checkStore();

    /// Something was paid for, here or elsewhere, perhaps long ago: it may take the server a while to say so.
    virtual void onPaid(const ProductEvent&) { close(); }
    void endPayment();

private:
    Timer _payment;

    void showPrice();
    void checkStoreAgain();
    void buy();
};
