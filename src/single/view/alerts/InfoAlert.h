#pragma once

#include "base/Static.h"
#include "view/alerts/PictureAlert.h"

/// A message to all players, once in a run. Without its button it cannot be closed, such as while the server rests, and
/// goes when that is over.
class InfoAlert : public PictureAlert {
public:
    inline static Static<bool> SHOW_BUTTON{true};

    InfoAlert() : PictureAlert("OfflineAlert") {}
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    void waitForEnd();
};
