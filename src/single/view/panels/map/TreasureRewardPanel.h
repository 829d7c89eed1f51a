#pragma once

#include "events/OpenPanelEvent.h"
#include "view/panels/ChestRewardPanel.h"

class MapChest;

/// The full chest of a zone. It is paid when the player claims it, whatever has become of the map meanwhile.
class TreasureRewardPanel : public ChestRewardPanel {
public:
    using Init = TreasureInit;

    void createChildren() override;

protected:
    Ref<Clip> makeChest() const override;
    std::vector<Reward> rewards() const override;
    DisplayObject* chestOnMap() const override;
    void claim() override;

private:
    TreasureInit _treasure;

    MapChest* node() const;
};
