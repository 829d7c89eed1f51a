#pragma once

#include "view/alerts/level/BuyHelperAlert.h"

/// The time is over: offers more of it.
class OutOfTimeAlert : public BuyHelperAlert {
public:
    OutOfTimeAlert();

protected:
    void createPictures(const Parts& parts, const HelperVO& helper) override;
};
