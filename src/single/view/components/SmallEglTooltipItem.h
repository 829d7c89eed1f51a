#pragma once

#include "display/Container.h"

#include <string>

/// A part of a reward in a tooltip: a picture with its amount below.
class SmallEglTooltipItem : public Container {
public:
    /// `factor` scales the picture compared with its bounds in the layout.
    SmallEglTooltipItem(const std::string& texture, const std::string& amount, double factor = 1, Point offset = {},
                        const std::string& layout = "SmallEglTooltipItem");
};
