#pragma once

#include "native/Browser.h"
#include "time/Clock.h"

#include <SDL.h>

/// The desk's own browser; none while the clock is held, so that no test opens a window.
class StandInBrowser final : public Browser {
    bool show(const std::string& address) override
    {
        return Clock::current().isHeld() || SDL_OpenURL(address.c_str()) == 0; // one argument, no shell
    }
};
