#pragma once

#include "view/panels/events/LiveOpEndPanel.h"

/// Tells the player that he has won all levels of a live event.
class LiveOpsEventWinPanel : public LiveOpEndPanel {
public:
    LiveOpsEventWinPanel();

protected:
    void createContent(const LiveOpVO& op, const LayoutParts& parts) override;
    void onCloseButton() override;
};
