#pragma once

#include "display/Container.h"
#include "records/SubscriptionAwardVO.h"

/// A row of `DealSubBenefits` with one benefit.
class DealSubItem : public Container {
public:
    explicit DealSubItem(const SubscriptionAwardVO& benefit);
};
