#pragma once

#include "display/Container.h"

#include <string>

/// A booster and how many of it a pack holds.
class SaleHelperItem : public Container {
public:
    SaleHelperItem(const std::string& helper, int amount);
};
