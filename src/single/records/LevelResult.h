#pragma once

/// The result of an attempt as it is sent to the server.
struct LevelResult {
    int levelNo = 0;
    int score = 0;
    int stars = 0;
    bool isLost = false;
    bool isFuuu = false; // lost with only a few tiles left
    int boosters_used = 0;
    int difficulty = 0; // which of the level's three tasks was played, from 0
    int rigMode = 0;    // see `PredictionLevelSystem::RigMode`
    int ttf = 0;        // "time to finish": seconds for the whole board at the player's pace; 0 if the level was lost
};
