#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells the player that he lacks the coins for something, and leads to the store. If he has enough coins when the
/// store closes, he gets what he wanted without asking again (see `PendingAction`).
class NoCurrencyAlert : public PictureAlert {
public:
    using Init = NoCurrencyInit;

    NoCurrencyAlert() : PictureAlert("NoCurrencyAlert") {}

    void createChildren() override;

protected:
    void closeByBackKey() override;

private:
    void openStore();
};
