/*
 * Registers a screen for each listed name, built by its maker or, without one, as a `PlainScreen`.
 * Makers must therefore be added before `createScreens` runs.
 */
#include "controller/ScreensMap.h"

#include "managers/ScreensManager.h"
#include "view/screens/PlainScreen.h"

void ScreensMap::createScreens()
{
    for (const char* name : {START_SCREEN, MAP_SCREEN, WORLDS_SCREEN, GAME_SCREEN, LIVE_OP_MAP_SCREEN}) {
        const auto maker = makers().find(name);
        ScreensManager::current().registerScreen(name, maker == makers().end() ? Ref<Screen>(make<PlainScreen>(name))
                                                                               : maker->second());
    }
}

std::map<std::string, std::function<Ref<Screen>()>>& ScreensMap::makers()
{
    // Created on the first call, so it is ready even during static initialisation.
    static std::map<std::string, std::function<Ref<Screen>()>> all;
    return all;
}
