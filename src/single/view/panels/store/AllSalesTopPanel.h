#pragma once

#include "display/Container.h"
#include "display/NineSlice.h"
#include "display/Quad.h"
#include "events/ProductEvent.h"
#include "records/ProductVO.h"
#include "text/TextField.h"
#include "time/Timer.h"
#include "ui/Button.h"

class LayoutParts;

/// The offer at the top of the store, or at its left on a wide stage: the special sale if it is running, otherwise the
/// progressive sale, otherwise a package that is chosen by the player's last purchase. A tap on the goods buys them,
/// too.
class AllSalesTopPanel : public Container {
public:
    AllSalesTopPanel();

    /// Makes the window higher. The goods stay in its middle.
    void increaseHeight(double height);
    void enableBuyButtons();
    void disableBuyButtons();
    /// Shows that this offer is being paid, until the buttons are enabled again.
    void showPaymentProgress();
    /// The duration of unlimited lives in the largest unit that fits, such as "2 hours".
    static std::string getTimeLabel(int seconds);

private:
    enum class Mode { SPECIAL_SALE, PROGRESSIVE_SALE, NORMAL };

    Mode _mode = Mode::NORMAL;
    std::string _productId;
    Ref<NineSlice> _background;
    Ref<Image> _rays;
    Ref<TextField> _txtTitle, _txtTimer;
    Ref<Container> _content; // the views for the current mode
    Ref<Button> _buyButton;
    Ref<Quad> _goodsTouchArea; // makes the goods a part of the button
    bool _isPaying = false;    // a payment is running, for this offer or for a package
    Timer _paymentDotsTimer;

    void createFrame(const LayoutParts& parts);
    void checkMode();
    void updateViewWithData();
    void createAward(const LayoutParts& parts, const ProductVO::Award* award);
    void showOnlyCoins(const DisplayObject& window);
    void createHelpers(const LayoutParts& parts, const std::vector<ProductVO::Helper>& helpers);
    void showTimeLeft();
    int secondsLeft() const;
    void showPrice();

    void onBuy();
    void onPaymentSuccess(const ProductEvent& event);
    void onPaymentFailed();
};
