#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// Base of the alerts for a level that can't begin because the player has no lives or no energy left. Offers more of
/// them. A player who declines may get another offer.
class NoLifeAlert : public PictureAlert {
public:
    using Init = NoLifeInit;

    void createChildren() override;

protected:
    struct Appearance {
        std::string layout;
        std::string textKeyPrefix; // beginning of the keys of title and message
        std::string icon;
        std::string buyButtonLayoutKey; // layout key of the button that offers more
        std::string buyButtonLabel;     // key of the button's text
    };
    explicit NoLifeAlert(Appearance look) : PictureAlert(look.layout), _appearance(std::move(look)) {}

    /// For offers besides the purchase, such as a life for watching an ad.
    virtual void createExtraOffers() {}
    /// Whether the player has got a life, or energy, while this alert is open. The alert then closes by itself.
    virtual bool hasLivesOrEnergy() const = 0;
    /// Opens the panel that sells lives or energy. When that panel closes, `level` starts the level if the player can
    /// play it by then.
    virtual void offerLivesOrEnergy(const Ref<PendingAction>& level) = 0;
    /// Called after the player has declined and the alert has closed, for example to open another offer.
    virtual void onCancelled() = 0;
    void closeByBackKey() override;

private:
    const Appearance _appearance;
};
