/*
 * Puts gems on randomly chosen tiles after a deal and remembers their positions, so that the marks
 * can be set again while tiles are moved or replaced.
 */
#include "systems/tasks/CollectGemsTask.h"

#include "model/Serializer.h"
#include "utils/ArrayUtil.h"

namespace {

constexpr int EASY_GEM_COUNT = 2;

} // namespace

void CollectGemsTask::finishInit()
{
    if (_isEasyBoard)
        _task->amount = EASY_GEM_COUNT;
    TileGrid::Tiles tiles = getPossibleGemTiles();
    // A negative amount becomes 0 before the cast, which would otherwise turn it into a huge
    // number. With an amount of 6 and only 4 tiles, 4 gems are placed and the amount becomes 4, so
    // the task can still be completed.
    tiles.resize(std::min(tiles.size(), static_cast<size_t>(std::max(_task->amount, 0))));
    _task->amount = static_cast<int>(tiles.size());
    _usedPositions.clear();
    for (ITile* tile : tiles) {
        tile->setTask(ITile::Task::GEM);
        _usedPositions.push_back(tile->place);
    }
}

/// All tiles in random order, but first those at positions that the level's designer chose for golden pairs.
TileGrid::Tiles CollectGemsTask::getPossibleGemTiles() const
{
    TileGrid::Tiles preset;
    const auto golden = _level.tasks.find(TaskVO::COLLECT_GOLDEN_TASK);
    if (golden != _level.tasks.end())
        for (const FixedTiles& pair : Serializer::deserializePairs(golden->second.params.text()))
            preset = ArrayUtil::unite(preset, _grid.getTiles(pair.places));
    return ArrayUtil::unite(ArrayUtil::shuffle(preset), ArrayUtil::shuffle(_grid.getAllTilesByArray()));
}

void CollectGemsTask::restoreTasks(bool hasDealEnded)
{
    // Once the deal has ended the list is empty, so later calls leave the gems on their tiles.
    if (_usedPositions.empty())
        return;
    const TileGrid::Tiles marked = _grid.getTiles(_usedPositions);
    for (ITile* tile : _grid.getAllTilesByArray()) {
        const auto task = ArrayUtil::arrayContainsValue(marked, tile) ? ITile::Task::GEM : ITile::Task::NONE;
        if (tile->task() != task)
            tile->setTask(task);
    }
    if (hasDealEnded)
        _usedPositions.clear();
}
