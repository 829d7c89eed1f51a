#pragma once

#include "model/vos/LevelVO.h"

#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

/// The command line of `levels` and `levels_in_game`: which levels, and what to do with them.
struct Wish {
    std::vector<std::pair<int, int>> numbers; // ranges of level numbers, both ends included
    int games = 200;
    int replays = 0;
    int sample = 1;
    bool isEasy = false; // uses the symbols of easy attempts
    std::string picture;
    bool isLampOn = false;
    bool isWhole = false; // plays whole attempts in the real game instead of the board alone
    std::string content;  // the folder of the built content

    /// Ends the program if an argument is not valid.
    explicit Wish(std::span<char*> arguments);

    bool has(const LevelVO& level) const;
    /// Reads the game data.
    Value data() const;
    /// Returns the selected levels. Ends the program if there are none.
    std::map<int, LevelVO> levelsOf(const Value& data) const;
};
