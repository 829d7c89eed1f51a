#pragma once

#include "base/Static.h"
#include "view/alerts/PictureAlert.h"

/// A message to all players, shown once after each start of the game. Without its button the player can't close it, for
/// example during maintenance of the server. Then it closes by itself when the server says so.
class InfoAlert : public PictureAlert {
public:
    inline static Static<bool> SHOW_BUTTON{true};

    InfoAlert() : PictureAlert("OfflineAlert") {}
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    void closeWhenMessageIsWithdrawn();
};
