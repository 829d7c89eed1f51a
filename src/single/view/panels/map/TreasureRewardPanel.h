#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/ChestRewardPanel.h"

class MapChest;

/// Opens the full treasure of a zone. The player gets the rewards when he claims them, even if the map has been closed
/// in the meantime.
class TreasureRewardPanel : public ChestRewardPanel {
public:
    using Init = TreasureInit;

    void createChildren() override;

protected:
    Ref<Clip> createChest() const override;
    std::vector<Reward> rewards() const override;
    DisplayObject* chestOnMap() const override;
    void claimReward() override;

private:
    TreasureInit _treasure;

    MapChest* mapChest() const;
};
