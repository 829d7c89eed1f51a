#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The merchant on the panel of one of his levels: how many levels are left to the next parcel, and how much time.
class MerchantMascot : public Container {
public:
    MerchantMascot();

private:
    Ref<TextField> _txtTime;

    void updateTime();
};
