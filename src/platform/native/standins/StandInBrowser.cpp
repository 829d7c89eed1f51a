#include "native/standins/StandInBrowser.h"

#include "time/Clock.h"

#include <SDL.h>

bool StandInBrowser::show(const std::string& address)
{
    return Clock::current().isHeld() || SDL_OpenURL(address.c_str()) == 0; // safe, since no shell is involved
}
