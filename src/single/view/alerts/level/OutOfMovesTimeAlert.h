#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// Nothing on the board matches, and the clock runs: offers to shuffle it, with more time.
class OutOfMovesTimeAlert : public BuyHelperAlert {
public:
    using Init = ContinueInit;

    OutOfMovesTimeAlert();

    void createChildren() override;

protected:
    void createPictures(const Parts& parts, const HelperVO& helper) override;
};
