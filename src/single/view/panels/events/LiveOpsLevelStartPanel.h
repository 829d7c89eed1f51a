#pragma once

#include "events/OpenPanelEvent.h"
#include "records/BubbleVO.h"
#include "view/panels/events/LiveOpPanel.h"

/// Shown on the map of a live event before its next level: the level's task and the contents of its chest.
class LiveOpsLevelStartPanel : public LiveOpPanel {
public:
    using Init = LevelInit;

    LiveOpsLevelStartPanel() : LiveOpPanel("LiveOpsLevelStartPanel", START_ART, "panels/levelStartPicture") {}

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

    BubbleVO getPlayButtonAsTutorialBubble() const;

protected:
    void createContent(const LiveOpVO& op, const LayoutParts& parts) override;
    void onCloseButton() override;
    void onPanelOpened() override;

private:
    void onPlay();
};
