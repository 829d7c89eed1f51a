/*
 * Turns the state of one booster into the look of its button, with badge, price plate, tooltip and
 * hints. update() stores the state in _state, and taps, tooltips and prices work from that stored
 * value, so it has to run after a change. A tap passes through onClick(), which may first show a
 * price or open an ad panel before it calls onHelper(). Hints scale and rotate the inner
 * _container, which leaves the layout of the view itself alone.
 */
#include "view/bars/HelperView.h"

#include "display/GlowFilter.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/OpenPanelEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "managers/LayersManager.h"
#include "managers/ToolTipManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "services/Context.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "utils/MathUtil.h"
#include "view/game/systems/HelpersSystem.h"

namespace {

constexpr double COST_BAR_SCALE = 1.2;
constexpr Point COST_BAR_OFFSET{15, 8};

// A view that already has a filter is left as it is, so repeated updates don't grey it out again.
void setGrey(DisplayObject& view, bool isGrey)
{
    if (!isGrey)
        DisplayUtil::clearFilter(view);
    else if (!view.filter())
        DisplayUtil::greyOut(view);
}

} // namespace

// `name` is moved away by the first initialiser, so the later ones read `helper`, which must be
// declared before them.
HelperView::HelperView(EventSender& dispatcher, std::string name)
    : helper(std::move(name)),
      _dispatcher(dispatcher),
      _container(addChild(make<Container>())),
      _button(_container->addChild(
          Button::createButton(AssetsManager::current().getTexture("helpers/" + helper), [this] { onClick(); }))),
      _amountBadge(_container->addChild(make<CountBadge>("bars/amountSupport"))),
      _toolTip(make<HelperToolTip>())
{
    ButtonEffects effects = Button::DEFAULT_EFFECT;
    effects.disabled = effects.up; // disabled buttons of this bar are grey, not pale
    _button->setEffects(effects);
    AlignUtil::pivotCenter(_container.get());
    _amountBadge->name = "amount";
    listen(*this, TouchEvent::TOUCH, &HelperView::onTouch);
    listen(dispatcher, HelperEvent::HELPER_IS_USING, &HelperView::onHelperUseChange);
    if (helper == HelpersModel::BOMB) {
        listen(dispatcher, HelperEvent::ACTIVATE_HELPER, &HelperView::onHelperActivated);
        listen(dispatcher, HelperEvent::HIDE_CUSTOM_CURSOR, &HelperView::hideHint);
    }
    listen(dispatcher, GameEvent::PAUSE_GAME, &HelperView::onGamePaused);
    listen(dispatcher, GameEvent::RESUME_GAME, &HelperView::onGameResumed);
    update();
}

void HelperView::applyLayout(const std::string& place)
{
    // Resets a scale left from an earlier place, as the method can be called again for another
    // one.
    setScale(1);
    LayoutManager::apply(this, place);
    LayoutManager::position(this, place);
    // The badge has its own layout entries: for the place "lamp" they are "lampAmountSupport" and
    // "lampAmountTxt".
    _amountBadge->setLayout(LayoutManager::askPoint(place + "AmountSupport"),
                            LayoutManager::askStyle(place + "AmountTxt"));
}

void HelperView::dispose()
{
    // A visible tooltip is a child of the top layer and not of this view, so disposing of the view
    // alone would leave it there.
    _toolTip->dispose();
    Container::dispose();
}

bool HelperView::isBombReady() const
{
    // Asks for the present state and not for _state, so the answer is right even before update()
    // has run.
    return helper == HelpersModel::BOMB && HelperAvailability::state(helper) == State::IN_USE;
}

void HelperView::update()
{
    const HelperVO* record = HelpersModel::current().getHelper(helper);
    if (!record)
        return;
    _state = HelperAvailability::state(helper);
    const bool isFrozen = _state == State::NO_ACTIVE_BOARD;
    _button->setTouchable(!isFrozen);
    // Without an active board the button takes no touches but keeps the colours it had.
    if (!isFrozen) {
        _button->setEnabled(_state == State::AVAILABLE);
        const bool isLit = helper == HelpersModel::LAMP || isBombReady();
        // The lamp and a ready bomb keep their colours while in use, although the button is
        // disabled. Any other booster turns grey when it is in use or not needed.
        const bool isGrey = _state == State::LOCKED || _state == State::BLOCKED_BY_BOMB ||
                            ((_state == State::IN_USE || _state == State::NOT_NEEDED) && !isLit);
        setGrey(*_button, isGrey);
        setGrey(*_amountBadge, _state == State::LOCKED);
    }
    // A booster blocked by the bomb shows the tooltip of the bomb.
    if (!_toolTip->parent()) // the text must not change while the player reads it
        _toolTip->update(_state == State::BLOCKED_BY_BOMB ? HelpersModel::BOMB : helper, unavailableReason(*record));
    _amountBadge->setVisible(record->amount > 0 && _state != State::UNLIMITED);
    _amountBadge->setNumber(record->amount);
    showCost(*record);
}

/// The bomb is unlocked by a tutorial, the other boosters by a level.
std::string HelperView::unavailableReason(const HelperVO& record) const
{
    const LangManager& texts = LangManager::current();
    switch (_state) {
    case State::LOCKED:
        // With the next level at 5 and a minimum of 8 the text names level 8. If the level is
        // reached but the booster still locked, its own unlock text is used.
        return helper != HelpersModel::BOMB && UserModel::current().nextLevel() < record.minLevel
                   ? texts.getLang("tooltip_unlockHelper", record.minLevel)
                   : texts.getLang("tooltip_unlockHelper_" + helper);
    case State::NOT_NEEDED:
        return texts.getLang("helper_no_need");
    case State::IN_USE:
        // A ready bomb waits for the player to use it, so it gives no reason against its use.
        return isBombReady() ? "" : texts.getLang("helper_no_need");
    case State::UNLIMITED:
        return texts.getLang("subscription_lamp");
    default:
        return "";
    }
}

/// While a booster that cost nothing is at work, the button doesn't show the price of the next one yet.
bool HelperView::isForSale(const HelperVO& record) const
{
    // A booster is for sale only when none is left, it has a price and its tutorial has been seen.
    // A plate that is already there may stay while the booster is active, but no new one appears
    // then.
    return _state == State::AVAILABLE && record.amount == 0 && record.cost > 0 &&
           !TutorialsModel::unseenHelperTutorial(helper) && (_costBar || GameModel::current().activeHelper != helper);
}

void HelperView::showCost(const HelperVO& record)
{
    const bool isUnlimited = _state == State::UNLIMITED;
    if (!isUnlimited && !(isForSale(record) && _isTooltipEnabled)) {
        // The field is cleared before the fade starts, so the other methods treat the price as
        // gone at once, even while the plate is still fading.
        if (_costBar)
            DisplayUtil::fade(*std::exchange(_costBar, nullptr), 0.15);
        return _button->setPrice("");
    }
    const bool isNew = !_costBar;
    if (isNew)
        _costBar = _container->addChild(make<HelperCostBar>(helper));
    _costBar->setCost(isUnlimited ? HelperCostBar::UNLIMITED_USE_COST : record.cost);
    // The price comes from the plate, so the button and the plate agree on coins, ad or unlimited
    // use.
    _button->setPrice(_costBar->price());
    if (!isNew)
        return;
    _costBar->setScale(COST_BAR_SCALE);
    AlignUtil::leftBottom(_button, _costBar.get(), COST_BAR_OFFSET);
    tweenFrom(*_costBar, 0.25, {.alpha = 0}, Ease::linear);
}

void HelperView::restore()
{
    // Cleared so that a later restoreHint() doesn't bring back a glow from before the restore.
    _isGlowPaused = false;
    showProgress(false);
    hideHint();
    update();
}

void HelperView::onHelperUseChange(const HelperEvent& event)
{
    // The event arrives at the view of each booster, and only the one it names reacts.
    if (event.helper != helper)
        return;
    if (helper == HelpersModel::LAMP)
        showProgress(event.isUsing);
    update();
}

/// A ring around the button shows how the lamp's time runs out.
void HelperView::showProgress(bool isShown)
{
    // The old ring goes first, so there is at most one, and showProgress(false) needs nothing
    // more.
    if (_lampTimeProgress)
        std::exchange(_lampTimeProgress, nullptr)->dispose();
    if (!isShown)
        return;
    _lampTimeProgress = _container->addChildAt(
        make<CircularProgress>(AssetsManager::current().getTexture("bars/lampProgressMeter"), true, true), 1);
    _lampTimeProgress->setTouchable(false);
    // Set before setValue(), so that the way from 0 to 100 takes as long as the lamp burns.
    _lampTimeProgress->setTweenDuration(HelpersSystem::TUNING->lampSeconds);
    _lampTimeProgress->setLimits(0, 100);
    _lampTimeProgress->setValue(100);
    tweenFrom(*_lampTimeProgress, 0.5, {.alpha = 0});
}

int HelperView::passedLampTimePercent() const
{
    // Reads the ring, cutting off decimals: 49.9 gives 49. Without a ring the result is 0.
    return _lampTimeProgress ? static_cast<int>(_lampTimeProgress->value()) : 0;
}

void HelperView::onGamePaused()
{
    hideToolTip();
    // The ring has to stop with the game, or it would be full before the lamp's time is over.
    if (_lampTimeProgress)
        _lampTimeProgress->pause(true);
}

void HelperView::onGameResumed()
{
    if (_lampTimeProgress)
        _lampTimeProgress->pause(false);
}

void HelperView::onTouch(const TouchEvent& event)
{
    const Touch* touch = event.findTouch(*this);
    // A finger that slides off the view ends the touch for the tooltip, and a mouse that only
    // hovers doesn't start one.
    const bool isOn = touch && touch->phase != Touch::Phase::ENDED && touch->phase != Touch::Phase::HOVER &&
                      hitTest(touch->positionIn(*this));
    if (isOn && _isTooltipEnabled && _state != State::NO_ACTIVE_BOARD)
        showToolTip();
    else if (touch && touch->phase == Touch::Phase::ENDED && _toolTip->parent() && _state != State::NO_ACTIVE_BOARD &&
             _state != State::AVAILABLE)
        showToolTipBriefly();
    else
        hideToolTip();
}

/// After a tap on a booster that can't be used, its tooltip stays for a moment.
void HelperView::showToolTipBriefly()
{
    constexpr double TOOLTIP_DISPLAY_TIME = 1.5;
    // An alpha of 0 means that the delayed fade from showToolTip() hasn't begun. It is replaced by
    // one without delay, so that a short tap shows the text too.
    if (_toolTip->alpha() == 0) {
        Tweens::current().stop(*_toolTip);
        tween(*_toolTip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 1}, Ease::linear);
    }
    // Without this the timer of an earlier tap could hide the tooltip too soon.
    _toolTipTimer.cancel();
    _toolTipTimer = later(TOOLTIP_DISPLAY_TIME, &HelperView::hideToolTip);
}

void HelperView::showToolTip()
{
    constexpr double BUTTON_TOOLTIP_GAP = 15;
    // onTouch() comes here again while the finger is down, and the tooltip must not start its fade
    // anew.
    if (_toolTip->parent())
        return;
    // Has to run before the tooltip gets a parent, because update() leaves the text of a shown
    // tooltip alone.
    update();
    // Below the loading curtain, which is in the same layer.
    LayersManager::current().getLayer(LayersManager::TOP_LAYER)->addChildAt(_toolTip, 0);
    const Rect button = _button->transformedBounds(_button->matrixTo(nullptr));
    // In landscape a button that ends at x 100 puts the tooltip at 115. Upright, a button at y 800
    // and a tooltip 120 high give 665.
    if (Context::isLandscape()) // the buttons stand one above the other at the left edge
        _toolTip->setPosition(button.right() + BUTTON_TOOLTIP_GAP, button.center().y - _toolTip->height() / 2);
    else
        _toolTip->setPosition(button.center().x - _toolTip->width() / 2,
                              button.y - _toolTip->height() - BUTTON_TOOLTIP_GAP);
    ToolTipManager::checkScreenBorders(*_toolTip);
    // The fade below ends at the present alpha, and an earlier fade may have been stopped halfway,
    // so full alpha is set first.
    _toolTip->setAlpha(1);
    tweenFrom(*_toolTip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear)
        .after(HelpersModel::HELPER_TOOLTIP_DELAY);
}

void HelperView::hideToolTip()
{
    _toolTipTimer.cancel();
    // Also stops a fade that still waits for its delay.
    Tweens::current().stop(*_toolTip);
    _toolTip->removeFromParent();
}

void HelperView::enableTooltip(bool isEnabled)
{
    _isTooltipEnabled = isEnabled;
    if (!isEnabled)
        hideToolTip();
    // The switch affects the price as well, since showCost() shows a coin price only while
    // tooltips are enabled.
    update();
}

/// A tap does nothing while the player reads the tooltip or another booster is active. If the booster has to be paid
/// for but shows no price, the tap only shows the price.
void HelperView::onClick()
{
    constexpr double MIN_TAP_INTERVAL = 1;
    if (isToolTipVisible() || !GameModel::current().activeHelper.empty())
        return;
    hideToolTip();
    const HelperVO* record = HelpersModel::current().getHelper(helper);
    // Returns before the view is locked, so the player can tap again at once to accept the price
    // now shown.
    if (!_costBar && record && isForSale(*record))
        return enableTooltip(true);
    hideHint();
    // Locks the view for a second, so a double tap doesn't use or buy the booster twice.
    setTouchable(false);
    later(MIN_TAP_INTERVAL, [this] { setTouchable(true); });
    if (!_costBar || !_costBar->hasAdsBtn())
        return onHelper();
    // The booster is used only after the ad panel reports its close. The view is held weakly
    // because it may be gone by then.
    _dispatcher.send(OpenPanelEvent::REWARDED_AD_PANEL,
                     {.initObj = {.placement = helper, .onAdClosed = [view = Weak(this)] {
                                      if (view)
                                          view->onHelper();
                                  }}});
}

bool HelperView::showHint()
{
    if (_state != State::AVAILABLE)
        return false;
    // Only two boosters have an animation here, but the result is true for any that is available.
    if (helper == HelpersModel::UNDO)
        shake();
    else if (helper == HelpersModel::MAG_GLASS && !_glowTween.isUnfinished())
        startPulsing();
    return true;
}

void HelperView::highlightReadyBomb()
{
    if (isBombReady() && !_glowTween.isUnfinished())
        startPulsing();
}

void HelperView::startPulsing()
{
    constexpr double GLOW_PULSE_TIME = 0.7, MIN_GLOW_ALPHA = 0.4, MIN_GLOW_BLUR = 1, MAX_GLOW_BLUR = 40;
    const Ref<GlowFilter> glow = make<GlowFilter>(0xFFFF00, MIN_GLOW_ALPHA, MIN_GLOW_BLUR);
    setFilter(glow);
    // The filter and this function share one glow object. Halfway through a pulse its alpha is 0.7
    // and its blur 20.5. The scale tween has the same duration, so size and glow grow together.
    const auto show = [glow](double part) {
        glow->setAlpha(std::lerp(MIN_GLOW_ALPHA, 1, part));
        glow->setBlur(std::lerp(MIN_GLOW_BLUR, MAX_GLOW_BLUR, part));
    };
    _glowTween = tween(show, GLOW_PULSE_TIME, 0, 1, Ease::linear).repeat(Tween::FOREVER).alternatingDirection();
    tween(*_container, GLOW_PULSE_TIME, {.scale = 1.1}).repeat(Tween::FOREVER).alternatingDirection();
}

void HelperView::shake()
{
    const double angle = MathUtil::degreesToRadians(4);
    // A stopped tween can leave the container turned or enlarged, so both values are reset before
    // the new sequence starts.
    Tweens::current().stop(*_container);
    _container->setRotation(0);
    _container->setScale(1);
    timeline()
        .add(tween(*_container, 0.3, {.scale = 1.1}))
        .add(tween(*_container, 0.08, {.rotation = -angle}))
        .add(tween(*_container, 0.16, {.rotation = angle}).repeat(2).alternatingDirection())
        .add(tween(*_container, 0.08, {.rotation = 0}))
        .add(tween(*_container, 0.3, {.scale = 1}));
}

void HelperView::hideHint()
{
    // The glow of a ready bomb stays until the bomb is no longer in use, whoever asks to hide the
    // hint.
    if (isBombReady())
        return;
    // The glow tween drives a function and not the container, so stopping the container's tweens
    // doesn't end it.
    _glowTween.stop();
    setFilter(nullptr);
    Tweens::current().stop(*_container);
    tween(*_container, 0.3, {.scale = 1, .rotation = 0});
}

void HelperView::pauseHint()
{
    // Read before hideHint(), which stops the tween and would make the answer false.
    _isGlowPaused = _glowTween.isUnfinished();
    hideHint();
}

void HelperView::restoreHint()
{
    // The exchange clears the flag, so a second call does nothing. A ready bomb never stopped
    // pulsing, and the second check keeps it from getting another set of tweens.
    if (std::exchange(_isGlowPaused, false) && !_glowTween.isUnfinished())
        startPulsing();
}

Rect HelperView::tutorialHighlightBounds()
{
    // Brings the look up to date before the tutorial points at it. The bounds are those of the
    // button alone, without badge and price plate.
    update();
    return _button->transformedBounds(_button->matrixTo(nullptr));
}
