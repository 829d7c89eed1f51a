#pragma once

#include "view/panels/store/TimedOfferPanel.h"

/// The special sale that is offered after a purchase: coins and lives at a reduced price.
class DealsPanel : public TimedOfferPanel {
public:
    DealsPanel();

protected:
    std::string saleId() const override;
    void createGoodsFrames(const LayoutParts& parts) override;
    void createOfferDetails(const LayoutParts& parts) override;
    std::string timeLeft() const override;
};
