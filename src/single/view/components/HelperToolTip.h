#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"

/// Tells what a booster does, or why a tap on it does nothing just now.
class HelperToolTip : public Container {
public:
    HelperToolTip();

    /// Why a tap does nothing; "" where it does what the booster's description says.
    void update(const std::string& helper, const std::string& why);

private:
    const Ref<NineSlice> _support;
    const Ref<TextField> _txtTitle, _txtBody;

    static std::string description(const std::string& helper);
};
