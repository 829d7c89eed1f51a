#include "view/LoadingIndicator.h"

#include "controller/SetupMap.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/PopUpManager.h"
#include "model/AssetsMap.h"
#include "services/Context.h"
#include "services/FunnelController.h"
#include "time/Timer.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/MathUtil.h"
#include "view/GameApp.h"

namespace {

constexpr int CLOSED_CURTAIN_FRAME = 20, OPENING_CURTAIN_FRAME = 23;
constexpr int TIP_COUNT = 13;
/// In seconds: how long the closed curtain waits before it opens, how long the tip needs to appear, and how long logo,
/// texts and the simple picture need to appear or disappear.
constexpr double CURTAIN_OPENING_DELAY = 1, TIP_FADE_IN_TIME = 0.4, LOADING_TEXTS_FADE_TIME = 0.3;
constexpr const char* ANIMATION_BUNDLE = "LoadingAnim";

} // namespace

bool LoadingIndicator::isCurtainLoaded()
{
    return AssetsManager::current().hasBundleAnimation("LoadingCurtain", ANIMATION_BUNDLE);
}

void LoadingIndicator::show()
{
    const bool isEmpty = _state != State::HIDDEN && _usesGhostIndicator && !_ghostIndicator;
    // nothing covers the screen yet, and the curtain's animation has been loaded by now: starts again with the curtain
    if (isEmpty && isCurtainLoaded()) {
        _delayedAnimationStep.cancel();
        stopCoveringScreen();
    }
    if (_state == State::HIDDEN)
        startCoveringScreen();
    blockTouches();
    ++_showCallsWithoutHide;
    if (_state != State::OPENING)
        return;
    _delayedAnimationStep.cancel(); // otherwise the curtain would open although another screen is loading
    if (_usesGhostIndicator) {
        Tweens::current().stop(*this);
        setAlpha(1);
        _state = State::CLOSED;
    } else if (_areTipsShown) {
        _state = State::CLOSED; // the curtain has not started to open yet
    } else {
        _state = State::CLOSING;
        playCurtain(1, "tips", &LoadingIndicator::showTips);
    }
}

void LoadingIndicator::startCoveringScreen()
{
    LayersManager::current().addChild(this, LayersManager::TOP_LAYER);
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &LoadingIndicator::updateLayout);
    _areTipsShown = false;
    _usesGhostIndicator = !isCurtainLoaded();
    if (_usesGhostIndicator) {
        _state = State::CLOSED;
        _areTipsShown = true;
        createGhostIndicator();
    } else {
        _state = State::CLOSING;
        _tipNo = SetupMap::FIRST_RUN ? 1 : MathUtil::randomInt(1, TIP_COUNT);
        // the curtain takes longer to close than the tip to load
        AssetsManager::current().loadAssets(*this, AssetsMap::getTipAssets(_tipNo));
        playCurtain(1, "tips", &LoadingIndicator::showTips);
    }
}

/// Blocks touches on everything below, and ends those that have already begun.
void LoadingIndicator::blockTouches()
{
    if (_touchBlocker)
        return;
    _touchBlocker = addChildAt(make<Quad>(AlignUtil::STAGE_WIDTH, AlignUtil::STAGE_HEIGHT, 0), 0);
    _touchBlocker->setAlpha(0);
    Touches::current().releaseTouches(LayersManager::current().root());
}

/// Touches that began before the new screen was visible are ignored. Otherwise an impatient player could open the next
/// screen before he has seen this one.
void LoadingIndicator::unblockTouches()
{
    if (!_touchBlocker)
        return;
    std::exchange(_touchBlocker, nullptr)->dispose();
    LayersManager::current().root().ignoreEarlierPresses();
}

void LoadingIndicator::hide()
{
    if (_showCallsWithoutHide == 0 || --_showCallsWithoutHide > 0)
        return;
    if (_areTipsShown)
        openCurtain();
}

void LoadingIndicator::playCurtain(int frame, const char* event, void (LoadingIndicator::*then)())
{
    removeAnimation();
    _loadingCurtain = addChildAt(AssetsManager::current().createBundleAnimation("LoadingCurtain", ANIMATION_BUNDLE), 0);
    updateLayout();
    _loadingCurtain->addListener<ClipEvent>(ClipEvent::named(event), *this, [this, then](const ClipEvent&) {
        _loadingCurtain->removeListeners(*this);
        (this->*then)();
    });
    _loadingCurtain->playFrom(frame);
}

void LoadingIndicator::showTips()
{
    _loadingCurtain->stop();
    _loadingText = addChild(AssetsManager::current().createBundleAnimation("LoadingText", ANIMATION_BUNDLE));
    if (auto* word = dynamic_cast<TextField*>(_loadingText->part("word")))
        word->setText(LangManager::current().getLang("text_loading"));
    const AssetsManager& assets = AssetsManager::current();
    const bool hasPictures = assets.hasTexture("gameLogo") && assets.hasTexture(tipName());
    if (hasPictures) {
        _logo = addChild(make<Image>(assets.getTexture("gameLogo")));
        _tip = addChild(make<Image>(assets.getTexture(tipName())));
        _tip->setPivot(_tip->width() / 2, _tip->height() / 2);
    }
    updateLayout();
    tweenFrom(*_loadingText, LOADING_TEXTS_FADE_TIME, {.y = AlignUtil::STAGE_HEIGHT}, Ease::backOut);
    if (!hasPictures)
        return onTipsShown();
    tweenFrom(*_logo, LOADING_TEXTS_FADE_TIME, {.y = -_logo->height()}, Ease::backOut);
    tweenFrom(*_tip, LOADING_TEXTS_FADE_TIME, {.scale = 0}, Ease::backOut);
    _delayedAnimationStep = later(TIP_FADE_IN_TIME, &LoadingIndicator::onTipsShown);
}

/// Places the curtain, the logo at the top, the loading text at the bottom, and the tip between them.
void LoadingIndicator::updateLayout()
{
    const Rect stage = AlignUtil::stageRect();
    if (_touchBlocker) {
        _touchBlocker->setWidth(stage.width);
        _touchBlocker->setHeight(stage.height);
    }
    for (DisplayObject* part : std::initializer_list<DisplayObject*>{_loadingText.get(), _logo.get(), _tip.get()})
        if (part)
            Tweens::current().stop(*part); // the tween leads to a position that is no longer right
    if (_ghostIndicator)
        AlignUtil::fit(stage, _ghostIndicator.get(), {.shrinkOnly = false, .invertFit = true});
    if (_loadingCurtain)
        AlignUtil::centerTop(stage, _loadingCurtain.get(), {0, -40});
    if (_loadingText)
        AlignUtil::centerBottom(stage, _loadingText.get(), {0, -30});
    if (!_logo)
        return;
    const double notch = DisplayUtil::notchOffset(DisplayUtil::IPHONE_Y_OFFSET_N);
    AlignUtil::centerTop(stage, _logo.get(), {0, 20 + notch});
    const double top = _logo->y() + _logo->height() - (notch > 0 ? 10 : 30);
    AlignUtil::fit(Rect{0, top, stage.width, _loadingText->bounds().y - top}, _tip.get());
}

void LoadingIndicator::onTipsShown()
{
    _areTipsShown = true;
    _state = State::CLOSED;
    if (_showCallsWithoutHide == 0)
        openCurtain();
}

void LoadingIndicator::openCurtain()
{
    _state = State::OPENING;
    if (_usesGhostIndicator) {
        _delayedAnimationStep = later(LOADING_TEXTS_FADE_TIME, &LoadingIndicator::fadeGhostIndicator);
        return;
    }
    _loadingCurtain->jumpAndStop(CLOSED_CURTAIN_FRAME);
    _delayedAnimationStep = later(CURTAIN_OPENING_DELAY, &LoadingIndicator::playCurtainOpening);
}

void LoadingIndicator::playCurtainOpening()
{
    _areTipsShown = false;
    playCurtain(OPENING_CURTAIN_FRAME, "complete", &LoadingIndicator::onEnd);
    listen(*_loadingCurtain, ClipEvent::named("seen"), &LoadingIndicator::unblockTouches);
}

void LoadingIndicator::onEnd()
{
    stopCoveringScreen();
    FunnelController::funnel(FunnelController::FUNNEL_END_CLOUD_ANIMATION);
    Context::dispatcher().send(ScreenEvent::LOADING_HIDED);
}

/// Logo, tip and text disappear the way they came. They become transparent only at the end, because the waves of the
/// opening curtain move behind them.
void LoadingIndicator::removeAnimation()
{
    const auto remove = [](DisplayObject& part, DisplayValues end) {
        end.alpha = 0;
        Tweens::current().stop(part);
        Tweens::current().tween(part, part, LOADING_TEXTS_FADE_TIME, end, Ease::backIn).then([&part] {
            part.dispose();
        });
    };
    if (const Ref<Clip> text = std::exchange(_loadingText, nullptr))
        remove(*text, {.y = AlignUtil::STAGE_HEIGHT});
    if (const Ref<Image> logo = std::exchange(_logo, nullptr))
        remove(*logo, {.y = -logo->height()});
    if (const Ref<Image> tip = std::exchange(_tip, nullptr))
        remove(*tip, {.scale = 0});
    if (const Ref<Clip> curtain = std::exchange(_loadingCurtain, nullptr))
        curtain->dispose();
}

void LoadingIndicator::createGhostIndicator()
{
    const AssetsManager& assets = AssetsManager::current();
    if (!assets.hasTexture("back1"))
        return;
    _ghostIndicator = addChildAt(make<Container>(), 0);
    const Ref<Image> picture = _ghostIndicator->addChild(make<Image>(assets.getTexture("back1")));
    TextStyle style;
    style.font = "Merge Pro Bold";
    style.size = 27;
    style.color = 0x874600;
    style.width = 150;
    style.height = 45;
    style.hAlign = "left";
    style.glowBlur = 4;
    style.glowStrength = 10;
    const Ref<TextField> text = _ghostIndicator->addChild(DisplayUtil::createTextFieldFromStyle(style));
    text->setText("Loading..."); // the translated texts are not loaded yet
    DisplayUtil::loadingPoints(*text);
    AlignUtil::centerMiddle(picture, text.get());
    updateLayout();
}

void LoadingIndicator::fadeGhostIndicator()
{
    Context::dispatcher().send(ScreenEvent::LOADING_HIDED);
    if (_state != State::OPENING) // a listener of `LOADING_HIDED` has called `show`
        return;
    if (!_ghostIndicator)
        return stopCoveringScreen();
    tween(*this, LOADING_TEXTS_FADE_TIME, {.alpha = 0}).after(0.4).then(&LoadingIndicator::stopCoveringScreen);
}

void LoadingIndicator::stopCoveringScreen()
{
    unblockTouches();
    removeAnimation();
    if (const Ref<Container> ghost = std::exchange(_ghostIndicator, nullptr))
        ghost->dispose();
    if (!_usesGhostIndicator)
        AssetsManager::current().removeAssets(AssetsMap::getTipAssets(_tipNo));
    removeFromParent();
    setAlpha(1);
    _state = State::HIDDEN;
}
