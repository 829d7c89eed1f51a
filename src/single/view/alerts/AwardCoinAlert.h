#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Coins for having played a while, or for signing in. They are counted as he takes them.
class AwardCoinAlert : public PictureAlert {
public:
    using Init = AwardCoinInit;

    AwardCoinAlert() : PictureAlert("AwardCoinAlert") {}
    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;
    void dispose() override;

private:
    bool _isTaken = false;
};
