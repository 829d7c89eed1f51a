#pragma once

#include "native/Browser.h"

/// Opens the desktop's browser, but not in tests, which are recognised by their held clock (`Clock::isHeld`).
class StandInBrowser final : public Browser {
    bool show(const std::string& address) override;
};
