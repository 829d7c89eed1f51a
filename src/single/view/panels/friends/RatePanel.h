#pragma once

#include "view/panels/friends/StarsPanel.h"

/// Asks the player to rate the game. He gets coins for it.
class RatePanel : public StarsPanel {
public:
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    Ref<Button> _rateButton;
    bool _agreedToRate = false;
    bool _isAnswered = false;
};
