#pragma once

#include "view/panels/store/OfferPanel.h"

/// Base of the panels that sell a product at a reduced price for a limited time. A level is paused while the panel is
/// open.
class TimedOfferPanel : public OfferPanel {
public:
    void createChildren() override;
    void onOrientationChange() override;

protected:
    struct Appearance {
        std::string layout;
        std::string title;  // key of the title's text
        std::string mascot; // the guide's texture, without the number of his map
    };
    explicit TimedOfferPanel(Appearance appearance) : _appearance(std::move(appearance)) {}

    virtual std::string saleId() const = 0;
    /// Creates the frames behind the goods.
    virtual void createGoodsFrames(const LayoutParts& parts) = 0;
    /// Creates what only this kind of offer shows.
    virtual void createOfferDetails(const LayoutParts& parts) = 0;
    virtual std::string livesLabel(const ProductVO& product) const { return livesText(product); }
    virtual std::string timeLeft() const = 0;

    void onTimeUpdate(const struct ProfileEvent& event);
    void onPaymentSuccess(const ProductEvent& event) override;

private:
    const Appearance _appearance;
    Ref<TextField> _txtTimer;

    void showTimeLeft();
    void createGoods(const LayoutParts& parts);
    void createDiscountLabel(const LayoutParts& parts) const;
};
