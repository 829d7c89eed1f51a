#pragma once

#include <functional>
#include <string>

/// The choice of a language.
struct LocalesInit {
    std::function<void()> callback = {}; // once one is chosen
    bool fromStartScreen = false;
};

/// The pages of a world's story.
struct StoryInit {
    std::function<void()> callBack = {}; // after the last page
    bool fromButton = false;
    bool makeDarker = false;
};

/// A level to be played.
struct GameInit {
    int level = 0;
    std::string mode = {};
};
