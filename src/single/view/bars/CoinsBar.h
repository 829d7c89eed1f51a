#pragma once

#include "base/Static.h"
#include "display/Container.h"
#include "display/Image.h"
#include "text/TextField.h"

/// The player's coins. A tap opens the store.
class CoinsBar : public Container {
public:
    CoinsBar();

    static bool isShown() { return static_cast<bool>(*_visibleCoinIcon); }
    /// The center of the bar's coin on the stage, to which won coins fly. (0, 0) while no coins bar is on the screen.
    static Point iconPosition();
    /// The scale of the bar's coin on the stage; 1 while no such bar is on the screen.
    static double iconScale();

private:
    inline static Static<Weak<Image>> _visibleCoinIcon;
    Ref<TextField> _txtCoins;

    void update();
};
