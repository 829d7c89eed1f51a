#pragma once

#include "base/Ref.h"
#include "ui/Screen.h"

#include <functional>
#include <map>
#include <string>

/// The names of all screens. Each screen registers itself next to its own code:
///
///     static const ScreensMap::Route<MapScreen> route{ScreensMap::MAP_SCREEN};
class ScreensMap {
public:
    static constexpr const char *START_SCREEN = "startScreen", *MAP_SCREEN = "mapScreen",
                                *WORLDS_SCREEN = "worldsScreen", *GAME_SCREEN = "gameScreen",
                                *LIVE_OP_MAP_SCREEN = "liveOpMapScreen";

    template <class S>
    struct Route {
        explicit Route(const char* name)
        {
            factories()[name] = [] { return Ref<Screen>(make<S>()); };
        }
    };

    /// Called once at the start. From then on, all screens exist and are only shown and hidden.
    static void createScreens();

private:
    static std::map<std::string, std::function<Ref<Screen>()>>& factories();
};
