#pragma once

#include "view/panels/events/LiveOpEndPanel.h"

/// All levels of a live event are won.
class LiveOpsEventWinPanel : public LiveOpEndPanel {
public:
    LiveOpsEventWinPanel();

protected:
    void createContent(const LiveOpVO& op, const Parts& parts) override;
    void onCloseButton() override;
};
