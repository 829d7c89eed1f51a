#pragma once

#include "view/alerts/NoLifeAlert.h"

/// There is none of the energy left that a live event asks for.
class NoEnergyAlert : public NoLifeAlert {
public:
    NoEnergyAlert();

protected:
    bool hasLife() const override;
    void onAdd(const Ref<PlayerWish>& level) override;
    void onCancelled() override;
};
