#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// What the player has of the second currency; red when it is less than nothing. This build does without it.
class CashBar : public Container {
public:
    CashBar();

private:
    Ref<TextField> _txtCash;

    void update();
};
