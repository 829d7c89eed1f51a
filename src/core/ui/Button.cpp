/*
 * Turns touches into button states and completed presses. A touch goes from `onTouch` through
 * `handleTouch` to `press`, `drag` and `release`. The down state itself marks a press in progress,
 * so whatever moves the button out of it cancels the press. States are entered through
 * `changeState`, which shows the skin, applies the effect and redraws the label. Skin, label and
 * icons lie in an inner container that takes the state effects, while growing and greying out act
 * on the button itself. Two times shared by all buttons hold back taps that come too early or too
 * close together.
 */
#include "ui/Button.h"

#include "display/ColorFilter.h"
#include "display/Image.h"
#include "display/NineSlice.h"
#include "display/Stage.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "time/Clock.h"
#include "time/Timer.h"
#include "tween/Tweens.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"

#include <algorithm>

namespace {

constexpr double MIN_CLICK_INTERVAL = 0.1; // seconds between two taps, whichever buttons they trigger

TextStyle defaultStyle()
{
    TextStyle style;
    style.size = 14;
    style.bold = true;
    return style;
}

} // namespace

Static<TextStyle> Button::DEFAULT_STYLE{defaultStyle()};

// `up` names all four values because it has to undo the others: the shift of `down` and the
// transparency of `disabled`. `over` has no `vars`, so it brightens the content without moving it.
const ButtonEffects Button::DEFAULT_EFFECT{
    .up = ButtonEffect{.vars = DisplayValues{.x = 0, .y = 0, .scale = 1, .alpha = 1}},
    .over = ButtonEffect{.brightness = 0.1},
    .down = ButtonEffect{.vars = DisplayValues{.y = 1}, .brightness = 0.1},
    .disabled = ButtonEffect{.vars = DisplayValues{.alpha = 0.5}}};

Button::Button(Ref<Texture> upSkin, std::string label, bool isOneLine)
    : _container(addChild(make<Container>())),
      _brightnessFilter(make<ColorFilter>()),
      _label(std::move(label)),
      _isOneLine(isOneLine)
{
    // Has to come before `setSkin`, which draws the label at once. It is a copy, so a later change
    // of `DEFAULT_STYLE` only reaches buttons made after it.
    _labelStyles[UP_STATE] = *DEFAULT_STYLE;
    if (upSkin)
        setSkin(UP_STATE, std::move(upSkin));
    listen(*this, TouchEvent::TOUCH, &Button::onTouch);
}

Ref<Button> Button::createButton(Ref<Texture> skin, Action action, std::string label,
                                 std::optional<TextStyle> labelStyle, const ButtonEffects& effects, bool isOneLine)
{
    const Ref<Button> button = make<Button>(std::move(skin), std::move(label), isOneLine);
    button->action = std::move(action);
    if (labelStyle)
        button->_labelStyles[UP_STATE] = std::move(labelStyle);
    button->_effects = effects;
    // The constructor may already have applied `UP_STATE`, without these effects and this label
    // style, and `changeState` ignores a state that is already on. The detour through `OVER_STATE`
    // draws the label in its style now and lets the timer apply the `up` effect.
    button->changeState(OVER_STATE);
    button->timer(10ms, [own = button.get()] {
        // A touch may have changed the state in the meantime; then that state stays.
        if (own->_state == OVER_STATE)
            own->changeState(UP_STATE);
    });
    return button;
}

Ref<Button> Button::createStatesButton(const std::array<Ref<Texture>, 4>& skins, Action action, std::string label,
                                       const std::vector<TextStyle>& labelStyles)
{
    const Ref<Button> button = make<Button>();
    for (size_t i = 0; i < skins.size(); ++i)
        button->setSkin(static_cast<State>(i), skins[i]);
    button->action = std::move(action);
    for (size_t i = 0; i < std::min<size_t>(4, labelStyles.size()); ++i)
        button->_labelStyles[i] = labelStyles[i];
    // Comes last because the styles were written straight into the array, which redraws nothing.
    // Styles beyond the fourth are ignored; without any, `UP_STATE` keeps the default style.
    button->setLabel(label);
    return button;
}

Ref<Button> Button::createToggleButton(Ref<Texture> skin, Ref<Texture> selectedSkin, Action action, std::string label,
                                       std::optional<TextStyle> labelStyle, std::optional<TextStyle> selectedLabelStyle,
                                       const ButtonEffects& effects)
{
    // The label is left out here, so that it is first drawn by `setLabel` below, when both styles
    // are in place.
    const Ref<Button> button = make<Button>(std::move(skin));
    button->setSkin(SELECTED_UP_STATE, std::move(selectedSkin));
    button->action = std::move(action);
    button->isToggle = true;
    if (labelStyle)
        button->_labelStyles[UP_STATE] = std::move(labelStyle);
    button->_labelStyles[SELECTED_UP_STATE] = std::move(selectedLabelStyle);
    button->_effects = effects;
    button->setLabel(label);
    return button;
}

void Button::setSkin(State state, Ref<Texture> skin)
{
    _skins[state] = std::move(skin);
    // Applies the present state again, whichever state the skin is for. If it is for the present
    // one, the picture is replaced immediately; otherwise nothing visible happens.
    changeState(_wasStateApplied ? _state : UP_STATE);
}

void Button::setLabelStyle(State state, const TextStyle& style)
{
    _labelStyles[state] = style;
    refreshLabel();
}

void Button::setLabel(const std::string& label)
{
    _label = label;
    // `refreshLabel` does nothing for an empty label, so the old text has to be removed here.
    if (_labelField && label.empty())
        _labelField->setText("");
    refreshLabel();
}

void Button::changeState(State state)
{
    if (isDisposed())
        return;
    // Comes before the comparison of the states, since `setSkin` relies on it to replace the
    // picture while the state stays the same.
    showSkin(state);
    // `_state` starts as `UP_STATE`. Without the flag, the first change to `UP_STATE` would be
    // taken for a repetition, and effect and label would be missing.
    if (_wasStateApplied && state == _state)
        return;
    _wasStateApplied = true;
    _state = state;
    applyEffect(state);
    refreshLabel();
}

void Button::showSkin(State state)
{
    const Ref<Texture>& skin = _skins[state];
    if (!skin || skin == _shownSkin)
        return;
    _shownSkin = skin;
    // The shadow is a filter of the old background object, so it has to be carried over to the new
    // one.
    const Ref<Filter> shadow = _background ? _background->filter() : nullptr;
    if (_background)
        _background->removeFromParent();
    if (_nineSliceGrid) {
        _background = make<NineSlice>(skin, _nineSliceGrid);
        _background->setWidth(_size.x);
        _background->setHeight(_size.y);
    } else {
        _background = make<Image>(skin);
    }
    _background->setFilter(shadow);
    // Index 0 keeps the skin below the label and the icons, which are added to the same container.
    _container->addChildAt(_background, 0);
}

void Button::resize(double width, double height, const Rect& grid)
{
    _nineSliceGrid = grid;
    _size = {width, height};
    // Makes `showSkin` build the background again although the texture is the same; it would
    // return early otherwise.
    _shownSkin = nullptr;
    // If the present state has no skin, that of `UP_STATE` is shown, because `showSkin` would
    // leave the background at its old size.
    showSkin(_skins[_state] ? _state : UP_STATE);
    refreshLabel();
}

/// A selected state has the same effect as the unselected one: `SELECTED_UP_STATE` that of `UP_STATE` and so on.
void Button::applyEffect(State state)
{
    const std::optional<ButtonEffect>* const effects[] = {&_effects.up, &_effects.over, &_effects.down,
                                                          &_effects.disabled};
    // The selected states follow the others in the same order, four places later:
    // `SELECTED_DOWN_STATE` is 6, and 6 % 4 = 2 gives `down`.
    const auto& own = *effects[state % 4];
    const auto& effect = own ? own : _effects.up;
    if (!effect)
        return;
    if (effect->vars)
        tween(*_container, effect->duration, *effect->vars);
    // Done even if the effect has no `vars`, so that a brightness of 0 takes away the light of the
    // state before.
    applyBrightness(effect->brightness);
}

void Button::applyBrightness(double brightness)
{
    _brightnessFilter->reset();
    _brightnessFilter->setBrightness(brightness);
    // At 0 the filter is taken off altogether. This replaces any other filter of the container, so
    // a filter that is to last belongs on the button or the background.
    _container->setFilter(brightness == 0 ? nullptr : Ref<Filter>(_brightnessFilter));
}

/// A label without a size of its own is as large as the skin.
void Button::refreshLabel()
{
    if (_label.empty() || isDisposed())
        return;
    TextStyle style = _labelStyles[_state] ? *_labelStyles[_state] : _labelStyles[UP_STATE].value_or(TextStyle());
    // Without a skin the label gets an area of 100 by 30, unless its style has a size.
    const Rect skin = _background ? _background->bounds() : Rect{0, 0, 100, 30};
    if (style.width == 0)
        style.width = static_cast<int>(skin.width);
    if (style.height == 0)
        style.height = static_cast<int>(skin.height);
    if (!_labelField) {
        _labelField = _container->addChild(make<TextField>(style.width, style.height));
        // Set only when the field is created; later refreshes change its style and text.
        _labelField->setWrapsLines(!_isOneLine);
    }
    style.applyTo(*_labelField);
    _labelField->setText(_label);
}

Button::State Button::stateWithoutTouch() const
{
    return _isSelected ? (_isEnabled ? SELECTED_UP_STATE : SELECTED_DISABLED_STATE)
                       : (_isEnabled ? UP_STATE : DISABLED_STATE);
}

void Button::setEnabled(bool isEnabled)
{
    // Acts only on a real change. Disabling a button that is held down moves it out of the down
    // state, so lifting the finger then triggers nothing.
    if (std::exchange(_isEnabled, isEnabled) != isEnabled)
        changeState(stateWithoutTouch());
}

void Button::setSelected(bool isSelected)
{
    // Setting the present value again sends no event, so a listener for `CHANGE` may set the same
    // value without starting a loop.
    if (!isToggle || isSelected == _isSelected)
        return;
    _isSelected = isSelected;
    changeState(isSelected ? SELECTED_UP_STATE : UP_STATE);
    send(Event::CHANGE);
}

void Button::onTouch(const TouchEvent& event)
{
    if (rawTouch)
        rawTouch(event, *this);
    // Checked after `rawTouch`, since that function may have disposed of the button or disabled
    // it.
    if (isDisposed() || !_isEnabled)
        return;
    const std::vector<const Touch*> touches = event.findTouches(*this);
    if (touches.empty())
        changeState(stateWithoutTouch());
    for (const Touch* touch : touches)
        handleTouch(*touch);
}

/// If several fingers touch the button, only the last one to come down presses it.
void Button::handleTouch(const Touch& touch)
{
    // Comes before the comparison of the ids, because a hovering pointer has not pressed anything
    // and its id need not be the stored one.
    if (touch.phase == Touch::Phase::HOVER)
        return changeState(_isSelected ? SELECTED_OVER_STATE : OVER_STATE);
    if (touch.phase == Touch::Phase::BEGAN) {
        if (!isPressable(*this))
            return;
        // A second finger overwrites the id, so lifting the first one no longer releases the
        // button.
        _touchId = touch.id;
        return press();
    }
    if (touch.id != _touchId)
        return;
    if (touch.phase == Touch::Phase::MOVED)
        drag(touch);
    else if (touch.phase == Touch::Phase::ENDED)
        release();
}

double Button::earliestPressTime(const DisplayObject& object)
{
    // Seconds for which a button has to be visible before a press counts; longer if it costs something.
    constexpr double MIN_VISIBLE_TIME = 0.3, MIN_PRICE_VISIBLE_TIME = 1;
    double visibleTime = MIN_VISIBLE_TIME;
    // Starts with the object itself and goes up, so a picture inside a button with a price also
    // gets the longer time.
    for (const DisplayObject* ancestor = &object; ancestor; ancestor = ancestor->parent())
        if (const auto* button = dynamic_cast<const Button*>(ancestor); button && !button->_price.empty())
            visibleTime = MIN_PRICE_VISIBLE_TIME;
    const double since = object.earliestValidPressTime();
    // For an object seen since second 10 with 0.3 seconds to wait, presses count from 10.3. An
    // ignored press at 10.2 moves that to 10.5. The clamp limits the delay to 10.6, however often
    // the player taps, and makes ignored presses from before second 10 irrelevant.
    return std::clamp(*_lastIgnoredPressTime, since, since + visibleTime) + visibleTime;
}

bool Button::isPressable(const DisplayObject& object)
{
    const double now = Clock::current().seconds();
    if (now >= earliestPressTime(object))
        return true;
    // The question has a side effect: a refusal postpones later presses on other objects too. So
    // ask only when there is a real press.
    _lastIgnoredPressTime = now;
    return false;
}

void Button::press()
{
    _pressTime = Clock::current().seconds();
    changeState(_isSelected ? SELECTED_DOWN_STATE : DOWN_STATE);
    if (!sound.empty() && SoundsManager::exists())
        SoundsManager::current().playSound(sound, volume);
}

void Button::drag(const Touch& touch)
{
    // Once the finger has gone too far the state is no longer down, so coming back does not resume
    // the press.
    if ((_state != DOWN_STATE && _state != SELECTED_DOWN_STATE) || keepDownOnRollOut || !stage())
        return;
    const Rect area = bounds(*stage());
    const double margin = MAX_DRAG_DIST;
    // A button that reaches from x = 100 to 200 stays pressed while the finger is between 50 and
    // 150 + 100 = 250.
    if (touch.position.x < area.x - margin || touch.position.x > area.right() + margin ||
        touch.position.y < area.y - margin || touch.position.y > area.bottom() + margin)
        changeState(stateWithoutTouch());
}

void Button::release()
{
    if (_state != DOWN_STATE && _state != SELECTED_DOWN_STATE)
        return;
    if (!canTrigger())
        return changeState(stateWithoutTouch());
    // Set before the action runs, so the interval counts from the tap and not from the end of a
    // slow action.
    _lastTriggerTime = Clock::current().seconds();
    if (isToggle)
        setSelected(!_isSelected);
    else
        changeState(UP_STATE);
    // Calls a copy, because the action may dispose of the button, and `dispose` empties `action`
    // while it would still be running. A listener for `CHANGE` may already have disposed of it
    // above.
    if (const Action call = isDisposed() ? Action() : action)
        call();
    if (!isDisposed())
        send(Event::TRIGGERED);
}

/// False if the button has changed since it was pressed, if the finger rests on it to read its tooltip, or if another
/// button was triggered just before.
bool Button::canTrigger() const
{
    const double now = Clock::current().seconds();
    // A negative time means that no button has been triggered yet. After a trigger at second 5, a
    // release at 5.05 is dropped and one at 5.2 counts.
    return earliestValidPressTime() < _pressTime && ToolTipManager::canDo() &&
           (_lastTriggerTime < 0 || now - _lastTriggerTime >= MIN_CLICK_INTERVAL);
}

void Button::setPrice(const std::string& price)
{
    // Setting the same price again does not restart the waiting time, so this may be called at
    // each refresh.
    if (std::exchange(_price, price) != price)
        ignoreEarlierPresses();
}

void Button::setEnabledOrGreyedOut(bool isUsable)
{
    // Has to come before `setEnabled`: without an effect of its own the disabled state uses that
    // of `up`, and the button doesn't turn half transparent as well as grey.
    _effects.disabled = {};
    setEnabled(isUsable);
    if (isUsable)
        DisplayUtil::clearFilter(*this);
    else
        DisplayUtil::greyOut(*this);
}

void Button::highlight(int times, double duration, bool size, bool brightness)
{
    const int repetitions = times * 2 - 1; // each time has two tweens, to the highlight and back
    // The value differs from 0 while the button lights up, which keeps a second call from starting
    // a competing tween. With `times` = 3 there are 5 repetitions after the first run, so 6 runs
    // that end where they began.
    if (brightness && _highlightBrightness == 0)
        tween(_highlightBrightness, duration, 0.2)
            .repeat(repetitions)
            .alternatingDirection()
            .atStep(&Button::applyHighlight)
            .then([this] {
                _highlightBrightness = 0;
                applyHighlight();
            });
    if (size && !Tweens::current().hasRunningTween(*this))
        tween(*this, duration, {.scale = 1.05}, Ease::linear).repeat(repetitions).alternatingDirection();
}

void Button::applyHighlight()
{
    // In other states the brightness of their own effect stays.
    if (_state == UP_STATE)
        applyBrightness(_highlightBrightness);
}

void Button::addShadow()
{
    if (_background)
        _background->setFilter(DEFAULT_DROP_SHADOW);
}

void Button::removeShadow()
{
    if (_background)
        _background->setFilter(nullptr);
}

Ref<Image> Button::addIcon(Button& button, Ref<Texture> icon, std::string_view align, std::optional<Point> offset,
                           double fit)
{
    const Ref<Image> image = make<Image>(std::move(icon));
    // Measured before the picture is added, so that the picture doesn't count as part of the room.
    const Rect room = button._container->localBounds();
    if (fit != 0)
        AlignUtil::fit(room, image.get(), {.shrinkOnly = false, .differencePercentage = fit});
    // Alignment follows the fitting because it depends on the final size. Without an alignment,
    // `offset` is the position itself.
    if (align != AlignUtil::ALIGN_NONE)
        AlignUtil::align(room, image.get(), align, offset.value_or(Point()));
    else if (offset)
        image->setPosition(*offset);
    return button._container->addChild(image);
}

void Button::dispose()
{
    // The functions may hold references to the button or its owner; emptying them keeps such a
    // cycle from holding the objects in memory.
    action = {};
    rawTouch = {};
    Container::dispose();
}
