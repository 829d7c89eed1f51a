#pragma once

#include "display/Container.h"

/// "+30" beside a coin: rises from where the player has got it, above all panels, and is gone.
class GainSign : public Container {
public:
    static void show(Point place, const char* texture, int amount);

    GainSign(const char* texture, int amount);
};
