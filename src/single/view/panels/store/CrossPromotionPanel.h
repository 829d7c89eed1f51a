#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// A picture of another game of ours. A tap on it leads to the device's store.
class CrossPromotionPanel : public Panel {
public:
    using Init = CrossPromotionInit;

    static constexpr bool ENABLE_PLAY_BUTTON = false; // besides the picture

    void createChildren() override;

private:
    std::string _slot;
    Ref<Image> _picture;

    void createArrow(const std::string& name, int direction);
    void onPlay();
};
