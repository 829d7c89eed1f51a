#pragma once

#include "view/panels/UnseenPanel.h"

/// The map shows what was collected.
class FlyingItemsPanelPanel : public UnseenPanel {
protected:
    void begin() override;
};
