#pragma once

#include "display/Container.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/ProfileEvent.h"
#include "text/TextField.h"

#include <functional>

/// A button on the map for an offer that runs out, with its countdown. It is there as long as the offer runs.
class SaleBar : public Container {
public:
    using OnChange = std::function<void()>;

protected:
    struct Offer {
        std::string layout, texture, tooltip;
        std::function<bool()> isRunning;
        std::function<int()> secondsLeft;
        EventType<ProductEvent> updated; // it has begun or ended
        EventType<ProfileEvent> tick;
        EventType<OpenPanel<NoInit>> panel; // that sells it
    };
    /// The function is called when the button has come or gone, so that others can move up.
    SaleBar(Offer offer, OnChange onChange);

private:
    const Offer _offer;
    const OnChange _onChange;
    Ref<TextField> _txtTimer;

    void update();
    void open() const;
};
