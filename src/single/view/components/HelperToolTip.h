#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"

/// Tells what a booster does, or why it can't be used just now.
class HelperToolTip : public Container {
public:
    explicit HelperToolTip(std::string helper);

    /// With the key of a text that stands in the place of the description; "" for none.
    void update(const std::string& textKey);

private:
    const std::string _helper;
    const Ref<NineSlice> _support;
    const Ref<TextField> _txtTitle, _txtBody;

    std::string description() const;
};
