#pragma once

#include "ui/Group.h"
#include "view/panels/store/TimedOfferPanel.h"

/// Offers the product that `DealsModel` has reduced for this player, for a limited time: coins, lives and boosters
/// together.
class ProgressiveSalePanel : public TimedOfferPanel {
public:
    ProgressiveSalePanel();

    void onOrientationChange() override;

protected:
    std::string saleId() const override;
    void createGoodsFrames(const LayoutParts& parts) override;
    void createOfferDetails(const LayoutParts& parts) override;
    std::string livesLabel(const ProductVO& product) const override;
    std::string timeLeft() const override;

private:
    Ref<DisplayObject> _shelf;
    Ref<Group> _boosters;

    void centerBoosters();
};
