#pragma once

#include "systems/tasks/TaskControl.h"

/// Tiles with a gem, which have their symbols as well.
class CollectGemsTask : public TaskControl {
public:
    /// On an easy board two of them are enough.
    CollectGemsTask(std::shared_ptr<TaskVO> task, const LevelVO& level, const TileGrid& grid, bool isEasy)
        : TaskControl(std::move(task), level, grid), _isEasy(isEasy)
    {
    }

    void finishInit() override;
    /// While a board is dealt its gems stay where they are, whichever tiles come there.
    void restoreTasks(bool hasDealEnded) override;
    bool hasTile(const ITile& tile) const override { return tile.hasGem(); }

private:
    const bool _isEasy;
    std::vector<TilePlace> _usedPositions; // until the deal has ended

    TileGrid::Tiles getCandidates() const;
};
