#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The player's coins. A tap leads to more of them.
class CoinsBar : public Container {
public:
    CoinsBar();

private:
    Ref<TextField> _txtCoins;

    void update();
};
