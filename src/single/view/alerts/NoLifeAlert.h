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

    /// Adds further offers to the alert.
    virtual void createExtraOffers() {}
    /// Whether the player has a life, or energy, by now. The alert closes then.
    virtual bool canPlay() const = 0;
    /// Opens the panel that sells more, and passes the pending action on, which starts the level.
    virtual void offerRefill(const Ref<PendingAction>& level) = 0;
    /// Called after the player has declined and the alert has closed.
    virtual void onCancelled() = 0;
    void closeByBackKey() override;

private:
    const Appearance _appearance;
};
