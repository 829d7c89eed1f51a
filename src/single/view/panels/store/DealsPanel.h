#pragma once

#include "view/panels/store/TimedOfferPanel.h"

/// The special deal that follows a purchase: coins and lives at a cut price.
class DealsPanel : public TimedOfferPanel {
public:
    DealsPanel();

protected:
    std::string saleId() const override;
    void createHolders(const Parts& parts) override;
    void createMore(const Parts& parts) override;
    std::string timeLeft() const override;
};
