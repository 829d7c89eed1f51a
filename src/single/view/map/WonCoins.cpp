#include "view/map/WonCoins.h"

#include "controller/Wiring.h"
#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "model/UserModel.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/components/Landing.h"
#include "view/map/Hop.h"

#include <algorithm>

static const Wiring::Tuning tuning{[](const Value& data) {
    const auto read = [&data](const char* key, Static<int>& number) {
        if (data.has(key))
            number = std::max(1, static_cast<int>(data[key].whole()));
    };
    read("MAXIMUM_NUMBER_OF_COINS_FLY", WonCoins::MAXIMUM_NUMBER_OF_COINS_FLY);
    read("MINIMUM_NUMBER_OF_COINS_FLY", WonCoins::MINIMUM_NUMBER_OF_COINS_FLY);
    read("DEFAULT_COIN_FLY_VALUE", WonCoins::DEFAULT_COIN_FLY_VALUE);
}};

namespace {

constexpr double SIZE = 0.6; // of flying coins, relative to the coin in the bar
constexpr double HOPS_AFTER = 0.2, RESTS = 0.15, BETWEEN = 0.1;

} // namespace

int WonCoins::pictures(int coins)
{
    const int worth = static_cast<int>(MathUtil::round(static_cast<double>(coins) / DEFAULT_COIN_FLY_VALUE));
    return std::min(*MAXIMUM_NUMBER_OF_COINS_FLY, std::max(worth, *MINIMUM_NUMBER_OF_COINS_FLY));
}

WonCoins::~WonCoins()
{
    if (_symbol)
        _symbol->dispose();
    if (_landing)
        _landing->dispose();
}

void WonCoins::fly(int coins, Container& layer, const IMapControl& start, std::optional<Point> rest)
{
    const Ref<Image> symbol = layer.addChild(make<Image>(AssetsManager::current().getTexture("bars/coin")));
    _symbol = symbol.get();
    _underWay = pictures(coins);
    symbol->setScale(SIZE / std::abs(layer.matrixTo(nullptr).a));
    const Hop hop(start);
    hop.begin(*symbol, HOPS_AFTER, rest);
    later(hop.seconds() + RESTS, &WonCoins::split, coins);
    const Ref<Landing> landing = make<Landing>(&CoinsBar::place);
    LayersManager::current().addChild(landing, LayersManager::BARS_LAYER); // below panels and the loading curtain
    _landing = landing.get();
}

bool WonCoins::areFlying() const
{
    return _landing && _landing->childCount() > 0;
}

/// Replaces the first coin by several, which no longer lie on the map but above it.
void WonCoins::split(int coins)
{
    const Ref<Landing> landing = _landing.get();
    if (!landing) // the player has left the map
        return;
    SoundsManager::current().playSound("coinSplittingUp");
    landing->name = "flyingCoins";
    const Point origin = landing->fromGlobal(_symbol->parent()->toGlobal(_symbol->position()));
    for (int i = 0, count = _underWay; i < count; ++i) {
        const Ref<Image> coin = landing->addChild(make<Image>(_symbol->texture()));
        AlignUtil::pivotCenter(coin.get(), false);
        coin->setScale(SIZE);
        coin->setPosition(origin + Point{3.0 * MathUtil::randomInt(-5, 5), 3.0 * MathUtil::randomInt(-5, 5)});
        tweenFrom(*coin, BETWEEN, {.x = origin.x, .y = origin.y});
        landing->land(*coin, {.seconds = 1.6, .tailFrom = 0.4, .tailUntil = 1}, BETWEEN * (i + 1), 1,
                      [this, value = MathUtil::share(coins, count, i)] { land(value); });
    }
    _symbol->dispose();
}

void WonCoins::land(int value)
{
    UserModel::current().landCoins(value);
    if (--_underWay == 0 && _then)
        std::exchange(_then, nullptr)();
}

void WonCoins::whenLanded(std::function<void()> then)
{
    if (_underWay > 0)
        _then = std::move(then);
    else
        then();
}
