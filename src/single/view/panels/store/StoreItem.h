#pragma once

#include "display/Container.h"
#include "events/ProductEvent.h"
#include "time/Timer.h"
#include "ui/LayoutParts.h"

#include <string>

/// A row of the store: a package and its price. A tap anywhere on the row buys the package.
class StoreItem : public Container {
public:
    const std::string& productId() const { return _productId; }

    /// Called when the products or the player's data have changed.
    virtual void update() = 0;
    void setPurchaseAllowed(bool isEnabled);
    /// Shows that this package is being paid, until the buttons are enabled again.
    void showPaymentProgress();

protected:
    /// `layout` has a variant for each orientation of the device.
    StoreItem(const std::string& layout, std::string productId);

    const LayoutParts _layoutParts;
    Ref<Button> _buyButton;

    void createBuyButton(const std::string& price, EventType<ProductEvent> request);
    void updatePrice(const std::string& price);
    /// Writes the price and returns the text field that shows it.
    virtual TextField* setPriceText(const std::string& price);
    /// Whether the package can be bought now. Has no effect while a payment is running.
    void setProductAvailable(bool isAvailable);

private:
    const std::string _productId;
    std::string _price;
    bool _isPaying = false; // a payment is running, for this row or another one
    Timer _paymentDotsTimer;
    Ref<DisplayObject> _background;

    void setButtonEnabled(bool isEnabled);
};
