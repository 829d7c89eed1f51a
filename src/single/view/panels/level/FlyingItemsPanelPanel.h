#pragma once

#include "ui/Panel.h"

/// Unseen: while the map shows what was collected, nothing else comes up and nothing can be touched. The map closes it.
class FlyingItemsPanelPanel : public Panel {
public:
    void createChildren() override;
};
