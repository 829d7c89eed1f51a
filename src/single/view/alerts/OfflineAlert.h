#pragma once

#include "view/alerts/PictureAlert.h"

/// Tells the player that the device has no network, but that he can go on playing. `GameBase` closes the alert when the
/// network comes back.
class OfflineAlert : public PictureAlert {
public:
    OfflineAlert() : PictureAlert("OfflineAlert") {}
    void createChildren() override;
};
