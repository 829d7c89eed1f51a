#pragma once

#include "view/panels/store/StoreTab.h"

/// The store's packages of coins or cash, the largest first. Decorated during a sale.
class AddCurrencyTab : public StoreTab {
public:
    explicit AddCurrencyTab(const std::string& currency);

    /// The name of the sale; "" if there is none.
    const std::string& sale() const { return _saleName; }
    void showMascot();
    void showTween(double duration) override;

private:
    std::string _saleName;

    void showGoodValueTags();
    void createDecorations();
};
