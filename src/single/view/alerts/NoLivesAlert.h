#pragma once

#include "view/alerts/NoLifeAlert.h"

/// Tells the player that he has no lives left. He can get one for watching an ad, or buy some.
class NoLivesAlert : public NoLifeAlert {
public:
    NoLivesAlert();

protected:
    void createExtraOffers() override;
    bool hasLivesOrEnergy() const override;
    void offerLivesOrEnergy(const Ref<PendingAction>& level) override;
    void onCancelled() override;

private:
    Ref<Button> _adsButton;

    void onAdsReady();
    void onWatchAd();
};
