#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;

/// Offers the next level of the endless loop: the set's tree with its gifts, and what this victory brings.
class EglLevelStartPanel : public Panel {
public:
    using Init = LevelInit;

    EglLevelStartPanel();

    void createChildren() override;
    void onTurn() override;
    void close(std::function<void()> onClose = {}) override;

private:
    void build();
    void createRewards(const Parts& parts);

    void onOpened();
    void onPlay();
    void onClose();
};
