#pragma once

#include "display/Container.h"
#include "display/Quad.h"
#include "events/ProductEvent.h"
#include "model/vos/ProductVO.h"
#include "text/TextField.h"
#include "time/Timer.h"
#include "ui/Button.h"

class Parts;

/// The offer at the head of the store: the deal that is running, else the progressive sale, else a package that fits
/// what the player bought last. A tap on the goods buys them as well.
class AllSalesTopPanel : public Container {
public:
    AllSalesTopPanel();

    void enableBuyButtons();
    void disableBuyButtons();
    /// Its own offer is being paid, until the buttons are enabled again.
    void showPayment();
    /// How long lives cost nothing, in the largest unit that is full.
    static std::string getTimeLabel(int seconds);

private:
    enum class Mode { SPECIAL_SALE, PROGRESSIVE_SALE, NORMAL };

    Mode _mode = Mode::NORMAL;
    std::string _productId;
    Ref<TextField> _txtTitle, _txtTimer;
    Ref<Container> _content; // of the mode
    Ref<Button> _buyButton;
    Ref<Quad> _face;        // the goods, as a part of the button
    bool _isPaying = false; // for this offer or something else
    Timer _payment;

    void createFrame(const Parts& parts);
    void checkMode();
    void updateViewWithData();
    void createAward(const Parts& parts, const ProductVO::Award* award);
    void createHelpers(const Parts& parts, const std::vector<ProductVO::Helper>& helpers);
    void showTimer();
    int secondsLeft() const;
    void showPrice();

    void onBuy();
    void onPaid(const ProductEvent& event);
    void onFailed();
};
