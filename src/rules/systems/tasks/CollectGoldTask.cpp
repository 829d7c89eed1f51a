#include "systems/tasks/CollectGoldTask.h"

#include "model/Serializer.h"
#include "utils/ArrayUtil.h"

#include <map>

namespace {

using Tiles = TileGrid::Tiles;

constexpr size_t PAIR_SIZE = 2;

/// How many percent of a layer's tiles may become golden, the lowest layer first. There is one row for boards with one
/// layer, with two, and with three or more.
constexpr size_t MAX_GOLDEN_LAYERS = 3;
constexpr std::array<std::array<size_t, MAX_GOLDEN_LAYERS>, MAX_GOLDEN_LAYERS> CHANCES_BY_LAYER{
    {{100, 0, 0}, {90, 10, 0}, {88, 10, 2}}};

} // namespace

bool CollectGoldTask::isUnder(const ITile& tile, ITile& other) const
{
    return ArrayUtil::arrayContainsValue(_grid.getStackOfAllTiles(tile), &other);
}

void CollectGoldTask::finishInit()
{
    Tiles tiles = getPresetGoldenPair();
    if (tiles.size() != PAIR_SIZE)
        tiles = getRandomTiles();
    if (tiles.size() != PAIR_SIZE)
        tiles = getFixedSymbolPair();
    for (ITile* tile : tiles)
        tile->setTask(ITile::Task::GOLD);
    _task->amount = static_cast<int>(tiles.size());
}

/// A random one of the pairs that the level's designer chose for this task.
Tiles CollectGoldTask::getPresetGoldenPair() const
{
    const auto pair = ArrayUtil::getRandomElement(Serializer::deserializePairs(_task->params.text()));
    return pair ? _grid.getTiles(pair->places) : Tiles();
}

/// Two random tiles, if possible two that don't lie on top of each other, so that they can be matched.
Tiles CollectGoldTask::getRandomTiles() const
{
    Tiles candidates = getPossibleGoldenTiles();
    for (ITile* one : candidates)
        for (ITile* other : candidates)
            if (one != other && !isUnder(*one, *other) && !isUnder(*other, *one))
                return {one, other};
    candidates.resize(std::min(candidates.size(), PAIR_SIZE));
    return candidates;
}

/// Two tiles with a fixed symbol. Only needed if the board has no other tiles.
Tiles CollectGoldTask::getFixedSymbolPair() const
{
    for (const FixedTiles& fixed : ArrayUtil::shuffle(_level.pairs)) {
        Tiles tiles = _grid.getTiles(fixed.places);
        if (tiles.size() < PAIR_SIZE)
            continue;
        tiles.resize(PAIR_SIZE);
        return tiles;
    }
    return {};
}

/// All tiles that may become golden in random order, but first those that `CHANCES_BY_LAYER` selects.
Tiles CollectGoldTask::getPossibleGoldenTiles() const
{
    std::map<int, Tiles> layers;
    for (ITile* tile : _grid.getAllTilesByArray())
        if (!tile->hasPair && tile->task() == ITile::Task::NONE)
            layers[tile->place.layer].push_back(tile);

    Tiles likely, others;
    const auto& chances = CHANCES_BY_LAYER[std::clamp(layers.size(), size_t{1}, MAX_GOLDEN_LAYERS) - 1];
    auto chance = chances.begin();
    for (auto& [layer, tiles] : layers) {
        const size_t percent = chance == chances.end() ? 0 : *chance++;
        tiles = ArrayUtil::shuffle(std::move(tiles));
        const auto end = tiles.begin() + static_cast<ptrdiff_t>((tiles.size() * percent + 99) / 100); // rounded up
        likely.insert(likely.end(), tiles.begin(), end);
        others.insert(others.end(), end, tiles.end());
    }
    likely = ArrayUtil::shuffle(std::move(likely));
    likely.insert(likely.end(), others.begin(), others.end());
    return likely;
}
