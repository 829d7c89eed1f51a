#pragma once

#include "view/panels/store/StoreItem.h"

#include <vector>

/// One side of the store, a column of rows.
class StoreTab : public Container {
public:
    /// Enables all rows or none, whatever they say themselves.
    void setBuyEnabled(bool isEnabled);
    /// They show again what they say.
    void update();
    void showPayment(const std::string& productId);
    /// None for what this side does not sell.
    StoreItem* find(const std::string& productId) const;
    /// Of all that slides into the store: from so far away, the usual one would lead over what lies beside it.
    static Ease swing() { return Ease::backOut.by(0.4); }
    /// The rows slide in from the right, the lowest first.
    virtual void showTween(double duration);
    /// With this row, so that it never lies on one.
    void slideIn(DisplayObject& part, double duration, size_t row = 0);

protected:
    std::vector<Ref<StoreItem>> _rows; // from the top
};
