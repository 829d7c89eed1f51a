#pragma once

#include "LevelFile.h"
#include "SimulatedPlayer.h"
#include "systems/board/PlainBoard.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

/// Plays one level many times, by the game's rules and with the game's deals, and lists its faults.
class Judge {
public:
    Judge(const LevelVO& level, int games);

    /// Results in percent of the games. `wins` is for each of the `PLAYERS`; `gold` and `gems` are how often the normal
    /// player completes those tasks.
    struct Rates {
        int trial; // how often the board can be cleared by taking any two free tiles at a time
        std::array<int, PLAYERS.size()> wins;
        int gold, gems;
        // how often both golden tiles are free at the start; how often they are found before a quarter of the tiles is
        // gone
        int bare, early;
        int match; // the number of pairs that are usually taken until the golden pair is found
    };
    Rates play();
    /// Checks for so many deals that the predicted moves clear the board, and that the game can create dead ends of the
    /// intended size.
    void replay(int deals);

    const Drawing& drawing() const { return _drawing; }
    /// Each fault with advice how to mend it.
    const std::vector<std::string>& mistakes() const { return _mistakes; }

private:
    const LevelVO& _level;
    const int _games;
    const Drawing _drawing;
    std::vector<std::string> _mistakes;

    void tell(const std::string& mistake) { _mistakes.push_back(_drawing.file + ": " + mistake); }
    void checkStart();
    void checkMarks();
    void checkFeel(int wins);
    void checkChests(const Rates& rates);
    void playForGold(Rates& rates);
    void checkGold(const Rates& rates);
    std::vector<FixedTiles> markedPairs() const;
    int byChance(int rate, int tasks = 1) const;
    int percentOf(size_t games) const;
    bool comeFree(const std::vector<TilePlace>& places) const;
    std::unique_ptr<PlainBoard> deal(const LevelVO::Symbols& symbols, const char* task) const;
    template <class Game>
    int rateOf(Game game) const;
    template <class Game>
    static int sureRateOf(Game game);
};
