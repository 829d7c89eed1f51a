// Measures how long it takes to deal a board of 152 tiles, including the prediction that it can be won.
#include "Bench.h"
#include "BigLevel.h"
#include "systems/board/PlainBoard.h"
#include "systems/board/PredictPairSystem.h"
#include "time/Random.h"

#include <algorithm>
#include <ctime>
#include <vector>

int main()
{
    Random random(1);
    const LevelVO level = bigLevel();
    std::vector<double> milliseconds;
    for (int deal = 0; deal < 2000; ++deal) {
        const std::clock_t begin = std::clock();
        PlainBoard board(level, level.tilesDuplicate);
        PredictPairSystem::predictTiles(board, {4});
        milliseconds.push_back(1000.0 * static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
    }
    std::ranges::sort(milliseconds);
    const int isSlow = Bench::report({"deal", "ms of one core", 5}, milliseconds[milliseconds.size() / 2]);
    return isSlow | Bench::report({"deal", "ms of one core at worst", 20}, milliseconds.back());
}
