#pragma once

#include "base/Static.h"
#include "display/Image.h"

#include <functional>
#include <optional>

class IMapControl;
class Landing;

/// The coins of a victory hop out of where they were won as one, which splits, and fly to the purse. They are the
/// player's already, and are counted there as they land.
class WonCoins : public Owner {
public:
    // Pictures of coins, and what each is worth as far as these allow it.
    inline static Static<int> MAXIMUM_NUMBER_OF_COINS_FLY{20}, MINIMUM_NUMBER_OF_COINS_FLY{6},
        DEFAULT_COIN_FLY_VALUE{6};
    /// How many fly for so many.
    static int pictures(int coins);

    ~WonCoins() override;

    /// In the layer of the map in which things hop, to where `Hop` lets them rest.
    void fly(int coins, Container& layer, const IMapControl& start, std::optional<Point> rest = {});
    /// They have split.
    bool areFlying() const;
    /// At once when none is on its way.
    void whenLanded(std::function<void()> then);

private:
    int _underWay = 0;
    Weak<Image> _symbol;
    Weak<Landing> _landing;
    std::function<void()> _then;

    void split(int coins);
    void land(int value);
};
