// Plays levels by the rules of the board alone. Prints how often they are won, and their faults.
//   levels [7 20-25 30001 …]     these levels, or all
//     --sample 40                all levels of the first world, but only every 40th of the others
//     --games 40                 number of games for each simulated player; default: 200
//     --easy                     deals the symbols that players get after several losses
//     --replay 1000              also checks for so many deals that they can be won
// `levels_in_game` draws the levels or plays them in the real game.
#include "LevelChecker.h"
#include "LevelsCommand.h"
#include "time/Random.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iostream>
#include <numeric>
#include <sstream>
#include <thread>
#include <unistd.h>

namespace {

void printRates(const LevelVO& level, const LevelChecker& judge, const LevelChecker::Rates& rates)
{
    const auto symbols = std::accumulate(level.tilesDuplicate.begin(), level.tilesDuplicate.end(), 0);
    std::printf("%6d %5d %6zu %7d %5d %8d %6d %7d", level.number, level.totalTiles(), level.layout.size(), symbols,
                rates.randomPairsWinPercent, rates.winPercents[0], rates.winPercents[1], rates.winPercents[2]);
    if (level.mode == LevelVO::NORMAL_LEVEL)
        std::printf(" %4d %4d %4d %5d %5d", rates.goldTaskWonPercent, rates.gemsTaskWonPercent,
                    rates.goldFreeAtStartPercent, rates.goldFoundEarlyPercent, rates.pairsUntilGold);
    else
        std::printf("%27s", "");
    std::printf("  %6s  %s\n", judge.levelFile().difficulty.c_str(), judge.levelFile().name.c_str());
}

/// Prints the results of a level, its faults, and a zero byte as the end.
void reportLevel(const LevelVO& level, const LevelsCommand& wish)
{
    LevelChecker judge(level, wish.gamesPerLevel);
    printRates(level, judge, judge.measure());
    judge.checkDeals(wish.dealsToCheck);
    for (const std::string& mistake : judge.faults())
        std::puts(mistake.c_str());
    std::putchar(0);
    std::fflush(stdout);
}

/// Starts a process that plays every `step`th level, because only one board can exist in a process. Returns the stream
/// with its output.
FILE* startProcess(const std::map<int, LevelVO>& levels, const LevelsCommand& wish, size_t first, size_t step)
{
    int ends[2];
    const pid_t child = pipe(ends) == 0 ? fork() : -1;
    if (child < 0) {
        std::perror("levels");
        std::exit(1);
    }
    if (child > 0) {
        close(ends[1]);
        return fdopen(ends[0], "r");
    }
    dup2(ends[1], STDOUT_FILENO);
    // closes the inherited streams of the other processes, so that they end when their readers close them
    closefrom(STDERR_FILENO + 1);
    size_t place = 0;
    for (const auto& [number, level] : levels)
        if (place++ % step == first)
            reportLevel(level, wish);
    std::_Exit(0);
}

} // namespace

int main(int count, char** arguments)
{
    const LevelsCommand wish({arguments, static_cast<size_t>(count)});
    Random random(1);
    ProgramRun run;
    const Value data = wish.readGameData();
    PredictPairSystem::initData(data["CONFIG"]);
    const auto levels = wish.selectedLevels(data);

    std::cout << "number tiles layers symbols trial careless normal careful gold gems bare early match    feel  name"
              << std::endl; // flushed, because the new processes would otherwise print it again
    std::vector<FILE*> reports(std::clamp<size_t>(std::thread::hardware_concurrency(), 1, levels.size()));
    for (size_t i = 0; i < reports.size(); ++i)
        reports[i] = startProcess(levels, wish, i, reports.size());
    std::string mistakes;
    char* text = nullptr;
    size_t size = 0;
    for (size_t i = 0; i < levels.size(); ++i) {
        if (getdelim(&text, &size, 0, reports[i % reports.size()]) <= 0) {
            std::cerr << "A process has ended before all its levels were played\n";
            return 1;
        }
        std::istringstream lines(text);
        std::string line;
        std::getline(lines, line);
        std::cout << line << std::endl;
        while (std::getline(lines, line))
            mistakes += line + '\n';
    }
    std::free(text);
    std::cout << (mistakes.empty() ? std::to_string(levels.size()) + " levels, no faults found.\n" : mistakes);
    return mistakes.empty() ? 0 : 1;
}
