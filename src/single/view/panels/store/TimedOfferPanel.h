#pragma once

#include "view/panels/store/OfferPanel.h"

/// A product at a cut price, as long as its time runs. A level waits meanwhile.
class TimedOfferPanel : public OfferPanel {
public:
    void createChildren() override;
    void onTurn() override;

protected:
    struct Look {
        std::string layout;
        std::string title;  // its text's key
        std::string mascot; // the picture, without its map
    };
    explicit TimedOfferPanel(Look look) : _look(std::move(look)) {}

    virtual std::string saleId() const = 0;
    /// What lies behind the goods.
    virtual void createHolders(const Parts& parts) = 0;
    virtual void createMore(const Parts& parts) = 0;
    virtual std::string shownLives(const ProductVO& product) const { return livesText(product); }
    virtual std::string timeLeft() const = 0;

    void onSecond(const struct ProfileEvent& event);
    void onPaid(const ProductEvent& event) override;

private:
    const Look _look;
    Ref<TextField> _txtTimer;

    void showTime();
    void createGoods(const Parts& parts);
    void createPriceCut(const Parts& parts) const;
};
