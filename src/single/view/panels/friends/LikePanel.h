#pragma once

#include "view/panels/friends/StarsPanel.h"

/// Asks the player to like the game's page at the social network. Browsers alone open it by themselves.
class LikePanel : public StarsPanel {
public:
    void createChildren() override;
};
