#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// Offers a clock, which adds time, when the time for the level's chest is over. Nothing opens this alert in this
/// version.
class OutOfChestTimeAlert : public BuyHelperAlert {
public:
    OutOfChestTimeAlert();

protected:
    void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) override;
};
