#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// The time for a chest is over: offers a clock.
class OutOfChestTimeAlert : public BuyHelperAlert {
public:
    OutOfChestTimeAlert();

protected:
    void createPictures(const Parts& parts, const HelperVO& helper) override;
};
