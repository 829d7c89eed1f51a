#pragma once

#include "model/vos/BubbleVO.h"
#include "view/panels/map/PoiPanel.h"

/// A point of interest still lacks something. The panel leads to where it can be found.
class PoiUnlockPanel : public PoiPanel {
public:
    void createChildren() override;

    /// The player is stuck at a place where nothing shall distract him.
    bool poiIs3() const { return poi().level == 3; }
    /// What is missing, for tutorials.
    std::vector<BubbleVO> getItemsAsTutorialBubble() const;

private:
    Ref<Button> _lookForButton;

    void onPlayer();
    void onOpened();
    const UnlockPoiItem* firstMissing() const;
    void onLookFor(const std::string& item);
    std::vector<int> levelsWith(const std::string& item) const;
};
