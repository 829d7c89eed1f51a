#include "LevelsCommand.h"

#include "codec/Json.h"
#include "model/Serializer.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <iterator>

LevelsCommand::LevelsCommand(std::span<char*> arguments)
{
    contentFolder = (std::filesystem::absolute(arguments[0]).parent_path().parent_path() / "content").string();
    for (size_t i = 1; i < arguments.size(); ++i) {
        const std::string word = arguments[i];
        if (word == "--games" && i + 1 < arguments.size())
            gamesPerLevel = std::max(std::atoi(arguments[++i]), 1);
        else if (word == "--replay" && i + 1 < arguments.size())
            dealsToCheck = std::atoi(arguments[++i]);
        else if (word == "--sample" && i + 1 < arguments.size())
            everyNthLevel = std::max(std::atoi(arguments[++i]), 1);
        else if (word == "--easy")
            usesEasySymbols = true;
        else if (word == "--draw" && i + 1 < arguments.size())
            pictureFile = arguments[++i];
        else if (word == "--lamp")
            isLampOn = true;
        else if (word == "--attempts")
            playsAttempts = true;
        else if (!std::isdigit(static_cast<unsigned char>(word[0]))) {
            std::cerr << '"' << word << "\" is not an option or a level. Levels are numbers such as 7 or 20-25.\n";
            std::exit(1);
        } else {
            const size_t dash = word.find('-');
            const int from = std::atoi(word.c_str());
            levelRanges.emplace_back(from, dash == std::string::npos ? from : std::atoi(word.c_str() + dash + 1));
        }
    }
}

bool LevelsCommand::isSelected(const LevelVO& level) const
{
    if (level.map > 1 && level.number % everyNthLevel != 0)
        return false;
    return levelRanges.empty() || std::ranges::any_of(levelRanges, [&level](const auto& range) {
               return range.first <= level.number && level.number <= range.second;
           });
}

Value LevelsCommand::readGameData() const
{
    std::ifstream file(contentFolder + "/assets/mobileData.json");
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}

std::map<int, LevelVO> LevelsCommand::selectedLevels(const Value& data) const
{
    std::map<int, LevelVO> levels;
    for (const Value& row : data["LEVELS"].items())
        if (LevelVO level = Serializer::deserializeLevel(row); isSelected(level)) {
            if (usesEasySymbols) {
                level.tilesDuplicate = level.easyTilesDuplicate;
                level.goldDuplicate = level.easyGoldDuplicate;
                level.suitsDuplicate = level.easySuitsDuplicate;
            }
            levels[level.number] = std::move(level);
        }
    if (levels.empty()) {
        std::cerr << "No such levels found. node tools/content/build.mjs builds the game data with the levels.\n";
        std::exit(1);
    }
    return levels;
}
