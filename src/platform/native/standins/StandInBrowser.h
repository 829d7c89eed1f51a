#pragma once

#include "native/Browser.h"

/// The desk's own browser; none while the clock is held, so that no test opens a window.
class StandInBrowser final : public Browser {
    bool show(const std::string& address) override;
};
