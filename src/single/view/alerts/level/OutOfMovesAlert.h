#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// No moves are left to reach the level's task: offers to collect all gems at once. Nothing opens it in this version.
class OutOfMovesAlert : public BuyHelperAlert {
public:
    OutOfMovesAlert();

protected:
    void createPictures(const Parts& parts, const HelperVO& helper) override;
};
