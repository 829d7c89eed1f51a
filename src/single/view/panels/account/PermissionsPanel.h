#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// Asks whether the game may post in the player's name.
class PermissionsPanel : public Panel {
public:
    using Init = PermissionsInit;

    void createChildren() override;
};
