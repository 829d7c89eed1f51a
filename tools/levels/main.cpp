// Plays the levels by the game's own rules and tells how often they are won, and what is wrong with them.
//   levels [7 20-25 30001 …]     these, or all
//     --sample 40                the first world, and of the others only one in so many
//     --games 40                 so many games of each player, 200 if left out
//     --replay 1000              goes the way to win of so many deals as well
// `levels_in_game` shows them.
#include "Judge.h"
#include "Wish.h"
#include "time/Random.h"

#include <cstdio>
#include <iostream>
#include <numeric>

namespace {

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

} // namespace

int main(int count, char** arguments)
{
    const Wish wish({arguments, static_cast<size_t>(count)});
    Random random(1);
    ProgramRun run;
    const Value data = wish.data();
    PredictPairSystem::initData(data["CONFIG"]);
    const auto levels = wish.levelsOf(data);

    std::puts("number tiles layers symbols trial careless normal careful gold gems    feel  name");
    std::vector<std::string> mistakes;
    for (const auto& [number, level] : levels) {
        Judge judge(level, wish.games);
        print(level, judge, judge.play());
        judge.replay(wish.replays);
        mistakes.insert(mistakes.end(), judge.mistakes().begin(), judge.mistakes().end());
    }
    for (const std::string& mistake : mistakes)
        std::cout << mistake << '\n';
    if (mistakes.empty())
        std::cout << levels.size() << " levels, nothing is wrong.\n";
    return mistakes.empty() ? 0 : 1;
}
