#pragma once

#include "text/TextField.h"
#include "ui/Button.h"
#include "ui/Group.h"

/// The buttons at the map's left edge for the subscription and for sales that end soon.
class MapOffers : public Group {
public:
    MapOffers();

    void update();
    /// Arranges the buttons in columns of at most this height. They stand closer together if the stage is wide.
    void arrangeButtons(double maxHeight);
    /// A subscriber's daily gift falls out of this button.
    DisplayObject& subscriptionButton() const { return *_subscriptionButton; }

private:
    Ref<Button> _offerButton, _subscriptionButton;
    Ref<TextField> _subscriptionTimeUnit;
    Ref<Container> _specialSale, _progressiveSale; // each hides itself when its sale has ended

    static bool isSubscriptionOffered();
    void showTexts();
    void onProductPaid();
};
