#pragma once

#include "view/panels/events/LiveOpEndPanel.h"

/// Tells the player that the time for a live event has run out.
class LiveOpsEventFailPanel : public LiveOpEndPanel {
public:
    LiveOpsEventFailPanel();

    void createChildren() override;

protected:
    void onCloseButton() override;
};
