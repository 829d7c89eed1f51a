#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

/// Asks the player whether the game may post in his name on the social network.
class PermissionsPanel : public Panel {
public:
    using Init = PermissionsInit;

    void createChildren() override;
};
