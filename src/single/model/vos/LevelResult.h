#pragma once

/// How one attempt at a level went, as it is reported.
struct LevelResult {
    int levelNo = 0;
    int score = 0;
    int stars = 0;
    bool isFails = false;
    bool isFuuu = false; // lost with few tiles left
    int boosters_used = 0;
    int difficulty = 0;
    int rigMode = 0;
    int ttf = 0; // seconds
};
