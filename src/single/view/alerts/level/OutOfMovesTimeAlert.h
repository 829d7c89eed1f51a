#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// Opens when no free tiles match in a level with a time limit. Offers to shuffle the board and to add time.
class OutOfMovesTimeAlert : public BuyHelperAlert {
public:
    using Init = ContinueInit;

    OutOfMovesTimeAlert();

    void createChildren() override;

protected:
    void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) override;
};
