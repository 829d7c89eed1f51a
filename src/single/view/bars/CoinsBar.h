#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The player's coins. A tap leads to more of them.
class CoinsBar : public Container {
public:
    CoinsBar();

    /// There is one on the screen.
    static bool isShown() { return static_cast<bool>(*_coin); }
    /// The middle of its coin on the stage, to which others fly.
    static Point place();

private:
    inline static Static<Weak<Image>> _coin; // of the one that is shown
    Ref<TextField> _txtCoins;

    void update();
};
