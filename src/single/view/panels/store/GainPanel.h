#pragma once

#include "events/GainEvent.h"
#include "ui/Panel.h"

struct PanelEvent;

/// Shows for a moment what a purchase or an ad has brought, such as "+500". The next offer can open below it.
class GainPanel : public Panel {
public:
    using Init = GainInit;

    void createChildren() override;

protected:
    void handleBackKey() override { close(); }

private:
    void fadeOut();
    void onPanelOpened(const PanelEvent& event);

    Ref<Container> _amountBar;
};
