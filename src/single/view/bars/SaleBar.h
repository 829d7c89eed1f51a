#pragma once

#include "display/Container.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ProfileEvent.h"
#include "text/TextField.h"

#include <functional>

/// A map button with a countdown for an offer that is limited in time. Hidden while the offer is not running.
class SaleBar : public Container {
public:
    using OnChange = std::function<void()>;

protected:
    struct Offer {
        std::string layout, texture, tooltip;
        std::function<bool()> isRunning;
        std::function<int()> secondsLeft;
        EventType<ProductEvent> offerChangeEvent; // sent when the offer begins or ends
        EventType<ProfileEvent> timeUpdateEvent;
        EventType<OpenPanel<NoInit>> openPanelEvent; // sent when the player taps the button, to open the offer's panel
    };
    /// `onChange` is called when the button appears or disappears, so that the map can move its other buttons.
    SaleBar(Offer offer, OnChange onChange);

private:
    const Offer _saleOffer;
    const OnChange _onChange;
    Ref<TextField> _txtTimer;

    void update();
    void open() const;
};
