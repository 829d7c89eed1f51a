#pragma once

#include "records/BubbleVO.h"
#include "view/panels/map/PoiPanel.h"

/// Shown for a house for which the player still has to find items. Leads to the levels that can give them.
class PoiUnlockPanel : public PoiPanel {
public:
    void createChildren() override;

    /// Not used at present.
    bool poiIs3() const { return poi().level == 3; }
    /// The missing items, for a tutorial to highlight.
    std::vector<BubbleVO> getItemsAsTutorialBubble() const;

private:
    Ref<Button> _lookForButton;

    void onUserLoaded();
    void onPanelOpened();
    const UnlockPoiItem* firstMissingItem() const;
    void onLookForItem(const std::string& item);
    std::vector<int> levelsWithItem(const std::string& item) const;
};
