/*
 * Shows a mole in a cart that stays put between levels, so flights only play a sound, record the
 * level and finish at once. Whichever call needs the cart first creates it. It holds both gold and
 * mole, so the tweens at a stage's start and end move, scale or fade them together.
 */
#include "view/liveops/LiveOpMapCharacterCart.h"

#include "managers/AssetsManager.h"
#include "model/DialoguesModel.h"
#include "tween/Tween.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/map/IMapControl.h"

#include <algorithm>

namespace {

constexpr int GOLD_FRAMES_MAX = 8;

/// Where the mole's cart stands, in pixels of the map's background. It is smaller when it is farther away.
struct CartPosition {
    double x, y, scale;
};
constexpr CartPosition CART_START_POSITION{-1140, 2383, 1.87}, CART_WAITING_POSITION{200, 1593, 1},
    CART_END_POSITION{805, 1438, 0.18};

} // namespace

void LiveOpMapCharacterCart::createCart()
{
    _cart = container->addChild(make<Container>());
    _cart->setPosition(CART_WAITING_POSITION.x, CART_WAITING_POSITION.y);
    DisplayUtil::addTouchAction(*_cart, {.onPress = [this](Point) { onPress(); }});
    _goldClip = _cart->addChild(AssetsManager::current().createClipOrEmpty("gold", category));
}

void LiveOpMapCharacterCart::addAnimation(const std::string& name)
{
    state = name;
    if (!_cart)
        createCart();
    if (clip)
        return;
    clip = _cart->addChild(AssetsManager::current().createClipOrEmpty("mole", category));
    listen(*clip, ClipEvent::named("rested"), &LiveOpMapCharacterCart::playIdleAnimation);
    playIdleAnimation();
}

void LiveOpMapCharacterCart::playIdleAnimation()
{
    clip->playFrom(1);
}

void LiveOpMapCharacterCart::emotion(const IMapControl*, bool isWon, Callback callBack, const std::string&)
{
    if (isWon && clip)
        clip->playFrom("joy");
    // Runs after half a second for a win and a loss alike, even without a clip, and doesn't wait
    // for the joy animation to end.
    later(0.5, std::move(callBack));
}

void LiveOpMapCharacterCart::fly(const IMapControl* node, Callback callBack, const std::string&)
{
    playSound("win_jump", 0);
    arriveWithoutMoving(node, std::move(callBack));
}

void LiveOpMapCharacterCart::failFly(const IMapControl* node, Callback callBack)
{
    playSound("fail_jump");
    arriveWithoutMoving(node, std::move(callBack));
}

/// Does not move the mole, since the levels come to her, but calls the callback.
void LiveOpMapCharacterCart::arriveWithoutMoving(const IMapControl* node, Callback callBack)
{
    // Set before the callback runs, so that it already finds the new level.
    if (node)
        DialoguesModel::current().currentLevel = node->levelNo();
    setCallBack(std::move(callBack));
    runCallBack();
}

void LiveOpMapCharacterCart::animateStart()
{
    if (!_cart)
        createCart();
    // Placed there at once, so that the cart is already left of the background while the tween
    // waits a second.
    _cart->setPosition(CART_START_POSITION.x, CART_START_POSITION.y);
    _cart->setScale(CART_START_POSITION.scale);
    tween(*_cart, 1, {.x = CART_WAITING_POSITION.x, .y = CART_WAITING_POSITION.y, .scale = CART_WAITING_POSITION.scale})
        .after(1);
}

void LiveOpMapCharacterCart::showProgress(int percent)
{
    if (!_cart)
        createCart();
    // Only 0 percent gives frame 1. 10 percent is 0.8 frames, which is raised to 2, so that the
    // first progress shows; 60 percent is 4.8, thus frame 5, and 100 percent gives 8.
    _goldClip->jumpAndStop(
        percent < 1 ? 1 : std::max(2, static_cast<int>(MathUtil::round(percent * GOLD_FRAMES_MAX / 100.0))));
}

void LiveOpMapCharacterCart::moveToNextStage()
{
    tween(*_cart, 1, {.x = CART_END_POSITION.x, .y = CART_END_POSITION.y, .scale = CART_END_POSITION.scale});
    // Starts after 0.8 seconds and lasts 0.2, so the fade ends together with the one-second move.
    tween(*_cart, 0.2, {.alpha = 0}).after(0.8);
}
