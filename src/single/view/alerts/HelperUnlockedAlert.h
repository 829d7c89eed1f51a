#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells the player that he has got a new booster.
class HelperUnlockedAlert : public PictureAlert {
public:
    using Init = HelperUnlockedInit;

    HelperUnlockedAlert() : PictureAlert("HelperUnlocked") {}

    void createChildren() override;
};
