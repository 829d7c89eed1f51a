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

Wish::Wish(std::span<char*> arguments)
{
    content = (std::filesystem::absolute(arguments[0]).parent_path().parent_path() / "content").string();
    for (size_t i = 1; i < arguments.size(); ++i) {
        const std::string word = arguments[i];
        if (word == "--games" && i + 1 < arguments.size())
            games = std::max(std::atoi(arguments[++i]), 1);
        else if (word == "--replay" && i + 1 < arguments.size())
            replays = std::atoi(arguments[++i]);
        else if (word == "--sample" && i + 1 < arguments.size())
            sample = std::max(std::atoi(arguments[++i]), 1);
        else if (word == "--easy")
            isEasy = true;
        else if (word == "--draw" && i + 1 < arguments.size())
            picture = arguments[++i];
        else if (word == "--lamp")
            isLampOn = true;
        else if (word == "--attempts")
            isWhole = true;
        else if (!std::isdigit(static_cast<unsigned char>(word[0]))) {
            std::cerr << '"' << word << "\" is not an option or a level. Levels are numbers such as 7 or 20-25.\n";
            std::exit(1);
        } else {
            const size_t dash = word.find('-');
            const int from = std::atoi(word.c_str());
            numbers.emplace_back(from, dash == std::string::npos ? from : std::atoi(word.c_str() + dash + 1));
        }
    }
}

bool Wish::has(const LevelVO& level) const
{
    if (level.map > 1 && level.number % sample != 0)
        return false;
    return numbers.empty() || std::ranges::any_of(numbers, [&level](const auto& range) {
               return range.first <= level.number && level.number <= range.second;
           });
}

Value Wish::data() const
{
    std::ifstream file(content + "/assets/mobileData.json");
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}

std::map<int, LevelVO> Wish::levelsOf(const Value& data) const
{
    std::map<int, LevelVO> levels;
    for (const Value& row : data["LEVELS"].items())
        if (LevelVO level = Serializer::deserializeLevel(row); has(level)) {
            if (isEasy) {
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
