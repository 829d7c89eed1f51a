#pragma once

#include "events/GainEvent.h"
#include "ui/Panel.h"

struct PanelEvent;

/// "+500": what a purchase or a film has brought, for a moment. The next offer waits below it.
class GainPanel : public Panel {
public:
    using Init = GainInit;

    void createChildren() override;

protected:
    void takeBackKey() override { close(); }

private:
    void leave();
    void onPanelOpened(const PanelEvent& event);

    Ref<Container> _purse;
};
