// Plays the levels by the game's own rules and tells how often they are won, and what is wrong with them.
//   levels [7 20-25 30001 …]     these, or all
//     --sample 40                the first world, and of the others only one in so many
//     --games 40                 so many games of each player, 200 if left out
//     --replay 1000              goes the way to win of so many deals as well
//     --attempts                 a normal player lives through them in the real game, with clock, tasks and offers
//     --draw FILE.png [--lamp]   only draws them; under the lamp free tiles are bright
#include "Attempts.h"
#include "Judge.h"
#include "Sheet.h"
#include "Shot.h"
#include "codec/Json.h"
#include "model/LevelsModel.h"
#include "time/Random.h"

#include <cctype>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <iterator>
#include <numeric>
#include <span>

namespace {

struct Wish {
    std::vector<std::pair<int, int>> numbers; // from and to
    int games = 200;
    int replays = 0;
    int sample = 1;
    std::string picture;
    bool isLampOn = false;
    bool isWhole = false; // attempts, not boards alone
    std::string unknown; // a word that means nothing here

    explicit Wish(std::span<char*> words)
    {
        for (size_t i = 0; i < words.size(); ++i) {
            const std::string word = words[i];
            if (word == "--games" && i + 1 < words.size())
                games = std::max(std::atoi(words[++i]), 1);
            else if (word == "--replay" && i + 1 < words.size())
                replays = std::atoi(words[++i]);
            else if (word == "--sample" && i + 1 < words.size())
                sample = std::max(std::atoi(words[++i]), 1);
            else if (word == "--draw" && i + 1 < words.size())
                picture = words[++i];
            else if (word == "--lamp")
                isLampOn = true;
            else if (word == "--attempts")
                isWhole = true;
            else if (!std::isdigit(static_cast<unsigned char>(word[0])))
                unknown = word;
            else {
                const size_t dash = word.find('-');
                const int from = std::atoi(word.c_str());
                numbers.emplace_back(from, dash == std::string::npos ? from : std::atoi(word.c_str() + dash + 1));
            }
        }
    }
    bool has(const LevelVO& level) const
    {
        if (level.map > 1 && level.number % sample != 0)
            return false;
        return numbers.empty() || std::ranges::any_of(numbers, [&level](const auto& range) {
                   return range.first <= level.number && level.number <= range.second;
               });
    }
};

Value gameData(const std::string& content)
{
    std::ifstream file(content + "/assets/mobileData.json");
    return Json::read(std::string(std::istreambuf_iterator(file), {})).value_or(Value());
}

void print(const LevelVO& level, const Judge& judge, const Judge::Rates& rates)
{
    const auto symbols = std::accumulate(level.tilesDuplicate.begin(), level.tilesDuplicate.end(), 0);
    std::printf("%6d %5d %6zu %7d %5d %8d %6d %7d", level.number, level.totalTiles(), level.layout.size(), symbols,
                rates.trial, rates.wins[0], rates.wins[1], rates.wins[2]);
    if (level.mode == LevelVO::NORMAL)
        std::printf(" %4d %4d", rates.gold, rates.gems);
    else
        std::printf("          ");
    std::printf("  %6s  %s\n", judge.drawing().feel.c_str(), judge.drawing().name.c_str());
    std::fflush(stdout);
}

int play(const std::vector<const LevelVO*>& levels, const Wish& wish)
{
    std::puts("number tiles layers symbols trial careless normal careful gold gems    feel  name");
    std::vector<std::string> mistakes;
    for (const LevelVO* level : levels) {
        Judge judge(*level, wish.games);
        print(*level, judge, judge.play());
        judge.replay(wish.replays);
        mistakes.insert(mistakes.end(), judge.mistakes().begin(), judge.mistakes().end());
    }
    for (const std::string& mistake : mistakes)
        std::cout << mistake << '\n';
    if (mistakes.empty())
        std::cout << levels.size() << " levels, nothing is wrong.\n";
    return mistakes.empty() ? 0 : 1;
}

int draw(const std::vector<const LevelVO*>& levels, const Wish& wish, const std::string& content)
{
    setenv("SDL_VIDEODRIVER", "offscreen", 0);
    std::vector<Sheet::Level> shown;
    for (const LevelVO* level : levels)
        shown.push_back({level->number, std::to_string(level->number) + " " + Drawing(level->number).name + " · " +
                                            std::to_string(level->totalTiles())});
    return Sheet::draw(shown, wish.isLampOn, content, wish.picture) ? 0 : 1;
}

} // namespace

int main(int count, char** arguments)
{
    const Wish wish({arguments + 1, static_cast<size_t>(count - 1)});
    if (!wish.unknown.empty()) {
        std::cerr << '"' << wish.unknown << "\" is no level; write numbers such as 7 or 20-25\n";
        return 1;
    }
    const std::string content = Shot::contentFolder(arguments[0]);
    if (wish.isWhole) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        setenv("SDL_AUDIODRIVER", "dummy", 0);
        Attempts(content).play([&wish](const LevelVO& level) { return wish.has(level); });
        return 0;
    }
    Random random(1);
    ProgramRun run;
    const Value data = gameData(content);
    PredictPairSystem::initData(data["CONFIG"]);
    LevelsModel table;
    table.loadLevels(data["LEVELS"]);
    std::vector<const LevelVO*> levels;
    for (const auto& [number, level] : table.levels())
        if (wish.has(level))
            levels.push_back(&level);
    if (levels.empty()) {
        std::cerr << "There are no such levels; node tools/content/build.mjs makes their table\n";
        return 1;
    }
    return wish.picture.empty() ? play(levels, wish) : draw(levels, wish, content);
}
