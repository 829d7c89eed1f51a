#pragma once

#include "events/OpenPanelEvent.h"
#include "time/Timer.h"
#include "ui/Panel.h"

/// Open from the tap on an ad button until the ad has ended, so that nothing else happens meanwhile: the screen is
/// dark, and a level is paused. If the ad takes a while to start, the panel says so, and the player can close it unless
/// the ad is about to be shown. The player gets what he has earned, even if this panel has closed before.
class RewardedAdPanel : public Panel {
public:
    using Init = RewardedAdInit;

    void createChildren() override;
    void dispose() override;

private:
    Timer _titleDotsTimer;
    bool _isAdRequested = false;

    bool canShowAd() const;
    void requestAd();
    void onAdEnded();
    void showError();
    void fadeIn();
    void updateCloseButton();
};
