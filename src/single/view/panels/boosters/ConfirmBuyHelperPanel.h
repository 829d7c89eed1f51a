#pragma once

#include "view/panels/boosters/ConfirmBuyPanel.h"

struct HelperVO;

/// Asks the player to confirm the use or the purchase of a booster that has no button in the booster bar: the clock,
/// more lives or more energy. A level is paused meanwhile.
class ConfirmBuyHelperPanel : public ConfirmBuyPanel {
public:
    /// Opens the panel. The booster is used as soon as the player has paid for it. `pendingAction` is what the player
    /// wants to do afterwards, such as beginning a level.
    static void offerHelper(const std::string& helper, const Ref<PendingAction>& pendingAction = {});

    void createChildren() override;

private:
    Ref<Button> _purchaseButton, _adsButton;

    void createBuyButtons(const LayoutParts& parts, const HelperVO& helper);
    void createAdButton(const LayoutParts& parts);
    std::string description(const HelperVO& helper) const;

    void onAdsReady();
    void onConfirm();
    void onWatchAd();
};
