/*
 * Animates the coins earned by passing a level: one coin hops from the map level and splits, and
 * the pieces fly to the coins bar, where each landing books its share. `fly` sets `_flying` to the
 * number of pieces, `land` counts it down, and the last landing runs the callback left with
 * `whenLanded`. That method has to be called after `fly`, because it runs its callback at once
 * when nothing is flying.
 */
#include "view/liveops/LiveOpCoins.h"

#include "managers/AssetsManager.h"
#include "managers/LayersManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "model/LiveOpsModel.h"
#include "model/UserModel.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/bars/CoinsBar.h"
#include "view/components/Landing.h"
#include "view/game/elements/CometTail.h"
#include "view/liveops/LiveOpsMapLevel.h"
#include "view/map/MapRewards.h"

#include <algorithm>

namespace {

// Seconds. The coin hops up and down, a little later also aside.
constexpr double HOP_AFTER = 0.2, UP = 0.8, DOWN = 0.8, ASIDE_AFTER = 0.25, GROWS = 0.2;
// 0.8 + 0.8 + 0.25 + 0.15 = 2 seconds after the call of `fly`. The coin's bounce has ended by
// then, at 0.2 + 1.6 = 1.8.
constexpr double SPLITS_AFTER = UP + DOWN + ASIDE_AFTER + 0.15;
constexpr double FLIGHT = 1.6, BETWEEN = 0.1, TRAIL_BEGINS = 0.4, TRAIL_ENDS = 1;
constexpr double TRAIL = 0.25; // its chance in each tick

void play(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

} // namespace

LiveOpCoins::~LiveOpCoins()
{
    // The pictures may hang in other layers, such as the bars layer, and would not disappear
    // together with this object.
    for (const Ref<DisplayObject>& picture : _pictures)
        picture->dispose();
}

Ref<Image> LiveOpCoins::createCoin()
{
    const Ref<Image> coin = make<Image>(AssetsManager::current().getTexture("bars/coin"));
    LayoutManager::apply(coin.get(), "CoinsBar.coinsSymbol");
    AlignUtil::pivotCenter(coin.get());
    coin->setTouchable(false);
    _pictures.push_back(coin);
    return coin;
}

void LiveOpCoins::fly(const LiveOpsMapLevel& level)
{
    const int coins = LiveOpsModel::current().passLevelCoins();
    if (coins <= 0)
        return;
    const auto wanted = static_cast<int>(MathUtil::round(1.0 * coins / MapRewards::DEFAULT_COIN_FLY_VALUE));
    // If a coin stands for 10 and the limits are 3 and 8, 47 coins give 5 pieces, 10 give 3 and
    // 200 give 8. The outer `max` guarantees one piece, without which nothing would land and no
    // coins would be booked.
    const int count = std::max(1, std::min(*MapRewards::MAXIMUM_NUMBER_OF_COINS_FLY,
                                           std::max(wanted, *MapRewards::MINIMUM_NUMBER_OF_COINS_FLY)));
    _flying = count;

    const Ref<Image> symbol = _layer.addChild(createCoin());
    const Point start = level.fixedPos(), end = level.flyingItemDestination(symbol->height());
    // Y grows downwards, so a negative `fall` means that the target is higher. From 500 to 400
    // with a random -80, the peak is 450 - 80 - 100 = 270; on level ground at 500 it is 420.
    const double fall = end.y - start.y, higher = fall < -10 ? fall : 0;
    const double top = (start.y + end.y) / 2 + MathUtil::randomInt(-88, -78) + higher, scale = symbol->scaleX();
    symbol->setPosition(start);
    symbol->setScale(0);
    timeline()
        .add(tween(*symbol, UP, {.y = top}, Ease::cubicInOut), 0)
        .add(tween(*symbol, DOWN, {.y = end.y}, Ease::bounceOut), UP)
        .add(tween(*symbol, UP + DOWN, {.x = end.x}), ASIDE_AFTER)
        .add(tween(*symbol, GROWS, {.scale = scale}), ASIDE_AFTER)
        .after(HOP_AFTER);
    later(HOP_AFTER + 0.05, [] { play("collectFlower1"); });
    later(SPLITS_AFTER, [this, symbol, count, coins] { split(symbol, count, coins); });
}

void LiveOpCoins::split(const Ref<Image>& symbol, int count, int coins)
{
    // Read before the symbol is disposed. The pieces live in another layer, so its place is
    // converted by way of the stage.
    const Matrix onStage = symbol->matrixTo(nullptr);
    const Ref<Landing> landing = make<Landing>(CoinsBar::place);
    LayersManager::current().addChild(landing, LayersManager::BARS_LAYER); // below the curtain
    _pictures.push_back(landing);
    const Point origin = landing->fromGlobal(onStage * Point{symbol->pivotX(), symbol->pivotY()});
    for (int i = 0; i < count; ++i) {
        const Ref<Image> coin = createCoin();
        landing->addChild(coin);
        const double endScale = coin->scaleX();
        // The pieces begin at the size that the symbol has on the stage; `abs` drops a mirroring.
        // In flight they change to `endScale`.
        coin->setScale(std::abs(onStage.a));
        coin->setPosition(origin);
        tween(*coin, BETWEEN,
              {.x = origin.x + 3 * MathUtil::randomInt(-5, 5), .y = origin.y + 3 * MathUtil::randomInt(-5, 5)});
        // The first piece leaves after 0.1 seconds, just when its scattering ends, the second
        // after 0.2, and so on.
        const double delay = BETWEEN * (i + 1);
        later(delay, [this, coin, endScale, value = MathUtil::share(coins, count, i)] {
            play("useBombHelper");
            AlignUtil::flyPath(*this, *coin, {}, {.scale = endScale, .duration = FLIGHT}).then([this, coin, value] {
                land(coin, value);
            });
        });
        later(delay + TRAIL_BEGINS, [coin] { CometTail::current().makeTail(*coin, TRAIL); });
        later(delay + TRAIL_ENDS, [coin] { CometTail::current().removeTail(*coin); });
    }
    symbol->dispose();
    play("coinSplittingUp");
}

void LiveOpCoins::land(const Ref<Image>& coin, int value)
{
    DisplayUtil::fade(*coin);
    UserModel::current().landCoins(value);
    // `exchange` empties `_then` before the call, so the callback can register a new one without
    // having it overwritten.
    if (--_flying == 0 && _then)
        std::exchange(_then, nullptr)();
}

void LiveOpCoins::whenLanded(std::function<void()> then)
{
    // A second call before the landing replaces the callback of the first.
    if (_flying > 0)
        _then = std::move(then);
    else
        then();
}
