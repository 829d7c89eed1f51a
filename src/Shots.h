#pragma once

#include <array>
#include <map>
#include <string>
#include <string_view>

/// Takes pictures of all views on several devices, without a display.
struct Shots {
    /// Names for the option "open" that are not panels or alerts.
    static constexpr std::array<std::string_view, 7> SCREENS{
        "startScreen", "gameScreen", "mapScreen", "worldsScreen", "liveOpMapScreen", "tutorials", "story"};

    /// `options` are the program's options: "shots" is the folder for the pictures, "open" selects one view, "device"
    /// one device and "locale" the language. Returns false if content is missing or a view could not be opened.
    static bool take(const std::map<std::string, std::string>& options);
};
