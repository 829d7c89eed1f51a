#pragma once

#include "view/panels/events/LiveOpEndPanel.h"

/// The time of a live event has run out.
class LiveOpsEventFailPanel : public LiveOpEndPanel {
public:
    LiveOpsEventFailPanel();

    void createChildren() override;

protected:
    void onCloseButton() override;
};
