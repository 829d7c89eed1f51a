#pragma once

#include "display/Container.h"

#include <string>

/// One thing of a gift in a tooltip, with its amount below.
class SmallEglTooltipItem : public Container {
public:
    /// The factor makes the picture larger or smaller than its place.
    SmallEglTooltipItem(const std::string& texture, const std::string& amount, double factor = 1, Point offset = {},
                        const std::string& layout = "SmallEglTooltipItem");
};
