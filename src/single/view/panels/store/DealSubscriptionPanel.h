#pragma once

#include "view/components/DealSubBenefits.h"
#include "view/panels/store/OfferPanel.h"

/// Offers the subscription: what the player gets at once, and what he gets every day.
class DealSubscriptionPanel : public OfferPanel {
public:
    void createChildren() override;
    void onOrientationChange() override;

private:
    Ref<Image> _ampersand;
    Ref<DealSubBenefits> _benefits;

    std::string layout() const;
    void createGoods(const LayoutParts& parts);
    void removeSpaceOfMissingBenefits();
};
