#pragma once

#include <string>

/// Properties from a level's file that are not part of the game data.
struct LevelFile {
    std::string path;
    std::string name;
    std::string difficulty = "normal"; // the intended difficulty: "easy", "normal", "hard" or "feast"

    explicit LevelFile(int levelNo);
};
