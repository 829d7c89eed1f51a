#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Gives the player coins for having played for some time, or for signing in. They fly to the coins bar when he closes
/// the alert.
class AwardCoinAlert : public PictureAlert {
public:
    using Init = AwardCoinInit;

    AwardCoinAlert() : PictureAlert("AwardCoinAlert") {}
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

private:
    bool _areCoinsClaimed = false;
};
