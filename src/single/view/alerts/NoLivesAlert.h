#pragma once

#include "view/alerts/NoLifeAlert.h"

/// There is no life left. One can be had for a film, others in the store.
class NoLivesAlert : public NoLifeAlert {
public:
    NoLivesAlert();

protected:
    void createExtras() override;
    bool hasLife() const override;
    void onAdd(const Ref<PlayerWish>& level) override;
    void onCancelled() override;

private:
    Ref<Button> _adsButton;

    void onAdsReady();
    void onFilm();
};
