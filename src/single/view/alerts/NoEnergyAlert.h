#pragma once

#include "view/alerts/NoLifeAlert.h"

/// Tells the player that he has no energy left for a level of a live event, and offers to buy some.
class NoEnergyAlert : public NoLifeAlert {
public:
    NoEnergyAlert();

protected:
    bool hasLivesOrEnergy() const override;
    void offerLivesOrEnergy(const Ref<PendingAction>& level) override;
    void onCancelled() override;
};
