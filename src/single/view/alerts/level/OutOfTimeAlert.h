#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// Opens when the time of a level is over. Offers more time.
class OutOfTimeAlert : public BuyHelperAlert {
public:
    OutOfTimeAlert();

protected:
    void createHelperPictures(const LayoutParts& parts, const HelperVO& helper) override;
};
