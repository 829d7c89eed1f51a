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
    /// The rows slide in from the right, the lowest first.
    virtual void showTween(double duration);

protected:
    std::vector<Ref<StoreItem>> _rows; // from the top
};
