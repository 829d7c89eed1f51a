#include "native/standins/StandInDeviceSettings.h"

#include <SDL.h>

void StandInDeviceSettings::showPointer(bool isShown)
{
    SDL_ShowCursor(isShown ? SDL_ENABLE : SDL_DISABLE);
}

void StandInDeviceSettings::resetPointer()
{
    SDL_SetCursor(SDL_GetDefaultCursor());
}
