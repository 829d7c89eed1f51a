#pragma once

#include "view/panels/friends/StarsPanel.h"

/// Asks the player to like the game's page on the social network. Nothing opens this panel in this version.
class LikePanel : public StarsPanel {
public:
    void createChildren() override;
};
