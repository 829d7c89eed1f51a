/*
 * Plays a board to its end on a copy of its grid and reports the order of matches. `play` removes
 * free pairs until the task is done, the copy is empty or the limits are used up; at a dead end it
 * swaps tiles in the copy and on the board alike. One loop around it deals anew until a game is
 * won, the other until a stored dead end fits the wanted range and is put back on the board. The
 * functions at the end rate free tiles and need no simulation.
 */
#include "systems/board/PredictPairSystem.h"

#include "utils/ArrayUtil.h"
#include "utils/MathUtil.h"

#include <algorithm>
#include <limits>
#include <optional>

namespace {

using Tiles = TileGrid::Tiles;
using Pair = PredictPairSystem::Pair;
using MatchSequence = PredictPairSystem::MatchSequence;

ITile* takePartner(const ITile& tile, Tiles& tiles)
{
    const auto partner = std::ranges::find_if(tiles, [&](const ITile* other) { return tile.matches(*other); });
    if (partner == tiles.end())
        return nullptr;
    ITile* found = *partner;
    tiles.erase(partner);
    return found;
}

ITile* takeFirstTile(Tiles& tiles)
{
    ITile* first = tiles.front();
    tiles.erase(tiles.begin());
    return first;
}

/// A simulated game on a copy of the board's grid.
class Simulation {
public:
    // Until a first good state is saved, a return leads to the full grid and an empty sequence.
    // `_tiles` must stay declared before `_lastGoodState`, which copies it.
    Simulation(IAbstractBoard& board, bool keepsDeadEnds)
        : _board(board), _keepsDeadEnds(keepsDeadEnds), _tiles(board.grid()), _lastGoodState{_tiles, {}}
    {
    }

    void play()
    {
        // `resolveDeadEnd` may return true without having freed a pair, hence the check before
        // `takePair`; the next round searches the grid again.
        while (!_isTaskDone && (hasPair() || resolveDeadEnd()))
            if (!_freePairs.empty())
                takePair();
    }

    const MatchSequence& matchSequence() const { return _matchSequence; }
    int tilesLeft() const { return _tiles.countTiles(); }
    bool isWon() const { return _isTaskDone || tilesLeft() == 0; }
    std::string traceInfo(int makeLoseAttempt) const
    {
        return "reshuffleAttempts = " + std::to_string(_reshuffleAttempts) +
               "\nrestoreAttempts = " + std::to_string(_restoreAttempts) +
               "\nmakeLoseAttempt = " + std::to_string(makeLoseAttempt) +
               (_goldenMoves.empty() ? "" : "\n golden reshuffled tiles:" + _goldenMoves);
    }
    int closeAttempt(const std::vector<int>& range) const
    {
        // For the range [4, 8], a game won by its task with 6 tiles left gives 8 + 6 = 14; an
        // emptied board or a lost game gives 8.
        return (range.empty() ? 0 : range.back()) + (isWon() ? tilesLeft() : 0);
    }

    /// Moves the board's tiles to where they lay in a simulated game that got stuck with `from` to `to` tiles left.
    /// Returns false if no simulated game has ended like that.
    bool restoreDeadEnd(int from, int to)
    {
        std::erase_if(_deadEnds, [&](const DeadEnd& end) { return end.tilesLeft < from || end.tilesLeft > to; });
        const auto end = ArrayUtil::getRandomElement(_deadEnds);
        if (!end)
            return false;
        // Every tile leaves the grid before the first one gets its new place: a place may only
        // change outside a grid, and the target cell may still belong to another tile.
        for (const auto& [tile, place] : end->places)
            _board.grid().removeTile(*tile);
        for (const auto& [tile, place] : end->places) {
            tile->place = place;
            _board.grid().addTile(*tile);
        }
        _board.restoreTasks();
        _matchSequence = end->matchSequence;
        return true;
    }

    /// Makes sure that the player can match at least one pair, also on a board that can't be won.
    void checkGuaranteedMatch()
    {
        // The player starts with the full board, not with the tiles that the simulation has left,
        // so the copy is renewed before the search.
        _tiles = _board.grid();
        if (!getSelectablePairs().empty())
            return;
        // A limit of 2 allows at most two swaps. They make the old sequence invalid, so the pairs
        // that are free now replace it.
        tilesPermutation(static_cast<size_t>(MathUtil::randomInt(2, 6)));
        _matchSequence = getSelectablePairs();
    }

private:
    struct GoodState {
        TileGrid tiles;
        MatchSequence matchSequence;
    };
    struct DeadEnd {
        int tilesLeft;
        std::vector<std::pair<ITile*, TilePlace>> places; // the positions of all tiles of the board
        MatchSequence matchSequence;
    };

    IAbstractBoard& _board;
    const bool _keepsDeadEnds;
    TileGrid _tiles; // the tiles that the simulation has not removed yet
    MatchSequence _matchSequence;
    MatchSequence _freePairs; // free pairs that are removed next
    bool _isTaskDone = false;

    GoodState _lastGoodState; // the last state in which a pair was free without a swap
    std::vector<DeadEnd> _deadEnds;
    bool _wasSwapped = false;
    int _reshuffleAttempts = 0;
    int _restoreAttempts = 0;
    std::string _goldenMoves; // for developers: a line for each golden tile that was swapped

    bool hasPair()
    {
        // Pairs from an earlier search or swap are used up first. They stay free, since removing
        // tiles blocks no other tile.
        if (_freePairs.empty())
            _freePairs = getSelectablePairs();
        return !_freePairs.empty();
    }

    /// Swaps tiles to free a pair, or returns to the last good state. Returns false if the game has ended.
    bool resolveDeadEnd()
    {
        // This check comes before `storeDeadEnd`: with a limit of 0, a game ends at its first dead
        // end and stores none.
        if (tilesLeft() == 0 || _restoreAttempts >= PredictPairSystem::MAX_RESTORE_ATTEMPTS)
            return false;
        if (_reshuffleAttempts >= PredictPairSystem::MAX_RESHUFFLE_ATTEMPTS) {
            _tiles = _lastGoodState.tiles;
            _matchSequence = _lastGoodState.matchSequence;
            _wasSwapped = false;
            _reshuffleAttempts = 0;
            ++_restoreAttempts;
            return true;
        }
        if (_keepsDeadEnds)
            storeDeadEnd();
        if (!std::exchange(_wasSwapped, true))
            _reshuffleAttempts = 0;
        ++_reshuffleAttempts;
        tilesPermutation();
        return true;
    }

    void storeDeadEnd()
    {
        // The board still holds the tiles that the simulation has matched, so these places
        // describe the full layout from which the sequence leads to this dead end. They must be
        // noted before the next swap changes them.
        DeadEnd end{tilesLeft(), {}, _matchSequence};
        for (ITile* tile : _board.grid().getAllTilesByArray())
            end.places.emplace_back(tile, tile->place);
        _deadEnds.push_back(std::move(end));
    }

    void takePair()
    {
        // The first pair taken after a swap shows that the swap helped, so the state is saved,
        // before the pair is removed.
        if (std::exchange(_wasSwapped, false))
            _lastGoodState = {_tiles, _matchSequence};
        const Pair pair = _freePairs.front();
        _freePairs.erase(_freePairs.begin());
        const auto [tile, partner] = pair;
        _tiles.removeTile(*tile);
        if (partner)
            _tiles.removeTile(*partner);
        _matchSequence.push_back(pair);
        const bool hadGem = tile->hasGem() || (partner && partner->hasGem());
        // A golden match ends the game at once, gems only when the last one is gone. Without
        // `hadGem`, a board with no gems would count as done after its first match.
        _isTaskDone = tile->isGolden() || (hadGem && !hasGems());
    }

    bool hasGems() const { return std::ranges::any_of(_tiles.getAllTilesByArray(), &ITile::hasGem); }

    /// All free pairs in random order, but a golden pair first.
    MatchSequence getSelectablePairs() const
    {
        std::optional<Pair> golden;
        MatchSequence pairs;
        for (Tiles free = _tiles.getSelectableTiles(); !free.empty();) {
            ITile* tile = takeFirstTile(free);
            ITile* partner = tile->isSingleTapTile() ? nullptr : takePartner(*tile, free);
            if (!partner && !tile->isSingleTapTile())
                continue;
            if (tile->isGolden())
                golden = {tile, partner};
            else
                pairs.push_back({tile, partner});
        }
        pairs = ArrayUtil::shuffle(std::move(pairs));
        if (golden)
            pairs.insert(pairs.begin(), *golden);
        return pairs;
    }

    /// Frees pairs: the covered tile that matches a free tile swaps positions with another free tile. No cell is
    /// emptied or filled, so both matching tiles are free afterwards.
    void tilesPermutation(size_t mostPairs = std::numeric_limits<size_t>::max() / 2)
    {
        Tiles free, covered, golden;
        for (ITile* tile : _tiles.getAllTilesByArray())
            (tile->isGolden() ? golden : _tiles.isSelectableTile(*tile) ? free : covered).push_back(tile);
        // Golden tiles stay in place unless fewer than two others are free, since a swap needs two
        // free tiles: one to be matched and one to give up its cell.
        if (free.size() < 2)
            for (ITile* tile : golden)
                (_tiles.isSelectableTile(*tile) ? free : covered).push_back(tile);

        const auto layer = [](const ITile* tile) { return tile->place.layer; };
        // Low layers come first, both for the free tiles and for the partners sought among the
        // covered ones. With `mostPairs` 3, the six lowest free tiles remain, enough for three
        // pairs.
        std::ranges::stable_sort(free, {}, layer);
        std::ranges::stable_sort(covered, {}, layer);
        free.resize(std::min(free.size(), 2 * mostPairs));

        while (free.size() >= 2) {
            ITile* tile = takeFirstTile(free);
            ITile* partner = takePartner(*tile, covered);
            if (!partner)
                continue;
            // If x and y are free and another x is covered, the covered x changes places with y:
            // both x are free now, and y is covered.
            ITile* other = *ArrayUtil::takeRandomElement(free);
            noteGoldenMove(*partner, *other, "enabled");
            noteGoldenMove(*other, *partner, "disabled");
            changeTiles(*partner, *other);
            _freePairs.push_back({tile, partner});
        }
        _board.restoreTasks();
    }

    void noteGoldenMove(const ITile& tile, const ITile& other, const char* effect)
    {
        if (tile.isGolden())
            _goldenMoves += "\nfrom l " + std::to_string(tile.place.layer) + " to l " +
                            std::to_string(other.place.layer) + "| was " + effect;
    }

    void changeTiles(ITile& a, ITile& b)
    {
        const TilePlace placeOfA = a.place, placeOfB = b.place;
        // The same tile objects lie in both grids, so the old places are set again for each: the
        // second grid still has the tiles at their old cells. After the loop, they are swapped
        // once, not twice.
        for (TileGrid* grid : {&_tiles, &_board.grid()}) {
            a.place = placeOfA;
            b.place = placeOfB;
            grid->removeTile(a);
            grid->removeTile(b);
            std::swap(a.place, b.place);
            grid->addTile(a);
            grid->addTile(b);
        }
    }
};

void dealAgain(IAbstractBoard& board, bool isFreshDeal)
{
    if (isFreshDeal)
        board.predictTilesAgain();
    else
        board.reshuffleTiles();
}

PredictPairSystem::Prediction simulateUntilWon(IAbstractBoard& board, const std::vector<int>& range, bool isFreshDeal)
{
    for (int attempt = 1;; ++attempt) {
        Simulation game(board, false);
        game.play();
        // The last attempt returns its result even if the game is lost, and without another deal,
        // so that the sequence fits the board as it lies.
        if (game.isWon() || attempt == PredictPairSystem::MAX_DEALS_UNTIL_WINNABLE)
            return {game.matchSequence(), game.isWon(), game.closeAttempt(range), game.traceInfo(0)};
        dealAgain(board, isFreshDeal);
    }
}

PredictPairSystem::Prediction simulateUntilDeadEnd(IAbstractBoard& board, const std::vector<int>& range,
                                                   bool isFreshDeal)
{
    for (int search = 0;; ++search) {
        Simulation game(board, true);
        game.play();
        const int closeAttempt = game.closeAttempt(range);
        // With a limit of 6, a seventh game may follow, whose dead ends are ignored and which is
        // reported as a failure.
        const bool isLast = search >= PredictPairSystem::MAX_MAKE_LOSE_ATTEMPTS;
        // For a fresh deal and the range [4, 8], a task done with 6 tiles left raises the upper
        // bound to 14; a shuffle keeps 8.
        const bool isFound = !isLast && game.restoreDeadEnd(range[0], isFreshDeal ? closeAttempt : range[1]);
        if (isLast || isFound) {
            game.checkGuaranteedMatch();
            return {game.matchSequence(), isFound, closeAttempt, game.traceInfo(search + isFound)};
        }
        dealAgain(board, isFreshDeal);
    }
}

PredictPairSystem::Prediction simulateDeals(IAbstractBoard& board, const std::vector<int>& range, bool isFreshDeal)
{
    return range.size() == 2 ? simulateUntilDeadEnd(board, range, isFreshDeal)
                             : simulateUntilWon(board, range, isFreshDeal);
}

/// How much it helps `neighbour` if `tile` is removed: 1 if `neighbour` becomes free, 0.5 if other tiles still block
/// it, 0 if `tile` did not block it.
double getBlockingPoints(const TileGrid& grid, const ITile& neighbour, ITile& tile)
{
    Tiles above = grid.above(neighbour), left = grid.leftOf(neighbour), right = grid.rightOf(neighbour);
    // A tile at one side only blocks if the other side is occupied, too. Erasing it shows what
    // remains: with two tiles on the left and one on the right, removing a left one gives 0.5,
    // removing the right one gives 1, provided that nothing lies above.
    const bool wasInTheWay = std::erase(above, &tile) || (std::erase(left, &tile) && !right.empty()) ||
                             (std::erase(right, &tile) && !left.empty());
    if (!wasInTheWay)
        return 0;
    return !above.empty() || (!left.empty() && !right.empty()) ? 0.5 : 1;
}

double calculatePoints(const TileGrid& grid, ITile& tile, int highestLayer)
{
    const int layer = tile.place.layer;
    // A tile on the highest layer that frees one neighbour and helps another halfway gets 2 + 1 +
    // 0.5 = 3.5, and 103.5 if it has a gem. The bottom layer gets no bonus, even if it is the
    // highest.
    double points = layer == 0 ? 0 : layer == highestLayer ? 2 : 1;
    for (const ITile* neighbour : grid.getAllSurroundTiles(tile))
        points += getBlockingPoints(grid, *neighbour, tile);
    return points + (tile.task() == ITile::Task::NONE ? 0 : 100);
}

Tiles findFreeTilesWithSymbol(const TileGrid& grid, const std::string& symbol)
{
    Tiles tiles = grid.getSelectableTiles();
    std::erase_if(tiles, [&](const ITile* tile) { return tile->symbol() != symbol; });
    return tiles;
}

} // namespace

void PredictPairSystem::initData(const Value& config)
{
    MAX_RESHUFFLE_ATTEMPTS = static_cast<int>(config["MAX_RESHUFFLE_ATTEMPTS"].integer());
    MAX_RESTORE_ATTEMPTS = static_cast<int>(config["MAX_RESTORE_ATTEMPTS"].integer());
    MAX_MAKE_LOSE_ATTEMPTS = static_cast<int>(config["MAX_MAKE_LOSE_ATTEMPTS"].integer());
}

PredictPairSystem::Prediction PredictPairSystem::predictTiles(IAbstractBoard& board, const std::vector<int>& range)
{
    return simulateDeals(board, range, true);
}

PredictPairSystem::Prediction PredictPairSystem::reshuffleTiles(IAbstractBoard& board, const std::vector<int>& range)
{
    return simulateDeals(board, range, false);
}

void PredictPairSystem::rateFreeTiles(const TileGrid& grid, const std::string& symbol)
{
    // `tiles.back()` is only reached inside the loop, so the list may be empty. Tiles with other
    // symbols keep their earlier value.
    const Tiles tiles = findFreeTilesWithSymbol(grid, symbol);
    for (ITile* tile : tiles)
        // the grid returns the highest layer last
        tile->usefulValue = calculatePoints(grid, *tile, tiles.back()->place.layer);
}

Tiles PredictPairSystem::getBestMatchesFor(const TileGrid& grid, const std::string& symbol)
{
    rateFreeTiles(grid, symbol);
    Tiles tiles = findFreeTilesWithSymbol(grid, symbol);
    std::ranges::stable_sort(tiles, std::ranges::greater(), &ITile::usefulValue);
    return tiles;
}
