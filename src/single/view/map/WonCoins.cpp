/*
 * Shows won coins travelling from a map node to the coins bar. A single coin hops onto the map, a
 * timer then splits it into several in a `FlightTarget` on the bars' layer, and each of these
 * credits its share when it lands. `_flyingCoins` is set before the hop and counts down with the
 * landings, so waiting callers are held from the very start. The pictures belong to other
 * containers and are held weakly here.
 */
#include "view/map/WonCoins.h"

#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "model/UserModel.h"
#include "services/DataReaders.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/components/FlightTarget.h"
#include "view/map/Hop.h"

#include <algorithm>

// Tuning data may replace the three numbers; a missing key keeps the current value. Values below 1
// become 1, which also keeps the divisor in `spriteCount` from being zero.
static const DataReaders::TuningReader tuningReader{[](const Value& data) {
    const auto read = [&data](const char* key, Static<int>& number) {
        if (data.has(key))
            number = std::max(1, static_cast<int>(data[key].integer()));
    };
    read("MAXIMUM_NUMBER_OF_COINS_FLY", WonCoins::MAXIMUM_NUMBER_OF_COINS_FLY);
    read("MINIMUM_NUMBER_OF_COINS_FLY", WonCoins::MINIMUM_NUMBER_OF_COINS_FLY);
    read("DEFAULT_COIN_FLY_VALUE", WonCoins::DEFAULT_COIN_FLY_VALUE);
}};

namespace {

constexpr double COIN_SCALE = 0.6; // of flying coins, relative to the coin in the bar
constexpr double HOP_DELAY = 0.2, COIN_SPLIT_DELAY = 0.15, DELAY_BETWEEN_COINS = 0.1;

} // namespace

int WonCoins::spriteCount(int coins)
{
    // With the default numbers, 50 coins give 8 pictures (8.33 rounded), 12 coins give 2, raised
    // to 6, and 600 coins give 100, cut to 20. The maximum is applied last, so it wins if the
    // limits contradict each other.
    const int worth = static_cast<int>(MathUtil::round(static_cast<double>(coins) / DEFAULT_COIN_FLY_VALUE));
    return std::min(*MAXIMUM_NUMBER_OF_COINS_FLY, std::max(worth, *MINIMUM_NUMBER_OF_COINS_FLY));
}

WonCoins::~WonCoins()
{
    // Both objects are children of layers that can outlive this one, so they have to be removed
    // explicitly.
    if (_firstCoin)
        _firstCoin->dispose();
    if (_flightTarget)
        _flightTarget->dispose();
}

void WonCoins::fly(int coins, Container& layer, const IMapControl& start, std::optional<Point> rest)
{
    const Ref<Image> symbol = layer.addChild(make<Image>(AssetsManager::current().getTexture("bars/coin")));
    _firstCoin = symbol.get();
    _flyingCoins = spriteCount(coins);
    // Dividing by the layer's scale cancels the map's zoom: in a layer shown at 0.5 the coin gets
    // 1.2 and appears at 0.6. `abs` keeps a mirrored layer from flipping the coin.
    symbol->setScale(COIN_SCALE / std::abs(layer.matrixTo(nullptr).a));
    const Hop hop(start);
    hop.animate(*symbol, HOP_DELAY, rest);
    later(hop.duration() + COIN_SPLIT_DELAY, &WonCoins::splitFirstCoin, coins);
    const Ref<FlightTarget> landing = make<FlightTarget>(&CoinsBar::iconPosition);
    landing->setScale(CoinsBar::iconScale());
    // the coins fly below panels and the loading curtain
    LayersManager::current().addChild(landing, LayersManager::BARS_LAYER);
    _flightTarget = landing.get();
}

bool WonCoins::areFlying() const
{
    return _flightTarget && _flightTarget->childCount() > 0;
}

/// Replaces the first coin by several, which no longer lie on the map but above it.
void WonCoins::splitFirstCoin(int coins)
{
    const Ref<FlightTarget> landing = _flightTarget.get();
    if (!landing) // the player has left the map
        return;
    SoundsManager::current().playSound("coinSplittingUp");
    landing->name = "flyingCoins";
    // The first coin lies in a map layer and the new ones in `landing`, so its position goes
    // through global coordinates.
    const Point origin = landing->fromGlobal(_firstCoin->parent()->toGlobal(_firstCoin->position()));
    for (int i = 0, count = _flyingCoins; i < count; ++i) {
        const Ref<Image> coin = landing->addChild(make<Image>(_firstCoin->texture()));
        AlignUtil::pivotCenter(coin.get(), false);
        coin->setScale(COIN_SCALE / landing->scaleX());
        // The coins scatter by up to 15 units each way, in steps of 3. The tween starts them at
        // the first coin's place, so they seem to burst out of it.
        coin->setPosition(origin + Point{3.0 * MathUtil::randomInt(-5, 5), 3.0 * MathUtil::randomInt(-5, 5)});
        tweenFrom(*coin, DELAY_BETWEEN_COINS, {.x = origin.x, .y = origin.y});
        // The first coin leaves after 0.1 s, just when its scattering ends; the others follow at
        // intervals of 0.1 s.
        landing->animateChildToTarget(
            *coin, {.seconds = 1.6, .tailStart = 0.4, .tailEnd = 1}, DELAY_BETWEEN_COINS * (i + 1), 1,
            [this, value = MathUtil::evenSplitPart(coins, count, i)] { onCoinLanded(value); });
    }
    // Not earlier, because the loop still takes the texture from this coin.
    _firstCoin->dispose();
}

void WonCoins::onCoinLanded(int value)
{
    UserModel::current().landCoins(value);
    // The callback is taken out of the field before it runs, so it can register a new one without
    // that being cleared afterwards.
    if (--_flyingCoins == 0 && _onAllLanded)
        std::exchange(_onAllLanded, nullptr)();
}

void WonCoins::callWhenLanded(std::function<void()> then)
{
    // One callback is kept: another call before the landing replaces the earlier one.
    if (_flyingCoins > 0)
        _onAllLanded = std::move(then);
    else
        then();
}
