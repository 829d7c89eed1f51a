#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The merchant on the panel of a level that counts for his parcels: progress towards the next parcel and the remaining
/// time.
class MerchantMascot : public Container {
public:
    MerchantMascot();

private:
    Ref<TextField> _txtTime;

    void updateTimeLeft();
};
