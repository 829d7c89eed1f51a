#pragma once

#include "model/vos/LevelVO.h"

#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

/// The command line of `levels` and `levels_in_game`: which levels, and what to do with them.
struct LevelsCommand {
    std::vector<std::pair<int, int>> levelRanges; // ranges of level numbers, both ends included
    int gamesPerLevel = 200;
    int dealsToCheck = 0;
    int everyNthLevel = 1;
    bool usesEasySymbols = false; // deals the symbols that make a level easier after several losses
    std::string pictureFile;
    bool isLampOn = false;
    bool playsAttempts = false; // plays whole attempts in the real game instead of the board alone
    std::string contentFolder;  // where the build has written the game data and the pictures

    /// Ends the program if an argument is not valid.
    explicit LevelsCommand(std::span<char*> arguments);

    bool isSelected(const LevelVO& level) const;
    /// Returns an empty value if the content has not been built.
    Value readGameData() const;
    /// Returns the selected levels. Ends the program if there are none.
    std::map<int, LevelVO> selectedLevels(const Value& data) const;
};
