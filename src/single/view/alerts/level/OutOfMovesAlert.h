#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// Offers to collect all gems at once when the player has no moves left for the level's task. Nothing opens this alert
/// in this version.
class OutOfMovesAlert : public BuyHelperAlert {
public:
    OutOfMovesAlert();

protected:
    void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) override;
};
