#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "text/TextField.h"

/// Explains what a booster does or why it can't be used now.
class HelperToolTip : public Container {
public:
    HelperToolTip();

    /// `why` is the reason why the booster can't be used; if it is empty, the booster's description is shown.
    void update(const std::string& helper, const std::string& why);

private:
    const Ref<NineSlice> _background;
    const Ref<TextField> _txtTitle, _txtBody;

    static std::string description(const std::string& helper);
};
