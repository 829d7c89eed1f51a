#pragma once

#include <string>

/// Properties from a level's file that are not part of the game data.
struct Drawing {
    std::string file;
    std::string name;
    std::string feel = "normal"; // the intended difficulty: "easy", "normal", "hard" or "feast"

    explicit Drawing(int levelNo);
};
