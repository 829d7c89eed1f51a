#pragma once

#include "view/panels/store/OfferPanel.h"

/// Offers the subscription: something now, and more every day.
class DealSubscriptionPanel : public OfferPanel {
public:
    void createChildren() override;

protected:
    void onPaymentSuccess(const ProductEvent& event) override;

private:
    void createGoods(const Parts& parts);
};
