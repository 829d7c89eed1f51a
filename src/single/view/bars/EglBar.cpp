/*
 * Plays the chain of animations after a won endless level, in which each step schedules the next:
 * coins drop, fly to the balance, the can flies to the tree, the tree reacts, and a gift may open.
 * The chain starts with SHOW_FINAL_ANIMATION and ends in finishLevelEndAnimation(), which passes
 * control back through the callback stored from that event. An end other than success goes
 * straight to that last step. The drop fills _droppedCoins, and the flight then moves those same
 * images.
 */
#include "view/bars/EglBar.h"

#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/SubscriptionModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tweens.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"
#include "view/bars/UserBalanceBar.h"
#include "view/components/FlightTarget.h"

namespace {

// For the coins that fly from this bar to the player's balance after a victory, in seconds.
constexpr double SECONDS_BETWEEN_COINS = 0.05, COIN_FLIGHT_TIME = 1.4;
// positionTree() subtracts this point, so that the middle of the tree, and not the origin of its
// container, lands on the wanted place.
constexpr Point TREE_CENTER_IN_LAYOUT{138, 765};
constexpr double TREE_Y_SHARE_OF_STAGE = 0.62; // y of the tree's middle on the stage, as a part of the stage's height
constexpr RewardDisplay::GiftClipFrames GIFT_CLIP_FRAMES{20, 40};

void playSound(const char* sound)
{
    SoundsManager::current().playSound(sound);
}

} // namespace

EglBar::EglBar(EventSender& dispatcher, ScreenCallbacks screen)
    : LevelBar(dispatcher), _screenCallbacks(std::move(screen))
{
    const LayoutParts parts(*this, "EglBar");
    _background = parts.image("support", "bars/chestBarHolder");
    _treeScene = addChild(make<Container>());
    _coins = parts.image("coins", "icons/coins3");
    // Without a multiplier above 1 the list stays empty, and the fade in dropCoin() has nothing to
    // do.
    if (const double multiplier = SubscriptionModel::coinsMultiplier(); multiplier > 1)
        _coinMultiplierViews = {parts.image("supportMultiplier", "panels/supportMultiplier"),
                                parts.text("txtMultiplier", "x" + Value(multiplier).text())};
    _watercan =
        addChild(make<ClipFrameAnimator>(AssetsManager::current().createClipOrEmpty("Watercan", "EndGameLoop")));
    LayoutManager::apply(_watercan.get(), parts.key("watercan"));
}

void EglBar::dispose()
{
    // Null unless a tree was watered and had a reward to show.
    if (_gift)
        _gift->dispose();
    LevelBar::dispose();
}

void EglBar::setupListeners()
{
    listen(dispatcher, GameEvent::SHOW_FINAL_ANIMATION, &EglBar::onShowFinalAnimation);
    listen(dispatcher, GameEvent::HIDE_FINAL_ANIMATION, &EglBar::onHideFinalAnimation);
}

void EglBar::onShowFinalAnimation(const GameEvent::FinalAnimation& event)
{
    // Stored before the end type is checked, because finishLevelEndAnimation() takes the callback
    // from this field in both cases.
    _levelEndCallback = event.callBack;
    if (event.endType != GameModel::END_SUCCESS)
        return finishLevelEndAnimation();
    _screenCallbacks.setTouchable(false);
    _screenCallbacks.showBarOnly();
    dropCoins();
}

void EglBar::finishLevelEndAnimation()
{
    _screenCallbacks.setTouchable(true);
    // There is no tree if the level wasn't won, as only showTree() creates it.
    if (_tree)
        DisplayUtil::fade(*_tree);
    // The exchange leaves a function that does nothing, so a second call of this method can't
    // continue the end of the level twice. An empty std::function in its place would throw when
    // called.
    later(0.1, std::exchange(_levelEndCallback, [] {}));
}

void EglBar::onHideFinalAnimation()
{
    for (DisplayObject* shown : std::initializer_list<DisplayObject*>{_tree.get(), _gift.get()})
        if (shown)
            shown->dispose();
}

void EglBar::dropCoins()
{
    const int count = EndGameLoopModel::current().numCoinsDrop();
    // Counting from 1 gives the first coin a delay too. With 3 coins the drops come after 0.05,
    // 0.1 and 0.15 seconds, and only the third is marked as the last.
    for (int i = 1; i <= count; ++i)
        later(SECONDS_BETWEEN_COINS * i, &EglBar::dropCoin, i == count);
}

void EglBar::dropCoin(bool isLast)
{
    const double fallTime = MathUtil::randomNumber(1.5, 2);
    const double middle = _background->bounds().center().x;
    const Ref<Image>& coin =
        _droppedCoins.emplace_back(addChild(make<Image>(AssetsManager::current().getTexture("bars/coin"))));
    coin->setTouchable(false);
    AlignUtil::pivotCenter(coin.get());
    coin->setPosition(_coins->bounds().center());
    tweenFrom(*coin, 0.3, {.scale = 0, .alpha = 0});
    // Height and sideways movement are separate tweens, so that only the height bounces while the
    // coin drifts to its random x.
    tween(*coin, fallTime, {.y = AlignUtil::STAGE_HEIGHT / 2 + MathUtil::randomNumber(20, 50)}, Ease::bounceOut);
    tween(*coin, fallTime, {.x = middle + MathUtil::randomNumber(-150, 150)});
    later(SECONDS_BETWEEN_COINS, [] { playSound("collectFlower1"); });
    // A fall of 1.8 seconds gives a hit after 0.6 seconds and another at the end.
    for (const double hit : {fallTime / 3, fallTime})
        later(hit, [] { playSound("coinHit"); });
    if (!isLast)
        return;
    for (const Ref<DisplayObject>& part : _coinMultiplierViews)
        DisplayUtil::fade(*part, 0.5, false);
    DisplayUtil::fade(*_coins, 0.5, false);
    // The flight waits for the fall time of the last coin only. Coins dropped earlier may have
    // drawn a longer time.
    later(fallTime, &EglBar::flyCoins);
}

void EglBar::flyCoins()
{
    const Image& icon = _screenCallbacks.showUserBalance().coinIcon();
    // Measured in this bar's coordinates, because the coins are scaled to this width while they
    // fly.
    const double size = icon.bounds(*this).width;
    // The icon belongs to another view, so it is held weakly. If it is gone, the function returns
    // a default point and doesn't touch a deleted object.
    const Ref<FlightTarget> landing = addChild(
        make<FlightTarget>([this, icon = Weak(&icon)] { return icon ? icon->bounds(*this).center() : Point(); }));
    const int count = static_cast<int>(_droppedCoins.size()), won = EndGameLoopModel::current().winCoinReward();
    double delay = 0;
    for (int i = 0; i < count; ++i) {
        Image* coin = _droppedCoins[static_cast<size_t>(i)].get();
        delay += SECONDS_BETWEEN_COINS;
        // A coin can still be falling here: if the last one took 1.5 seconds and the one before it
        // 2, that one has 0.45 seconds left. Its old tweens would pull against the flight.
        Tweens::current().stop(*coin);
        coin->setAlpha(1);
        landing->addChildKeepingPosition(*coin);
        // The scale makes the coin as wide as the balance icon: an icon of 40 and a coin of 80
        // give 0.5. Each coin carries its own part of the reward to UserModel.
        landing->animateChildToTarget(
            *coin, {.seconds = COIN_FLIGHT_TIME, .tailStart = 0.5, .tailEnd = 0.9}, delay,
            size / coin->localBounds().width,
            [share = MathUtil::evenSplitPart(won, count, i)] { UserModel::current().landCoins(share); });
    }
    // After the loop `delay` is that of the last coin. With 10 coins the tree follows after 0.5 +
    // 1.4 + 0.02 = 1.92 seconds, and the balance is hidden half a second later.
    later(delay + COIN_FLIGHT_TIME + 0.02, [this] {
        later(0.5, _screenCallbacks.hideUserBalance);
        showTree();
    });
}

/// The layout is made for a phone held upright. On other stages the tree stands at the same part of the stage's height.
void EglBar::positionTree()
{
    const Point stage{AlignUtil::STAGE_WIDTH / 2, AlignUtil::STAGE_HEIGHT * TREE_Y_SHARE_OF_STAGE};
    // The inverse matrix turns the stage point into this bar's coordinates. With an unscaled bar
    // at (0, 100) and a target of (320, 620), the point is (320, 520) and the container goes to
    // (182, -245).
    _treeScene->setPosition(matrixTo(&Context::stage()).inverse() * stage - TREE_CENTER_IN_LAYOUT);
}

void EglBar::showTree()
{
    positionTree();
    // The model already counts the next level here: if it says 4, level 3 has just been won and 2
    // levels came before it.
    const int won = EndGameLoopModel::current().currentLevel() - 2; // levels of the set that were won before this one
    _tree = _treeScene->addChild(make<EglTreeMeter>(won));
    LayoutManager::apply(_tree.get(), "EglBar.eglTreeMeter");
    tweenFrom(*_tree, 0.3, {.y = _tree->y() + AlignUtil::STAGE_HEIGHT}, Ease::cubicOut);

    _treeScene->addChildKeepingPosition(*_watercan);
    // The layout counts these places from 1, so state 0 of the tree uses "EglBar.watercanRun1".
    const Value place = LayoutManager::ask("EglBar.watercanRun" + std::to_string(_tree->currentState() + 1));
    AlignUtil::flyPath(*this, *_watercan, {place["x"].number(), place["y"].number()},
                       {.scale = place["scaleX"].number(), .duration = 1, .delay = 1, .curvatureFactor = -0.3})
        .then(&EglBar::onWatercanArrived);
    tween(*_background, 0.3, {.alpha = 0}).after(1); // the bar is empty after the coins have dropped
    later(1, [] { playSound("panelChestFly"); });
}

void EglBar::onWatercanArrived()
{
    _watercan->playToFrame(_watercan->totalFrames(), 0, Ease::linear,
                           [this] { DisplayUtil::fade(*_watercan, 0.3, false); });
    playSound("watering");
    // The tree starts 0.8 seconds after the can begins to pour and hands over its gift clip, which
    // may be null.
    later(0.8, [this] { _tree->playAnimations([this](ClipFrameAnimator* gift) { onTreeWatered(gift); }); });
}

void EglBar::onTreeWatered(ClipFrameAnimator* gift)
{
    const EndGameLoopModel& model = EndGameLoopModel::current();
    // Without a gift or a reward nothing waits for the player, so the level end continues after
    // the model's delay.
    if (!gift || model.levelRewards().isNone())
        return void(later(model.afterWaterDelay(), &EglBar::finishLevelEndAnimation));
    // Touch returns before the gift is shown, while the end of the level still waits for the
    // callback of the reward display.
    _screenCallbacks.setTouchable(true);
    _gift = RewardDisplay::show(*gift, GIFT_CLIP_FRAMES, RewardVO::read(model.levelRewards()),
                                [this](double) { finishLevelEndAnimation(); });
}
