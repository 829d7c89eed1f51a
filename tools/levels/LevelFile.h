#pragma once

#include <string>

/// Properties from a level's file that are not part of the game data.
struct LevelFile {
    std::string path;
    std::string name;
    /// The intended difficulty: "easy", "normal", "hard" or "feast" (the last level of a zone).
    std::string difficulty = "normal";

    explicit LevelFile(int levelNo);
};
