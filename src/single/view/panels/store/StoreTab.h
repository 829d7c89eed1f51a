#pragma once

#include "view/panels/store/StoreItem.h"

#include <vector>

/// Base of the store's tabs: a column of packages.
class StoreTab : public Container {
public:
    /// Enables or disables all rows, no matter whether their packages are available.
    void setPurchaseAllowed(bool isEnabled);
    /// Updates the prices of all rows, and whether their packages are available.
    void update();
    void showPaymentProgress(const std::string& productId);
    /// Returns null if this tab doesn't sell the product.
    StoreItem* find(const std::string& productId) const;
    /// For everything that slides into the store. The usual `backOut` goes too far for such a long way and would cover
    /// neighbouring views.
    static Ease slideEase() { return Ease::backOut.withOvershoot(0.4); }
    /// The rows slide in from the right, the lowest first.
    virtual void showTween(double duration);
    /// Lets `part` slide in together with a row, so that it never covers one.
    void slideIn(DisplayObject& part, double duration, size_t row = 0);

protected:
    std::vector<Ref<StoreItem>> _storeItems; // from top to bottom
};
