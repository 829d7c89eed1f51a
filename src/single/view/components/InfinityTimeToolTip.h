#pragma once

#include "display/Container.h"
#include "text/TextField.h"

#include <string_view>

/// A small label above a button.
class InfinityTimeToolTip : public Container {
public:
    InfinityTimeToolTip();

    /// The key of its text.
    void setLabel(std::string_view key);

private:
    Ref<TextField> _label;
};
