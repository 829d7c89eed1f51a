#pragma once

#include "view/panels/level/PrizeChest.h"

/// The chest with a house's gate key. It costs nothing, and the key stays above it.
class PoiPrizeChest : public PrizeChest {
public:
    explicit PoiPrizeChest(std::function<void()> onUnlock) : PrizeChest(0, [onUnlock](int, bool) { onUnlock(); }) {}

    /// Opens the chest. `callBack` is called when the player has seen the key. Does nothing if the chest is open.
    void openAndShowKey(int keyNo, std::function<void()> callBack);
};
