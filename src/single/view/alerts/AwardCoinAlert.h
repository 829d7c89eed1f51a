#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Coins for having played a while.
class AwardCoinAlert : public PictureAlert {
public:
    using Init = AwardCoinInit;

    AwardCoinAlert() : PictureAlert("AwardCoinAlert") {}
    void createChildren() override;
};
