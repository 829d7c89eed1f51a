#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

/// Pictures of every view that exists, upright and wide, on a phone and a tablet, made without a display.
struct Shots {
    /// What can be named besides panels and alerts.
    static constexpr std::array<std::string_view, 7> SCREENS{
        "startScreen", "gameScreen", "mapScreen", "worldsScreen", "liveOpMapScreen", "tutorials", "story"};

    /// The options are those of the program; "shots" is the folder, "open" the name of the
    /// only view that is wanted, "locale" the language.
    /// False when a view lacks content or cannot be reached.
    static bool take(const std::map<std::string, std::string>& options);
};
