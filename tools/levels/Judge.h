#pragma once

#include "Drawing.h"
#include "Player.h"
#include "systems/board/PlainBoard.h"

#include <array>
#include <memory>
#include <string>
#include <vector>

/// Plays one level many times, by the game's own rules and deals, and tells what is wrong with it.
class Judge {
public:
    Judge(const LevelVO& level, int games);

    /// In 100 games: how often each player clears the board, and the normal one finds the golden pair or the gems.
    struct Rates {
        int trial; // boards that get empty when any two free tiles are taken at a time
        std::array<int, PLAYERS.size()> wins;
        int gold, gems;
        int bare, early; // the golden pair lies free at the start; is found before a quarter of the tiles is gone
        int match;       // as which pair it is usually taken
    };
    Rates play();
    /// Deals it so often, goes the way to win by the rules alone, and looks for dead ends of the wanted size.
    void replay(int deals);

    const Drawing& drawing() const { return _drawing; }
    /// What is wrong, and what to do.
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
