#pragma once

#include "systems/tasks/TaskControl.h"

/// The task to collect the gems. A tile with a gem also has a symbol and is matched by it.
class CollectGemsTask : public TaskControl {
public:
    /// An easy board has only two gems.
    CollectGemsTask(std::shared_ptr<TaskVO> task, const LevelVO& level, const TileGrid& grid, bool isEasy)
        : TaskControl(std::move(task), level, grid), _isEasyBoard(isEasy)
    {
    }

    void finishInit() override;
    /// During a deal the gems keep their positions, even if the tiles there are replaced.
    void restoreTasks(bool hasDealEnded) override;
    bool countsTile(const ITile& tile) const override { return tile.hasGem(); }

private:
    const bool _isEasyBoard;
    std::vector<TilePlace> _usedPositions; // the positions of the gems during a deal; empty afterwards

    TileGrid::Tiles getPossibleGemTiles() const;
};
