#pragma once

#include "LevelFile.h"
#include "SimulatedPlayer.h"
#include "systems/board/PlainBoard.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

/// Plays one level many times, by the game's rules and with the game's deals, and lists its faults.
class LevelChecker {
public:
    LevelChecker(const LevelVO& level, int games);

    /// Results in percent of the games. `winPercents` has a number for each of the `SIMULATED_PLAYERS`;
    /// `goldTaskWonPercent` and `gemsTaskWonPercent` tell how often the normal player completes those tasks.
    struct Rates {
        int randomPairsWinPercent; // how often the board can be cleared by taking any two free tiles at a time
        std::array<int, SIMULATED_PLAYERS.size()> winPercents;
        int goldTaskWonPercent, gemsTaskWonPercent;
        // how often both golden tiles are free at the start; how often they are found before a quarter of the tiles is
        // gone
        int goldFreeAtStartPercent, goldFoundEarlyPercent;
        int pairsUntilGold; // the number of pairs that are usually taken until the golden pair is found
    };
    Rates measure();
    /// Deals the board so many times, and checks that the predicted moves clear it. Then checks that the game can deal
    /// it so that the player gets stuck with the intended number of tiles left.
    void checkDeals(int deals);

    const LevelFile& levelFile() const { return _levelFile; }
    /// Each fault with advice how to mend it.
    const std::vector<std::string>& faults() const { return _faults; }

private:
    const LevelVO& _level;
    const int _gamesPerTask;
    const LevelFile _levelFile;
    std::vector<std::string> _faults;

    void addFault(const std::string& mistake) { _faults.push_back(_levelFile.path + ": " + mistake); }
    void checkFreeTilesAtStart();
    void checkMarkedTiles();
    void checkDifficulty(int wins);
    void checkChests(const Rates& rates);
    void measureGoldRates(Rates& rates);
    void checkGold(const Rates& rates);
    std::vector<FixedTiles> markedGoldenPairs() const;
    int maxSamplingError(int rate, int tasks = 1) const;
    int percentOfGames(size_t games) const;
    bool canBeFreeTogether(const std::vector<TilePlace>& places) const;
    std::unique_ptr<PlainBoard> deal(const LevelVO::Symbols& symbols, const char* task) const;
    template <class Game>
    int percentWon(Game game) const;
    template <class Game>
    static int reliablePercentWon(Game game);
};
