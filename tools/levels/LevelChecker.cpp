#include "LevelChecker.h"

#include "model/Serializer.h"
#include "time/Random.h"
#include "utils/ArrayUtil.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace {

/// The range of games that a normal player should win, in percent.
struct WinRange {
    int minPercent, maxPercent;
};
const std::map<std::string, WinRange> WIN_RANGES{
    {"easy", {85, 100}}, {"normal", {70, 97}}, {"hard", {35, 75}}, {"feast", {60, 95}}};

constexpr size_t MIN_FREE_TILES_AT_START = 6;

/// Takes any two free tiles at a time, whatever their symbols, until the board is empty. Returns whether that succeeds.
/// With `kept` tiles it leaves these, and returns whether they are all free at the same time.
bool canClearBoard(TileGrid grid, const TileGrid::Tiles& kept = {})
{
    while (grid.countTiles() > 0) {
        TileGrid::Tiles free = grid.getSelectableTiles();
        const size_t all = free.size();
        ArrayUtil::removeMultiValuesFromArray(free, kept);
        if (!kept.empty() && all - free.size() == kept.size())
            return true;
        if (free.size() < 2)
            return false;
        for (int i = 0; i < 2; ++i)
            grid.removeTile(**ArrayUtil::takeRandomElement(free));
    }
    return true;
}

} // namespace

LevelChecker::LevelChecker(const LevelVO& level, int games)
    : _level(level), _gamesPerTask(games), _levelFile(level.number)
{
    Random::current().seed(static_cast<uint64_t>(level.number));
}

template <class Game>
int LevelChecker::percentWon(Game game) const
{
    size_t wins = 0;
    for (int i = 0; i < _gamesPerTask; ++i)
        wins += game();
    return percentOfGames(wins);
}

int LevelChecker::percentOfGames(size_t games) const
{
    return (100 * static_cast<int>(games) + _gamesPerTask / 2) / _gamesPerTask;
}

/// Returns how often a game is won, in percent. Repeats the game until it is statistically certain whether that is more
/// or less than half.
template <class Game>
int LevelChecker::reliablePercentWon(Game game)
{
    constexpr int MAX_GAMES = 1000;
    constexpr double STANDARD_DEVIATIONS = 3;
    int wins = 0, games = 0;
    do {
        wins += game();
        ++games;
    } while (games < MAX_GAMES && std::abs(2 * wins - games) <= STANDARD_DEVIATIONS * std::sqrt(games));
    return (100 * wins + games / 2) / games;
}

LevelChecker::Rates LevelChecker::measure()
{
    checkFreeTilesAtStart();
    checkMarkedTiles();
    const auto rate = [this](const SimulatedPlayer& player, const LevelVO::Symbols& symbols, const char* task) {
        return percentWon([&] { return player.play(*deal(symbols, task)).has_value(); });
    };
    Rates rates{};
    const PlainBoard board(_level, _level.tilesDuplicate);
    rates.randomPairsWinPercent = reliablePercentWon([&board] { return canClearBoard(board.grid()); });
    if (rates.randomPairsWinPercent < 50)
        addFault("random pairs empty the board in only " + std::to_string(rates.randomPairsWinPercent) +
                 " of 100 games; make high parts wider at the top and split long rows");
    for (size_t i = 0; i < SIMULATED_PLAYERS.size(); ++i)
        rates.winPercents[i] = rate(SIMULATED_PLAYERS[i], _level.tilesDuplicate, TaskVO::COLLECT_TILES_TASK);
    checkDifficulty(rates.winPercents[1]);
    if (_level.mode == LevelVO::NORMAL_LEVEL) {
        measureGoldRates(rates);
        checkGold(rates);
        rates.gemsTaskWonPercent = rate(SIMULATED_PLAYERS[1], _level.suitsDuplicate, TaskVO::COLLECT_GEMS_TASK);
        checkChests(rates);
    }
    return rates;
}

std::unique_ptr<PlainBoard> LevelChecker::deal(const LevelVO::Symbols& symbols, const char* task) const
{
    auto board = std::make_unique<PlainBoard>(_level, symbols, task);
    PredictPairSystem::predictTiles(*board, {});
    return board;
}

/// Measures how often and how early the golden pair is found. Also simulates the careful player, who often finds it
/// earlier than the normal one.
void LevelChecker::measureGoldRates(Rates& rates)
{
    std::vector<int> matches;
    size_t bare = 0, early = 0, earlyIfCareful = 0;
    const auto isEarly = [this](int taken) { return 8 * taken < _level.totalTiles(); };
    for (int i = 0; i < _gamesPerTask; ++i) {
        const auto board = deal(_level.goldDuplicate, TaskVO::COLLECT_GOLDEN_TASK);
        bare += std::ranges::count_if(board->grid().getSelectableTiles(), &ITile::isGolden) == 2;
        if (const auto taken = SIMULATED_PLAYERS[1].play(*board)) {
            matches.push_back(*taken);
            early += isEarly(*taken);
        }
        const auto taken = SIMULATED_PLAYERS[2].play(*board);
        earlyIfCareful += taken && isEarly(*taken);
    }
    std::ranges::sort(matches);
    rates.goldTaskWonPercent = percentOfGames(matches.size());
    rates.goldFreeAtStartPercent = percentOfGames(bare);
    rates.goldFoundEarlyPercent = percentOfGames(std::max(early, earlyIfCareful));
    rates.pairsUntilGold = matches.empty() ? 0 : matches[matches.size() / 2];
}

/// Reports a golden pair that is found too early or too rarely. Does nothing if the level's designer has only marked
/// pairs that are free at the start: then the golden pair is meant to be found at once.
void LevelChecker::checkGold(const Rates& rates)
{
    constexpr int MAX_FREE_AT_START_PERCENT = 2, MAX_FOUND_EARLY_PERCENT = 10,
                  MIN_FOUND_PERCENT = 70; // number of games out of 100
    const PlainBoard board(_level, _level.tilesDuplicate);
    const auto marked = markedGoldenPairs();
    const auto isFree = [&board](const FixedTiles& pair) {
        return board.getSelectableTilesFor(board.grid().getTiles(pair.places)).size() == pair.places.size();
    };
    if (!marked.empty() && std::ranges::all_of(marked, isFree))
        return;
    const std::string mend = "; mark tiles further in, or let tools/content/levels/maker/mark.mjs do it";
    if (rates.goldFreeAtStartPercent > MAX_FREE_AT_START_PERCENT + maxSamplingError(MAX_FREE_AT_START_PERCENT))
        addFault("the golden pair lies free at the start of " + std::to_string(rates.goldFreeAtStartPercent) +
                 " of 100 games" + mend);
    else if (rates.goldFoundEarlyPercent > MAX_FOUND_EARLY_PERCENT + maxSamplingError(MAX_FOUND_EARLY_PERCENT))
        addFault("the golden pair is found before a quarter of the tiles is gone in " +
                 std::to_string(rates.goldFoundEarlyPercent) + " of 100 games" + mend);
    if (rates.goldTaskWonPercent < MIN_FOUND_PERCENT - maxSamplingError(MIN_FOUND_PERCENT))
        addFault("the golden pair is found in only " + std::to_string(rates.goldTaskWonPercent) +
                 " of 100 games; mark tiles further out, or let tools/content/levels/maker/mark.mjs do it");
}

/// Returns how far a rate may be from its real value by chance, in percent, after `_gamesPerTask` games of each task.
int LevelChecker::maxSamplingError(int rate, int tasks) const
{
    constexpr double STANDARD_DEVIATIONS = 3;
    return static_cast<int>(
        std::ceil(STANDARD_DEVIATIONS * std::sqrt(rate * (100 - rate) / static_cast<double>(tasks * _gamesPerTask))));
}

void LevelChecker::checkFreeTilesAtStart()
{
    const size_t free = PlainBoard(_level, _level.tilesDuplicate).grid().getSelectableTiles().size();
    if (free < MIN_FREE_TILES_AT_START)
        addFault("only " + std::to_string(free) +
                 " tiles are free at the start; change the layout so that 8 or more are");
}

bool LevelChecker::canBeFreeTogether(const std::vector<TilePlace>& places) const
{
    const PlainBoard board(_level, _level.tilesDuplicate);
    const TileGrid::Tiles tiles = board.grid().getTiles(places);
    return reliablePercentWon([&] { return canClearBoard(board.grid(), tiles); }) >= 50;
}

void LevelChecker::checkMarkedTiles()
{
    for (const FixedTiles& fixed : _level.pairs)
        for (const TilePlace& place : fixed.places)
            if (!canBeFreeTogether({place}))
                addFault("a tile marked by \"same\" is seldom free; mark another");
    for (const FixedTiles& pair : markedGoldenPairs())
        if (!canBeFreeTogether(pair.places))
            addFault("the tiles of a golden pair are seldom free together; never mark one above the other, mark tiles "
                     "further out");
}

std::vector<FixedTiles> LevelChecker::markedGoldenPairs() const
{
    const auto gold = _level.tasks.find(TaskVO::COLLECT_GOLDEN_TASK);
    return gold == _level.tasks.end() ? std::vector<FixedTiles>()
                                      : Serializer::deserializePairs(gold->second.params.text());
}

void LevelChecker::checkDifficulty(int wins)
{
    const auto feel = WIN_RANGES.find(_levelFile.difficulty);
    const int chance = 1000 / _gamesPerTask; // how far a rate may be off by chance after so few games, in percent
    if (feel == WIN_RANGES.end())
        return;
    const std::string found = "a normal player wins " + std::to_string(wins) + " of 100 games, too ";
    const std::string hardest = std::to_string(_level.totalTiles() / 4) + ", the hardest";
    if (wins < feel->second.minPercent - chance)
        addFault(found + "few for " + _levelFile.difficulty +
                 "; use fewer layers, or a number of symbols further from " + hardest);
    if (wins > feel->second.maxPercent + chance)
        addFault(found + "many for " + _levelFile.difficulty +
                 "; use more layers or wider parts, or a number of symbols nearer to " + hardest);
}

/// The golden pair, the gems and the whole board give a chest each, so the average of the three counts.
void LevelChecker::checkChests(const Rates& rates)
{
    constexpr int CHESTS = 3, MIN_WON_PERCENT = 70; // in 100 games
    const int won = (rates.goldTaskWonPercent + rates.gemsTaskWonPercent + rates.winPercents[1]) / CHESTS;
    if (won <= MIN_WON_PERCENT - maxSamplingError(MIN_WON_PERCENT, CHESTS))
        addFault("a normal player wins only " + std::to_string(won) +
                 " of 100 games for its chests; let tools/content/levels/maker/tune.mjs choose its number of symbols");
}

void LevelChecker::checkDeals(int deals)
{
    for (int deal = 0; deal < deals; ++deal) {
        PlainBoard board(_level, deal % 2 ? _level.tilesDuplicate : _level.easyTilesDuplicate);
        const auto prediction = PredictPairSystem::predictTiles(board, {});
        if (!prediction.isSuccess || !board.removePairs(prediction.way) || board.grid().countTiles() > 0)
            return addFault("deal " + std::to_string(deal) + " can't be won; use fewer layers and wider parts");
    }
    const std::vector<int>& range = _level.attemptRange;
    for (int deal = 0; deal < deals; ++deal) {
        PlainBoard board(_level, _level.tilesDuplicate);
        const auto prediction = PredictPairSystem::predictTiles(board, range);
        if (!prediction.isSuccess)
            continue; // on a small board, the player can't get stuck with so many tiles left
        const bool isGone = board.removePairs(prediction.way);
        const int left = board.grid().countTiles();
        if (!isGone || board.hasNextMatch() || left < range.front() || left > range.back())
            return addFault("deal " + std::to_string(deal) + " has no dead end with " + std::to_string(range.front()) +
                            " to " + std::to_string(range.back()) + " tiles");
    }
}
