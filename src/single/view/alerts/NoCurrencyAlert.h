#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Tells the player that he lacks the coins for something, and leads to the store. What he wanted stays a pending
/// action, unless he cancels it.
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
