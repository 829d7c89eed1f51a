#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class LayoutParts;

/// Offers the next endless level ("Egl"). Shows the set's tree with its gifts, and the reward for a victory.
class EglLevelStartPanel : public Panel {
public:
    using Init = LevelInit;

    EglLevelStartPanel();

    void createChildren() override;
    void onOrientationChange() override;
    void close(std::function<void()> onClose = {}) override;

private:
    void createViews();
    void createRewards(const LayoutParts& parts);

    void onPanelOpened();
    void onPlay();
    void onCloseButton();
};
