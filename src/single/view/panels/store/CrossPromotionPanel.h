#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// Advertises other games of ours with a picture. A tap on the picture opens the device's store.
class CrossPromotionPanel : public Panel {
public:
    using Init = CrossPromotionInit;

    static constexpr bool ENABLE_PLAY_BUTTON = false; // an additional button below the picture

    void createChildren() override;

private:
    std::string _slot;
    Ref<Image> _picture;

    void createArrow(const std::string& name, int direction);
    void onPlay();
};
