#pragma once

#include "systems/tasks/TaskControl.h"

/// Tiles with a gem, which have their symbols as well.
class CollectGemsTask : public TaskControl {
public:
    using TaskControl::TaskControl;

    void finishInit() override;
    /// While a board is dealt its gems stay where they are, whichever tiles come there.
    void restoreTasks(bool hasDealEnded) override;
    bool hasTile(const ITile& tile) const override { return tile.hasGem(); }

private:
    std::vector<TilePlace> _usedPositions; // until the deal has ended

    TileGrid::Tiles getCandidates() const;
};
