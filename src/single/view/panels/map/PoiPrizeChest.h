#pragma once

#include "view/panels/level/PrizeChest.h"

/// The chest with the key of a point of interest. It costs nothing, and the key stays above it.
class PoiPrizeChest : public PrizeChest {
public:
    explicit PoiPrizeChest(std::function<void()> onUnlock) : PrizeChest(0, [onUnlock](int, bool) { onUnlock(); }) {}

    /// Once. The function is called when the player has seen the key.
    void openKey(int keyNo, std::function<void()> callBack);
};
