#pragma once

#include "display/Container.h"
#include "events/ProductEvent.h"
#include "time/Timer.h"
#include "ui/Parts.h"

#include <string>

/// A row of the store: what there is, and what it costs. All of it is the buy button.
class StoreItem : public Container {
public:
    const std::string& productId() const { return _productId; }

    /// The catalogue or the player has changed.
    virtual void update() = 0;
    void setBuyEnabled(bool isEnabled);
    /// Until the buttons are enabled again.
    void showPayment();

protected:
    /// The layout has a form for each way of holding the device.
    StoreItem(const std::string& layout, std::string productId);

    const Parts _parts;
    Ref<Button> _buyButton;

    void createBuyButton(const std::string& price, EventType<ProductEvent> request);
    void showPrice(const std::string& price);
    /// Where the row has it: the field in which it stands now.
    virtual TextField* writePrice(const std::string& price);
    /// What the row says of itself. It counts for nothing while something is being paid.
    void setAvailable(bool isAvailable);

private:
    const std::string _productId;
    std::string _price;
    bool _isPaying = false; // for this row or another one
    Timer _payment;
    Ref<DisplayObject> _support;

    void setEnabled(bool isEnabled);
};
