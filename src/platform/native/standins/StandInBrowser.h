#pragma once

#include "native/Browser.h"

/// Opens the desktop's browser. Does nothing with a held clock, so that tests don't open windows.
class StandInBrowser final : public Browser {
    bool show(const std::string& address) override;
};
