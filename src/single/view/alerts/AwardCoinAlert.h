#pragma once

#include "view/alerts/PictureAlert.h"

struct AwardCoinInit {
    int amount = 0;
};

/// Coins for having played a while.
class AwardCoinAlert : public PictureAlert {
public:
    AwardCoinAlert() : PictureAlert("AwardCoinAlert") {}
    void createChildren() override;
};
