#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The player's cash, a second currency that this build doesn't use. A negative amount is red.
class CashBar : public Container {
public:
    CashBar();

private:
    Ref<TextField> _txtCash;

    void update();
};
