#pragma once

#include "events/OpenPanelEvent.h"
#include "ui/Panel.h"

class Parts;
struct HelperVO;

/// Asks before a booster is used or bought that stands in no bar: the clock, new lives, new energy. A level waits
/// meanwhile.
class ConfirmBuyHelperPanel : public Panel {
public:
    using Init = ConfirmBuyInit;

    void createChildren() override;
    void close(std::function<void()> onClose = {}) override;

private:
    ConfirmBuyInit _init;
    Ref<TextField> _txtBalance;
    Ref<Button> _adsButton;

    void createPicture(const Parts& parts);
    void createPrice(const Parts& parts, const HelperVO& helper);
    void createFilm(const Parts& parts, Button& purchaseButton);
    std::string description(const HelperVO& helper) const;

    void showBalance();
    void onAdsReady();
    void onConfirm();
    void onFilm();
};
