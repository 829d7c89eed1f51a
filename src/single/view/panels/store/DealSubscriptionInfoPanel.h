#pragma once

#include "ui/Panel.h"
#include "view/components/DealSubBenefits.h"

/// What a subscriber enjoys, and for how long.
class DealSubscriptionInfoPanel : public Panel {
public:
    void createChildren() override;

private:
    Ref<DealSubBenefits> _benefits;

    void showTime();
};
