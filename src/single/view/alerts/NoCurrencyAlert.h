#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Coins are missing for something. What the player wanted waits for them, unless he thinks better of it. A level waits
/// as well.
class NoCurrencyAlert : public PictureAlert {
public:
    using Init = NoCurrencyInit;

    NoCurrencyAlert() : PictureAlert("NoCurrencyAlert") {}

    void createChildren() override;

protected:
    void onBackKey() override;

private:
    void onAdd();
};
