#pragma once

#include "display/Container.h"

#include <string>

/// A booster in a package of the store, with its amount.
class SaleHelperItem : public Container {
public:
    SaleHelperItem(const std::string& helper, int amount);
};
