#pragma once

#include "display/Container.h"
#include "model/vos/SubscriptionAwardVO.h"

/// One benefit of the subscription in a row.
class DealSubItem : public Container {
public:
    explicit DealSubItem(const SubscriptionAwardVO& benefit);
};
