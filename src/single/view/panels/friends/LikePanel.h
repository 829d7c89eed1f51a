#pragma once

#include "view/panels/friends/StarsPanel.h"

/// Asks the player to like the game's page on the social network. Only a browser version would open this panel by
/// itself.
class LikePanel : public StarsPanel {
public:
    void createChildren() override;
};
