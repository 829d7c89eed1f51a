#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells that the player has got a new booster.
class HelperUnlockedAlert : public PictureAlert {
public:
    using Init = HelperUnlockedInit;

    HelperUnlockedAlert() : PictureAlert("HelperUnlocked") {}

    void createChildren() override;
};
