#pragma once

#include "display/Container.h"

#include <string>

/// "+30" beside a coin: rises from where the player has got it, above all panels, and is gone.
class GainSign : public Container {
public:
    static void show(Point place, const char* texture, int amount);
    /// The coins that came with a purchase, if there were any.
    static void showBought(const std::string& productId, const DisplayObject& source);

    GainSign(const char* texture, int amount);
};
