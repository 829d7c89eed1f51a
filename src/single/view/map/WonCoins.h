#pragma once

#include "base/Static.h"
#include "display/Image.h"

#include <functional>
#include <optional>

class IMapControl;
class FlightTarget;

/// The coins of a victory: one coin hops out of the level or house, splits into several, and these fly to the coins
/// bar. The player owns them already, but the bar counts them only when they land.
class WonCoins : public Owner {
public:
    // The largest and smallest number of coin pictures that fly, and how many coins one of them stands for if these
    // limits allow it.
    inline static Static<int> MAXIMUM_NUMBER_OF_COINS_FLY{20}, MINIMUM_NUMBER_OF_COINS_FLY{6},
        DEFAULT_COIN_FLY_VALUE{6};
    static int spriteCount(int coins);

    ~WonCoins() override;

    /// Starts the animation. `layer` is the map's layer in which rewards hop. The first coin lands at `rest`, or where
    /// `Hop` puts it.
    void fly(int coins, Container& layer, const IMapControl& start, std::optional<Point> rest = {});
    /// True while several coins fly to the coins' bar. The single coin that first hops out of the level does not count.
    bool areFlying() const;
    /// Calls `then` when all coins have landed; at once if there are none.
    void callWhenLanded(std::function<void()> then);

private:
    int _flyingCoins = 0;
    Weak<Image> _firstCoin;
    Weak<FlightTarget> _flightTarget;
    std::function<void()> _onAllLanded;

    void splitFirstCoin(int coins);
    void onCoinLanded(int value);
};
