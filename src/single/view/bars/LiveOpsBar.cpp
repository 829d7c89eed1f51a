/*
 * Plays the coin clip when a level of a live event ends in success with coins to award, then lets
 * the end of the level go on. The event that starts this brings a callback, which is stored first
 * and called once the clip is over, or at once if there are no coins to show. Named events in the
 * clip trigger the sounds, the counting and the finish, so the steps keep time with its frames.
 * clear() removes what was added.
 */
#include "view/bars/LiveOpsBar.h"

#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "utils/StringUtil.h"

namespace {

// When the clip starts to show falling coins, and for how many frames. The number of coins is counted up meanwhile.
constexpr int COIN_COUNTING_START_FRAME = 70, COIN_COUNTING_DURATION_IN_FRAMES = 44;
constexpr double COINS_CLIP_FADE_TIME = 0.3;

} // namespace

void LiveOpsBar::setupListeners()
{
    listen(dispatcher, GameEvent::SHOW_FINAL_ANIMATION, &LiveOpsBar::onShowAward);
    listen(dispatcher, GameEvent::HIDE_FINAL_ANIMATION, &LiveOpsBar::clear);
}

void LiveOpsBar::onShowAward(const GameEvent::FinalAnimation& event)
{
    if (!LiveOpsModel::isActive())
        return;
    _levelEndCallback = event.callBack;
    if (event.endType == GameModel::END_SUCCESS && LiveOpsModel::current().passLevelCoins() > 0)
        showCoinsClip();
    else
        finishLevelEndAnimation();
}

void LiveOpsBar::showCoinsClip()
{
    // Drops what an earlier award left behind. The callback that onShowAward() has just stored is
    // not touched by this, so the level can still continue.
    clear();
    _touchBlocker = addChild(make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, 0));
    _touchBlocker->setAlpha(0);
    _coinsClip = addChild(AssetsManager::current().createClipOrEmpty("PoiKeyWin", "GameAll"));
    _coinsClip->setLooping(false);
    _coinsClip->setTouchable(false);
    const auto onEvent = [this](std::string_view name, std::function<void()> action) {
        _coinsClip->addListener<ClipEvent>(ClipEvent::named(name), *this, [action](const ClipEvent&) { action(); });
    };
    onEvent("playSound_1", [] { SoundsManager::current().playSound("coinSplittingUp"); });
    onEvent("playSoundCoin", [] { SoundsManager::current().playSound("coinFly"); });
    onEvent("stop1", [this] { animateCoinCount(); });
    onEvent("stop2", [this] { finishLevelEndAnimation(); });
    onEvent("complete", [this] { finishLevelEndAnimation(); });
    _txtAwardCoins =
        addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("LiveOpsBar.txtAwardCoins")));
    _txtAwardCoins->name = "txtAwardCoins";
    _txtAwardCoins->setAlpha(0);
    _txtAwardCoins->setPosition((AlignUtil::STAGE_WIDTH - _txtAwardCoins->width()) / 2,
                                std::min(_txtAwardCoins->y(), AlignUtil::STAGE_HEIGHT * 2 / 3));
    tweenFrom(*_coinsClip, COINS_CLIP_FADE_TIME, {.alpha = 0}).then(&LiveOpsBar::playCoinsClip);
}

/// Counts the coins up while the clip shows them falling.
void LiveOpsBar::animateCoinCount()
{
    // At 30 frames per second and frame 40, the wait is (70 - 40) / 30 = 1 second, and the
    // counting takes 44 / 30, about 1.5 seconds. If the clip is already past frame 70, both tweens
    // start at once.
    const double rate = _coinsClip->frameRate(),
                 wait = std::max(0.0, (COIN_COUNTING_START_FRAME - _coinsClip->frame()) / rate);
    tween(*_txtAwardCoins, COINS_CLIP_FADE_TIME, {.alpha = 1}).after(wait);
    tween(&LiveOpsBar::showWonCoins, COIN_COUNTING_DURATION_IN_FRAMES / rate, 1,
          LiveOpsModel::current().passLevelCoins(), Ease::linear)
        .after(wait);
}

void LiveOpsBar::showWonCoins(double coins)
{
    // The text is null after clear(), and a counting step that comes later must do nothing. The
    // tween passes fractions, hence the rounding.
    if (_txtAwardCoins)
        _txtAwardCoins->setText("+" + StringUtil::addDigitSeparators(static_cast<int64_t>(MathUtil::round(coins))) +
                                " " + LangManager::current().getLang("coins_reward"));
}

void LiveOpsBar::finishLevelEndAnimation()
{
    if (_coinsClip)
        _coinsClip->stop();
    if (_txtAwardCoins) // the text has to be gone when the guide appears
        tween(*_txtAwardCoins, COINS_CLIP_FADE_TIME, {.alpha = 0}).after(0.2);
    // Both "stop2" and "complete" lead here. The callback is taken out of the field before the
    // call, so a second run finds it empty and the level doesn't continue twice.
    if (const auto levelEnd = std::exchange(_levelEndCallback, {}))
        levelEnd();
}

void LiveOpsBar::clear()
{
    // Loops over a copy, so the list of children may change while they are disposed.
    for (const Ref<DisplayObject>& child : std::vector(children()))
        child->dispose();
    _touchBlocker = nullptr;
    _coinsClip = nullptr;
    _txtAwardCoins = nullptr;
}
