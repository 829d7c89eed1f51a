#pragma once

#include "display/Image.h"

#include <functional>
#include <vector>

class LiveOpsMapLevel;

/// The coins of a won level hop out of it as one, which splits, and fly to their bar. They are the player's already,
/// and are counted there as they land.
class LiveOpCoins : public Owner {
public:
    /// In the layer of the map's levels and characters.
    explicit LiveOpCoins(Container& layer) : _layer(layer) {}
    ~LiveOpCoins() override;

    void fly(const LiveOpsMapLevel& level);
    /// At once when none is on its way.
    void whenLanded(std::function<void()> then);

private:
    Container& _layer;
    std::vector<Ref<DisplayObject>> _pictures;
    int _flying = 0;
    std::function<void()> _then;

    Ref<Image> createCoin();
    void split(const Ref<Image>& symbol, int count, int coins);
    void land(const Ref<Image>& coin, int value);
};
