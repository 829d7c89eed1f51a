#pragma once

#include "display/Container.h"
#include "text/TextField.h"

#include <string_view>

/// A small label above the button for unlimited time.
class InfinityTimeToolTip : public Container {
public:
    InfinityTimeToolTip();

    /// `key` is the key of a translated text.
    void setLabel(std::string_view key);

private:
    Ref<TextField> _txtLabel;
};
