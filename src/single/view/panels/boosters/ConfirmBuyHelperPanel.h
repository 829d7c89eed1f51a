#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

struct HelperVO;

/// Asks before a booster is used or bought that stands in no bar: the clock, new lives, new energy. A level waits
/// meanwhile.
class ConfirmBuyHelperPanel : public ConfirmBuyPanel {
public:
    /// Opens it for a booster of the player's choice, which is used at once; perhaps for the sake of a level.
    static void offer(const std::string& helper, const Ref<PlayerWish>& wish = {});

    void createChildren() override;

private:
    Ref<Button> _purchaseButton, _adsButton; // while the player waits for the film, neither can be pressed

    void createPrice(const Parts& parts, const HelperVO& helper);
    void createFilm(const Parts& parts);
    std::string description(const HelperVO& helper) const;

    void onAdsReady();
    void onConfirm();
    void onFilm();
};
