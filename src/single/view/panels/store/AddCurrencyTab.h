#pragma once

#include "view/panels/store/StoreTab.h"

/// The packages of coins, or cash, from the largest down; decorated while there is a sale.
class AddCurrencyTab : public StoreTab {
public:
    explicit AddCurrencyTab(const std::string& currency);

    /// Its name, "" for none.
    const std::string& sale() const { return _sale; }
    void showMascot();
    void showTween(double duration) override;

private:
    std::string _sale;

    void showTags();
    void createDecorations();
};
