#pragma once

#include "ui/Panel.h"
#include "view/components/DealSubBenefits.h"

#include <optional>

/// What a subscriber enjoys, and for how long.
class DealSubscriptionInfoPanel : public Panel {
public:
    void createChildren() override;

private:
    std::optional<DealSubBenefits> _benefits;

    void showTime();
};
