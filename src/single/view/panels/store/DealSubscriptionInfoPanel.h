#pragma once

#include "ui/Panel.h"
#include "view/components/DealSubBenefits.h"

/// Shows a subscriber his benefits and how long they last.
class DealSubscriptionInfoPanel : public Panel {
public:
    void createChildren() override;

private:
    Ref<DealSubBenefits> _benefits;

    void showTimeLeft();
};
