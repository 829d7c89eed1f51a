#pragma once

#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"

/// The offers at the map's left edge: the subscription, offered or running, and the sales that run out.
class MapOffers : public Group {
public:
    MapOffers();

    void update();
    /// They stand one below the other within it; for others there is room beside them.
    void setRoom(double height);
    /// From where a subscriber's daily gift falls.
    DisplayObject& subscriptionButton() const { return *_subscription; }

private:
    Ref<Button> _offer, _subscription;
    Ref<TextField> _timeUnit;
    Ref<Container> _deal, _sale; // each hides by itself

    static bool isOffered();
    void showTexts();
    void onPaid();
};
