#include "native/standins/StandInBrowser.h"

#include "time/Clock.h"

#include <SDL.h>

bool StandInBrowser::show(const std::string& address)
{
    // `SDL_OpenURL` uses no shell, so an address can't run commands.
    return Clock::current().isHeld() || SDL_OpenURL(address.c_str()) == 0;
}
