#include "managers/PopUpManager.h"

#include "display/Stage.h"
#include "events/AppUIEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "managers/ToolTipManager.h"
#include "native/DeviceSettings.h"
#include "time/Clock.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr double BACKGROUND_FADE_IN_TIME = 0.2,
                 BACKGROUND_FADE_OUT_TIME = 0.35; // in seconds; slower out, since another panel may follow
constexpr size_t OPEN_DURATION_INDEX = 0, CLOSE_DURATION_INDEX = 1; // indexes of `PanelOptions::durations`
constexpr double MAX_PANEL_TO_STAGE_RATIO = 0.97;                   // larger panels are shrunk
constexpr double MAX_PANEL_REPLACEMENT_DELAY =
    0.05; // seconds; if a panel opens this soon after another one begins to close, the closing sound is not played

double duration(const Panel& panel, size_t index)
{
    return index < panel.durations.size() ? panel.durations[index] : PopUpManager::TRANSITION_DURATION;
}

} // namespace

PanelTransition PopUpManager::panelSlideBottom()
{
    return {.open = DisplayValues{.y = AlignUtil::STAGE_HEIGHT + 100, .alpha = 0}};
}

PopUpManager::PopUpManager(LayersManager& layers, EventSender& dispatcher, int layer, bool hasResize)
    : _layers(layers), _dispatcher(dispatcher), _panelLayerNo(layer)
{
    if (!layers.getLayer(layer))
        throw std::invalid_argument("Invalid layers manager parent");
    if (hasResize)
        listen(dispatcher, ScreenEvent::RESIZE, &PopUpManager::onResize);
    listen(dispatcher, AppUIEvent::PRESS_BACK_BUTTON, &PopUpManager::onBackKey);
}

PopUpManager::~PopUpManager() = default;

Container& PopUpManager::displayRoot() const
{
    return *_layers.getLayer(_panelLayerNo);
}

void PopUpManager::addPanel(const Ref<Panel>& panel, const PanelOptions& options)
{
    if (!panel)
        return;
    const std::optional<Point> ownOffsets = panel->offsets;
    static_cast<PanelOptions&>(*panel) = options;
    if (!options.offsets)
        panel->offsets = ownOffsets;
    if (panel->lockBackground) // otherwise a button that another finger holds would still be triggered
        Touches::current().releaseTouches(_layers.root());
    panel->setVisible(false);
    panel->dispatcher = &_dispatcher;
    if (options.holder)
        options.holder->addChild(panel);
    else
        _layers.addChild(panel, _panelLayerNo);

    Panel* own = panel.get();
    if (panel->autoOpen)
        panel->addListener<PanelEvent>(PanelEvent::ON_CONTENT_READY, *this, [this, own](const PanelEvent& event) {
            if (event.panel == own && !own->_isClosing) // the event also bubbles up from panels inside this one
                openPanel(*own);
        });
    listen(*panel, PanelEvent::ON_CLOSE, &PopUpManager::onPanelCloseRequest);
    panel->addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, *this, [this, own](const DisplayEvent&) {
        if (own->isDisposed()) // the panel was disposed directly, not by `removePanel`
            unregisterPanel(*own);
    });
    if (panel->lockBackground && _backgroundRequesters.empty() &&
        _backgroundDarkness > 0) { // stops the background from fading out
        _backgroundRequesters.push_back(own);
        setBackgroundScreenAlpha(_backgroundDarkness);
    }
    _isLandscape = AlignUtil::isLandscape();
    panel->init();
    if (!panel->_isClosing && !panel->isDisposed())
        registerPanel(*panel);
}

void PopUpManager::registerPanel(Panel& panel)
{
    if (panel.lockBackground && std::ranges::find(_panels, &panel, &Ref<Panel>::get) == _panels.end())
        _panels.emplace_back(&panel);
}

/// Removes the panel from all lists, and the background if no other panel needs it.
void PopUpManager::unregisterPanel(Panel& panel)
{
    std::erase(_panels, &panel);
    std::erase(_visiblePanels, &panel);
    removeBackgroundRequester(&panel);
}

void PopUpManager::onPanelCloseRequest(const PanelEvent& event)
{
    closePanel(event.panel);
}

void PopUpManager::openPanel(Panel& panel)
{
    if (panel.lockBackground) // `addPanel` did the same, but other buttons may have been pressed since
        Touches::current().releaseTouches(_layers.root());
    if (!panel.parent())
        return;
    ToolTipManager::current().closeAllToolTips();
    Tweens::current().stop(panel); // the panel may already be closing
    if (std::exchange(panel._isClosing, false))
        registerPanel(panel);
    if (panel.lockBackground) {
        std::erase(_backgroundRequesters, &panel); // it has to be the last one in the list
        panel.parent()->moveToTop(panel);
        addBackgroundRequester(&panel);
    }
    panel.setScale(1);
    panel.setAlpha(1);
    panel.setVisible(true);
    panel.ignoreEarlierPresses();
    std::erase(_visiblePanels, &panel);
    _visiblePanels.push_back(&panel);
    positionPanel(panel, panel.fitToScreen);
    panel.send(PanelEvent::ON_OPEN_TRANSITION_START);
    if (panel._isClosing || panel.isDisposed())
        return;
    if (panel.transition.open) {
        panel._openTransition =
            tweenFrom(panel, duration(panel, OPEN_DURATION_INDEX), *panel.transition.open).then([this, &panel] {
                onPanelOpened(panel);
            });
        if (!panel.sounds)
            panel.sounds = {PANEL_OPEN_SOUND, PANEL_CLOSE_SOUND};
        if (!panel.sounds->empty())
            playOpenSound(panel.sounds->front());
    } else {
        panel.send(PanelEvent::ON_OPEN_TRANSITION_COMPLETE);
    }
    if (!panel.isDisposed())
        _dispatcher.send(PanelEvent::PANEL_OPENED, {&panel});
}

void PopUpManager::onPanelOpened(Panel& panel)
{
    if (!panel._isClosing)
        panel.send(PanelEvent::ON_OPEN_TRANSITION_COMPLETE);
}

void PopUpManager::positionPanel(Panel& panel, bool isFitted) const
{
    if (!panel.centerOnScreen) {
        if (panel.offsets)
            panel.setPosition(*panel.offsets);
        return;
    }
    Rect room = AlignUtil::stageRect();
    room.y += panel.freeTopHeight;
    room.height -= panel.freeTopHeight;
    if (isFitted)
        AlignUtil::fit(room, &panel, {.differencePercentage = MAX_PANEL_TO_STAGE_RATIO});
    else
        AlignUtil::centerMiddle(AlignUtil::stageRect(), &panel);
    const Point middle = panel.position();
    panel.setPosition(middle + panel.offsets.value_or(Point()));
    if (isFitted) { // limits the offset of a high panel, which would leave the stage otherwise
        const double maxOffset = std::max(0.0, room.height - panel.height()) / 4;
        panel.setY(std::clamp(panel.y(), middle.y - maxOffset, middle.y + maxOffset));
    }
}

void PopUpManager::playSound(const std::string& id)
{
    if (!id.empty() && SoundsManager::exists())
        SoundsManager::current().playSound(id, SOUND_VOLUME);
}

/// When a panel replaces another one, only its opening sound is played. So the opening sound cancels a closing sound
/// that was about to be played.
void PopUpManager::playOpenSound(const std::string& id)
{
    if (id.empty())
        return;
    cancelLater(&PopUpManager::playSound);
    _lastOpenSoundTime = Clock::current().seconds();
    playSound(id);
}

void PopUpManager::playCloseSound(const std::string& id)
{
    if (Clock::current().seconds() > _lastOpenSoundTime + MAX_PANEL_REPLACEMENT_DELAY)
        later(MAX_PANEL_REPLACEMENT_DELAY, &PopUpManager::playSound, id);
}

void PopUpManager::closePanel(Panel* panel, bool remove)
{
    if (!panel || panel->_isClosing || panel->isDisposed())
        return;
    const Ref<Panel> kept = panel;
    panel->_isClosing = true;
    if (remove)
        std::erase(_panels, kept);
    Touches::current().releaseTouches(*panel);
    removeBackgroundRequester(panel);
    const PanelTransition& transition = panel->transition;
    const auto end = [this, panel, remove] { onPanelClosed(*panel, remove); };
    if (!panel->isVisible() || (!transition.open && !transition.close)) {
        end();
    } else if (transition.close) {
        tween(*panel, duration(*panel, CLOSE_DURATION_INDEX), *transition.close).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        playCloseSound(PANEL_CLOSE_SOUND);
    } else { // without a closing animation, the opening one is played backwards
        panel->_openTransition.finish();
        tween(*panel, duration(*panel, OPEN_DURATION_INDEX), *transition.open, Ease::quadIn).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        if (panel->sounds && panel->sounds->size() > 1)
            playCloseSound((*panel->sounds)[1]);
    }
    DeviceSettings::current().resetPointer();
}

void PopUpManager::onPanelClosed(Panel& panel, bool remove)
{
    if (remove)
        return removePanel(panel);
    panel._isClosing = false;
    panel.setVisible(false);
    std::erase(_visiblePanels, &panel);
}

void PopUpManager::removePanel(Panel& panel)
{
    if (panel.isDisposed())
        return;
    const Ref<Panel> kept = &panel;
    unregisterPanel(panel);
    panel.removeListeners(*this);
    panel.dispose();
    _dispatcher.send(PanelEvent::PANEL_CLOSED, {&panel});
}

Panel* PopUpManager::getPanel(std::string_view name) const
{
    const auto panel =
        std::ranges::find(_panels, name, [](const Ref<Panel>& each) -> std::string_view { return each->name; });
    return panel == _panels.end() ? nullptr : panel->get();
}

void PopUpManager::closeAllPanels()
{
    for (const Ref<Panel>& panel : std::vector(_panels))
        closePanel(panel.get());
}

void PopUpManager::discardCloseCallbacks()
{
    for (Panel* panel : _visiblePanels)
        panel->_onClose = {};
}

/// The back key only concerns the topmost panel, even while that is opening or closing.
void PopUpManager::onBackKey()
{
    if (_visiblePanels.empty())
        _dispatcher.send(AppUIEvent::LEAVE_SCREEN);
    else
        _visiblePanels.back()->handleBackKey();
}

void PopUpManager::onResize()
{
    const bool wasLandscape = std::exchange(_isLandscape, AlignUtil::isLandscape());
    ToolTipManager::current().closeAllToolTips(); // the targets of the tooltips have moved
    for (Panel* panel : _visiblePanels)
        if (panel->_isClosing)
            panel->setVisible(false); // its closing animation would go on at the old position
    for (const Ref<Panel>& panel : std::vector(_panels)) {
        panel->_openTransition.finish(); // the animation would end at the old position
        if (_isLandscape != wasLandscape)
            panel->onOrientationChange();
        positionPanel(*panel);
        panel->onResize();
    }
    resizeBackgroundScreen();
}

void PopUpManager::addBackgroundScreen(double alpha)
{
    addBackgroundRequester(nullptr);
    if (alpha != -1)
        setBackgroundScreenAlpha(alpha);
}

void PopUpManager::removeBackgroundScreen()
{
    if (std::ranges::find(_backgroundRequesters, nullptr) != _backgroundRequesters.end())
        removeBackgroundRequester(nullptr);
    else if (!_backgroundRequesters.empty())
        removeBackgroundRequester(_backgroundRequesters.back());
}

void PopUpManager::removeBackgroundScreenForced()
{
    _backgroundRequesters.clear();
    fadeOutBackground();
}

void PopUpManager::restartBackgroundFadeOut()
{
    if (_backgroundRequesters.empty() && _backgroundDarkness > 0 &&
        std::ranges::all_of(_visiblePanels, &Panel::_isClosing))
        fadeOutBackground();
}

void PopUpManager::showBackgroundForNextPanel(const Panel& leaving)
{
    if (!leaving.isDisposed() && std::ranges::find(_backgroundRequesters, &leaving) == _backgroundRequesters.end())
        addBackgroundRequester(&leaving);
}

void PopUpManager::addBackgroundRequester(const DisplayObject* holder)
{
    if (!_background) {
        _background = make<Quad>(1, 1, BACKGROUND_SCREEN_COLOR);
        _formerBackground = make<Quad>(1, 1, BACKGROUND_SCREEN_COLOR);
        _formerBackground->setTouchable(false);
        updateBackgroundAlpha();
    }
    resizeBackgroundScreen();
    _backgroundRequesters.push_back(holder);
    if (!_background->parent())
        _layers.addChild(_background, _panelLayerNo);
    if (holder)
        moveBackgroundBelowTopPanel();
    else
        moveBackgroundToIndex(displayRoot().childCount() - 1);
    setBackgroundScreenAlpha(BACKGROUND_SCREEN_ALPHA);
}

void PopUpManager::removeBackgroundRequester(const DisplayObject* holder)
{
    const auto last = std::ranges::find(_backgroundRequesters.rbegin(), _backgroundRequesters.rend(), holder);
    if (last == _backgroundRequesters.rend())
        return;
    _backgroundRequesters.erase(std::next(last).base());
    if (_backgroundRequesters.empty())
        fadeOutBackground();
    else
        moveBackgroundBelowTopPanel();
}

/// Fades the background out, slowly at first, since another panel may follow.
void PopUpManager::fadeOutBackground()
{
    if (!_background)
        return;
    tween(_backgroundDarkness, BACKGROUND_FADE_OUT_TIME, 0, Ease::cubicIn)
        .atStep(&PopUpManager::updateBackgroundAlpha)
        .then([this] {
            if (_backgroundRequesters.empty())
                _background->removeFromParent();
        });
}

/// Moves the background directly below the topmost panel that needs it. If that panel has another parent than the
/// layer, the background covers the whole layer.
void PopUpManager::moveBackgroundBelowTopPanel()
{
    const Container& layer = displayRoot();
    const auto liesAbove = [&layer](const DisplayObject* holder) { return holder && holder->parent() != &layer; };
    if (std::ranges::any_of(_backgroundRequesters, liesAbove))
        return moveBackgroundToIndex(layer.childCount() - 1);
    for (size_t i = layer.childCount(); i-- > 0;) {
        if (std::ranges::find(_backgroundRequesters, layer.childAt(i)) == _backgroundRequesters.end())
            continue;
        layer.childAt(i)->ignoreEarlierPresses();
        return moveBackgroundToIndex(*layer.indexOf(*_background) < i ? i - 1 : i);
    }
}

/// Moves the background to another depth. What it covers now gets dark slowly, what it doesn't cover any more gets
/// bright slowly, and everything else stays as dark as it was.
void PopUpManager::moveBackgroundToIndex(size_t place)
{
    Container& layer = displayRoot();
    const size_t former = *layer.indexOf(*_background);
    if (place == former)
        return;
    layer.moveChild(*_background, place);
    if (_backgroundDarkness == 0)
        return;
    // Whether the background returns to a depth where the former one is still fading out.
    const bool isBack = layer.indexOf(*_formerBackground) == place - 1;
    const double share = isBack ? _formerBackground->alpha() / _backgroundDarkness : 0;
    layer.addChildAt(_formerBackground, former < place ? former : former + 1);
    setBackgroundFadeInRatio(share);
    tween(&PopUpManager::setBackgroundFadeInRatio, BACKGROUND_FADE_IN_TIME, share, 1).then([this] {
        _formerBackground->removeFromParent();
    });
}

void PopUpManager::setBackgroundFadeInRatio(double share)
{
    _backgroundFadeInRatio = share;
    updateBackgroundAlpha();
}

void PopUpManager::updateBackgroundAlpha()
{
    const double alpha = _backgroundDarkness * _backgroundFadeInRatio;
    _background->setAlpha(alpha);
    _formerBackground->setAlpha(1 - (1 - _backgroundDarkness) / (1 - alpha));
}

void PopUpManager::setBackgroundScreenAlpha(double alpha)
{
    if (_background)
        tween(_backgroundDarkness, BACKGROUND_FADE_IN_TIME, alpha).atStep(&PopUpManager::updateBackgroundAlpha);
}

void PopUpManager::resizeBackgroundScreen()
{
    for (const Ref<Quad>& background : {_background, _formerBackground})
        if (background) {
            background->setWidth(AlignUtil::STAGE_WIDTH);
            background->setHeight(AlignUtil::STAGE_HEIGHT);
        }
}
