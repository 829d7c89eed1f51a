#pragma once

#include "model/vos/LevelVO.h"

#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

/// What is asked for in the command line: which levels, and what to do with them.
struct Wish {
    std::vector<std::pair<int, int>> numbers; // from and to
    int games = 200;
    int replays = 0;
    int sample = 1;
    bool isEasy = false; // with the symbols of easy attempts
    std::string picture;
    bool isLampOn = false;
    bool isWhole = false; // attempts, not boards alone
    std::string content;  // the folder of the game's content

    /// Ends the program at a word that means nothing.
    explicit Wish(std::span<char*> arguments);

    bool has(const LevelVO& level) const;
    /// The game data.
    Value data() const;
    /// The wanted levels. Ends the program when there are none.
    std::map<int, LevelVO> levelsOf(const Value& data) const;
};
