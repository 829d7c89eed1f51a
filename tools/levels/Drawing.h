#pragma once

#include <string>

/// What a level's file tells that the game does not need.
struct Drawing {
    std::string file;
    std::string name;
    std::string feel = "normal"; // how hard it shall be

    explicit Drawing(int levelNo);
};
