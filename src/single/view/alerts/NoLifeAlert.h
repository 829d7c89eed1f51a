#pragma once

#include "events/OpenAlertEvent.h"
#include "view/alerts/PictureAlert.h"

/// A level can't begin, since the player has nothing to begin it with: leads to more of it. Who declines may get
/// another offer.
class NoLifeAlert : public PictureAlert {
public:
    using Init = NoLifeInit;

    void createChildren() override;

protected:
    struct Look {
        std::string layout;
        std::string texts; // begin their keys
        std::string icon;
        std::string addButton; // its place
        std::string addLabel;  // its text's key
    };
    explicit NoLifeAlert(Look look) : PictureAlert(look.layout), _look(std::move(look)) {}

    /// What else the alert offers.
    virtual void createExtras() {}
    /// There is one by now.
    virtual bool hasLife() const = 0;
    /// Leads to where more is had, and hands the level's wish on.
    virtual void onAdd(const Ref<PlayerWish>& level) = 0;
    /// The alert has closed, and the level waits no more.
    virtual void onCancelled() = 0;
    void onBackKey() override;

private:
    const Look _look;
};
