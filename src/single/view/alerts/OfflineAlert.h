#pragma once

#include "view/alerts/PictureAlert.h"

/// The device has no network; the game goes on. It closes by itself when the network comes back.
class OfflineAlert : public PictureAlert {
public:
    OfflineAlert() : PictureAlert("OfflineAlert") {}
    void createChildren() override;
};
