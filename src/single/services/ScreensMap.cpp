/*
 * Registers one screen per name, made by the factory that a Route has stored.
 */
#include "services/ScreensMap.h"

#include "managers/ScreensManager.h"

void ScreensMap::createScreens()
{
    for (const char* name : {START_SCREEN, MAP_SCREEN, WORLDS_SCREEN, GAME_SCREEN, LIVE_OP_MAP_SCREEN})
        ScreensManager::current().registerScreen(name, factories().at(name)());
}

std::map<std::string, std::function<Ref<Screen>()>>& ScreensMap::factories()
{
    // A local static exists before the first Route uses it, whatever the initialization order.
    static std::map<std::string, std::function<Ref<Screen>()>> all;
    return all;
}
