#include "managers/PopUpManager.h"

#include "display/Stage.h"
#include "events/AlertEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LayersManager.h"
#include "managers/SoundsManager.h"
#include "native/DeviceSettings.h"
#include "touch/Touches.h"
#include "tween/Tweens.h"
#include "ui/OAlert.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"

#include <algorithm>
#include <stdexcept>

namespace {

constexpr double BACKGROUND_FADE = 0.5;
constexpr double TIP_PRESS = 0.15; // seconds that a finger has to rest
constexpr double TIP_AFTER = 0.01; // seconds in which the end of reading is no tap

} // namespace

/// A tooltip and what it belongs to.
struct PopUpManager::Tip : Owner {
    Weak<DisplayObject> target;
    Ref<DisplayObject> tooltip;
    TipOptions options;
    DelayedCall showing; // a finger rests on the target
    bool isLeaving = false;

    using Owner::later;
};

PanelTransition PopUpManager::panelSlideBottom()
{
    return {.open = DisplayValues{.y = AlignUtil::STAGE_HEIGHT + 100, .alpha = 0}};
}

PopUpManager::PopUpManager(LayersManager& layers, EventSender& dispatcher, int layer, bool hasResize)
    : _layers(layers), _dispatcher(dispatcher), _layer(layer)
{
    if (!layers.getLayer(layer))
        throw std::invalid_argument("Invalid layers manager parent");
    if (hasResize)
        listen(dispatcher, ScreenEvent::RESIZE, &PopUpManager::onResize);
}

PopUpManager::~PopUpManager() = default;

Container& PopUpManager::displayRoot() const
{
    return *_layers.getLayer(_layer);
}

// ---- panels

void PopUpManager::addPanel(const Ref<Panel>& panel, const Options& options)
{
    if (!panel)
        return;
    panel->initObj = options.initObj;
    panel->centerOnScreen = options.centerOnScreen;
    panel->fitToScreen = options.fitToScreen;
    panel->lockBackground = options.lockBackground;
    panel->sounds = options.sounds;
    panel->transition = options.transition;
    panel->transitionDurationOpen = options.durations.empty() ? TRANSITION_DURATION : options.durations[0];
    panel->transitionDurationClose = options.durations.size() < 2 ? TRANSITION_DURATION : options.durations[1];
    panel->setVisible(false);
    panel->dispatcher = &_dispatcher;
    if (options.offsets)
        panel->offsets = options.offsets;
    if (options.parent)
        options.parent->addChild(panel);
    else
        _layers.addChild(panel, _layer);

    Panel* own = panel.get();
    if (options.autoOpen)
        panel->addListener<PanelEvent>(PanelEvent::ON_CONTENT_READY, *this, [this, own](const PanelEvent& event) {
            if (event.panel == own && !own->_isClosing) // panels within it tell as well
                openPanel(*own);
        });
    listen(*panel, PanelEvent::ON_CLOSE, &PopUpManager::onPanelClose);
    panel->addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, *this, [this, own](const DisplayEvent&) {
        if (own->isDisposed()) // by somebody else
            letGo(*own);
    });
    panel->init();
    if (!panel->_isClosing && !panel->isDisposed())
        track(*panel);
}

void PopUpManager::track(Panel& panel)
{
    if (panel.lockBackground && std::ranges::find(_panels, &panel, &Ref<Panel>::get) == _panels.end())
        _panels.emplace_back(&panel);
}

/// Nothing waits for the panel any more, and its hold on the background ends.
void PopUpManager::letGo(Panel& panel)
{
    const Ref<Panel> kept = &panel;
    std::erase(_panels, kept);
    if (std::exchange(panel._holdsBackground, false))
        removeBackgroundScreen();
}

void PopUpManager::onPanelClose(const PanelEvent& event)
{
    closePanel(event.panel);
}

void PopUpManager::openPanel(Panel& panel)
{
    if (!panel.parent())
        return;
    const Ref<Panel> kept = &panel; // a listener may close it
    closeAllToolTips();
    Tweens::current().stop(panel); // also what closes it just now
    if (std::exchange(panel._isClosing, false)) {
        track(panel);
        if (panel.closeButton)
            panel.closeButton->setTouchable(true);
    }
    if (panel.lockBackground) {
        if (std::exchange(panel._holdsBackground, true))
            --_holders; // taken anew, so that the background comes up with it
        addBackgroundScreen();
        panel.parent()->raise(panel);
    }
    panel.setScale(1);
    panel.setAlpha(1);
    panel.setVisible(true);
    place(panel);
    panel.send(PanelEvent::ON_OPEN_TRANSITION_START);
    if (panel._isClosing || panel.isDisposed())
        return;
    if (panel.transition.open) {
        panel._openTransition =
            tweenFrom(panel, panel.transitionDurationOpen, *panel.transition.open).then([this, &panel] {
                onOpened(panel);
            });
        if (!panel.sounds)
            panel.sounds = {PANEL_OPEN_SOUND, PANEL_CLOSE_SOUND};
        if (!panel.sounds->empty())
            playSound(panel.sounds->front());
    } else {
        panel.send(PanelEvent::ON_OPEN_TRANSITION_COMPLETE);
    }
    if (!panel.isDisposed())
        _dispatcher.send(PanelEvent::PANEL_OPENED, {&panel});
}

void PopUpManager::onOpened(Panel& panel)
{
    if (!panel._isClosing)
        panel.send(PanelEvent::ON_OPEN_TRANSITION_COMPLETE);
}

/// In the middle, smaller when the stage is; or where its offsets say.
void PopUpManager::place(Panel& panel) const
{
    if (!panel.centerOnScreen) {
        if (panel.offsets)
            panel.setPosition(*panel.offsets);
        return;
    }
    if (panel.fitToScreen)
        AlignUtil::fit(AlignUtil::stageRect(), &panel);
    else
        AlignUtil::centerMiddle(AlignUtil::stageRect(), &panel);
    panel.setPosition(panel.position() + panel.offsets.value_or(Point()));
}

void PopUpManager::playSound(const std::string& id) const
{
    if (!id.empty() && SoundsManager::exists())
        SoundsManager::current().playSound(id, SOUND_VOLUME);
}

void PopUpManager::closePanel(Panel* panel, bool remove)
{
    if (!panel || panel->_isClosing || panel->isDisposed())
        return;
    const Ref<Panel> kept = panel;
    panel->_isClosing = true;
    if (remove)
        std::erase(_panels, kept);
    if (std::exchange(panel->_holdsBackground, false))
        removeBackgroundScreen();
    const PanelTransition& way = panel->transition;
    const auto end = [this, panel, remove] { onClosed(*panel, remove); };
    if (!panel->isVisible() || (!way.open && !way.close)) {
        end();
    } else if (way.close) {
        tween(*panel, panel->transitionDurationClose, *way.close).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        playSound(PANEL_CLOSE_SOUND);
    } else { // back the way it came
        panel->_openTransition.finish();
        tween(*panel, panel->transitionDurationOpen, *way.open, Ease::quadIn).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        if (panel->sounds && panel->sounds->size() > 1)
            playSound((*panel->sounds)[1]);
    }
    DeviceSettings::current().resetPointer();
}

void PopUpManager::onClosed(Panel& panel, bool remove)
{
    if (remove)
        return removePanel(panel);
    panel._isClosing = false;
    panel.setVisible(false);
}

void PopUpManager::removePanel(Panel& panel)
{
    if (panel.isDisposed())
        return;
    const Ref<Panel> kept = &panel;
    letGo(panel);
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

void PopUpManager::onResize()
{
    for (const Ref<Panel>& panel : std::vector(_panels)) {
        panel->_openTransition.finish(); // it led to the old place
        if (panel->centerOnScreen) {
            AlignUtil::fit(AlignUtil::stageRect(), panel.get());
            panel->setPosition(panel->position() + panel->offsets.value_or(Point()));
        } else if (panel->offsets) {
            panel->setPosition(*panel->offsets);
        }
        panel->onResize();
    }
    resizeBackgroundScreen();
}

Ref<OAlert> PopUpManager::createAlert(const std::string& message, int buttonFlags, const std::string& title,
                                      std::optional<Point> offsets)
{
    if (!*GENERIC_ALERT)
        throw std::logic_error("GENERIC_ALERT not set");
    const GenericAlert& look = **GENERIC_ALERT;
    const Ref<OAlert> alert = make<OAlert>();
    const auto addButton = [&](int flag, const std::string& label, EventType<AlertEvent> answer) {
        if (buttonFlags & flag)
            alert->buttons.push_back(Button::createButton(
                look.buttonTexture,
                [own = alert.get(), answer] {
                    own->send(answer);
                    own->close();
                },
                label, look.buttonLabelStyle));
    };
    addButton(OAlert::OK, look.okButton, AlertEvent::ON_OK);
    addButton(OAlert::CANCEL, look.cancelButton, AlertEvent::ON_CANCEL);
    addButton(OAlert::YES, look.yesButton, AlertEvent::ON_YES);
    addButton(OAlert::NO, look.noButton, AlertEvent::ON_NO);
    alert->supportTexture = look.supportTexture;
    alert->supportGrid = look.supportGrid;
    alert->supportLayout = look.supportLayout;
    alert->title = title;
    alert->titleStyle = look.titleStyle;
    alert->message = message;
    alert->messageStyle = look.messageStyle;
    alert->buttonsGap = look.buttonsGap;
    alert->buttonsOffset = look.buttonsOffset;
    alert->offsets = offsets;
    return createPanel(alert, {.sounds = std::vector<std::string>()});
}

// ---- the background that modal panels share

void PopUpManager::addBackgroundScreen(double alpha)
{
    if (!_background)
        _background = make<Quad>(1, 1, BACKGROUND_SCREEN_COLOR);
    Tweens::current().stop(*_background);
    resizeBackgroundScreen();
    _background->setAlpha(alpha == -1 ? BACKGROUND_SCREEN_ALPHA : alpha);
    ++_holders;
    _layers.addChild(_background, _layer);
}

void PopUpManager::removeBackgroundScreen()
{
    _holders = std::max(0, _holders - 1);
    if (!_background)
        return;
    if (_holders > 0)
        return sinkBackground();
    Tweens::current().stop(*_background);
    tween(*_background, BACKGROUND_FADE, {.alpha = 0}).then([this] { _background->removeFromParent(); });
}

/// Right below the topmost open modal panel; when a holder is no panel, one step back.
void PopUpManager::sinkBackground()
{
    Container& layer = displayRoot();
    for (size_t i = layer.childCount(); i-- > 0;) {
        const auto* panel = dynamic_cast<Panel*>(layer.childAt(i));
        if (!panel || !panel->_holdsBackground || panel->_isClosing)
            continue;
        const size_t own = layer.indexOf(*_background).value_or(layer.childCount());
        return layer.moveChild(*_background, own < i ? i - 1 : i);
    }
    _layers.sendBackwards(*_background, _layer);
}

void PopUpManager::removeBackgroundScreenForced()
{
    _holders = 1;
    removeBackgroundScreen();
}

void PopUpManager::setBackgroundScreenAlpha(double alpha)
{
    if (_background)
        _background->setAlpha(alpha);
}

void PopUpManager::setBackgroundScreenVisible(bool isVisible)
{
    if (_background)
        _background->setVisible(isVisible);
}

void PopUpManager::resizeBackgroundScreen()
{
    if (!_background)
        return;
    _background->setWidth(AlignUtil::STAGE_WIDTH);
    _background->setHeight(AlignUtil::STAGE_HEIGHT);
}

// ---- tooltips

void PopUpManager::assignToolTip(ToolTip::Text text, DisplayObject& target, const ToolTip::Look& look,
                                 const TipOptions& options)
{
    if (auto* present = dynamic_cast<ToolTip*>(getToolTip(target)))
        present->setParameters(std::move(text), look);
    else
        assignCustomToolTip(make<ToolTip>(std::move(text), look), target, options);
}

void PopUpManager::assignCustomToolTip(Ref<DisplayObject> tooltip, DisplayObject& target, const TipOptions& options)
{
    if (!tooltip)
        return;
    clearToolTip(target);
    tooltip->setTouchable(false);
    tooltip->removeFromParent();
    Tip& tip = *_tips.emplace_back(std::make_unique<Tip>());
    tip.target = &target;
    tip.tooltip = std::move(tooltip);
    tip.options = options;
    target.addListener<TouchEvent>(TouchEvent::TOUCH, tip,
                                   [this, &tip](const TouchEvent& event) { onTipTouch(tip, event); });
    target.addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, tip,
                                     [this, &tip](const DisplayEvent&) { hideTip(tip); });
}

PopUpManager::Tip* PopUpManager::findTip(const DisplayObject& target) const
{
    const auto tip = std::ranges::find_if(_tips, [&](const auto& each) { return each->target.get() == &target; });
    return tip == _tips.end() ? nullptr : tip->get();
}

DisplayObject* PopUpManager::getToolTip(const DisplayObject& target) const
{
    const Tip* tip = findTip(target);
    return tip ? tip->tooltip.get() : nullptr;
}

void PopUpManager::clearToolTip(DisplayObject& target, bool remove)
{
    const Tip* tip = findTip(target);
    std::erase_if(_tips, [](const auto& each) { return !each->target; }); // their targets are gone
    if (!tip)
        return;
    const Ref<DisplayObject> tooltip = tip->tooltip;
    std::erase_if(_tips, [tip](const auto& each) { return each.get() == tip; });
    if (remove)
        tooltip->dispose();
}

void PopUpManager::closeAllToolTips()
{
    for (const auto& tip : _tips) {
        Tweens::current().stop(*tip->tooltip);
        tip->tooltip->removeFromParent();
    }
}

void PopUpManager::onTipTouch(Tip& tip, const TouchEvent& event)
{
    DisplayObject* target = tip.target.get();
    const Touch* touch = target ? event.on(*target) : nullptr;
    const bool isInside = touch && target->hitTest(touch->placeIn(*target));
    if (isInside && touch->phase != Touch::Phase::ENDED) {
        const auto isNear = [](const auto& each) { return each->showing.isPending(); };
        if (!_isTooltipStarted && std::ranges::none_of(_tips, isNear))
            tip.showing = tip.later(TIP_PRESS, [this, &tip, finger = touch->id] { showTip(tip, finger); });
        return;
    }
    if (tip.tooltip->parent())
        endTipLater();
    hideTip(tip);
}

void PopUpManager::showTip(Tip& tip, int finger)
{
    const auto& touches = Touches::current().present();
    const auto touch = std::ranges::find(touches, finger, &Touch::id);
    if (touch == touches.end())
        return;
    DisplayObject& tooltip = *tip.tooltip;
    Container* parent = tip.options.parent ? tip.options.parent.get() : _layers.getLayer(LayersManager::TOP_LAYER);
    if (std::exchange(tip.isLeaving, false) || tooltip.parent() != parent) {
        Tweens::current().stop(tooltip);
        parent->addChild(tip.tooltip);
        tooltip.setAlpha(1);
        const double delay = tip.options.showDelay == 0 ? ToolTip::TOOLTIP_DELAY : tip.options.showDelay;
        tweenFrom(tooltip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear).after(delay);
        if (auto* text = dynamic_cast<ToolTip*>(&tooltip))
            text->update();
    }
    const std::string& align = tip.options.align;
    positionToolTip(tooltip, align.empty() ? AlignUtil::ALIGN_RIGHT_TOP : std::string_view(align), touch->place,
                    tip.options.offset.value_or(ToolTip::DEFAULT_OFFSET));
    checkScreenBorders(tooltip);
    _tipTouch = finger;
    _isTooltipStarted = true;
    if (Stage* stage = parent->stage())
        listen(*stage, TouchEvent::TOUCH, &PopUpManager::onStageTouch);
}

/// The finger that reads may end its touch when the target is long gone.
void PopUpManager::onStageTouch(const TouchEvent& event)
{
    const auto touch = std::ranges::find(event.touches, _tipTouch, &Touch::id);
    if (touch == event.touches.end() || touch->phase == Touch::Phase::ENDED)
        endTipLater();
}

void PopUpManager::endTipLater()
{
    later(TIP_AFTER, [this] {
        _isTooltipStarted = false;
        if (Stage* stage = displayRoot().stage())
            unlisten(*stage, TouchEvent::TOUCH, &PopUpManager::onStageTouch);
    });
}

void PopUpManager::hideTip(Tip& tip)
{
    tip.showing.cancel();
    const Ref<DisplayObject> tooltip = tip.tooltip;
    if (!tooltip->parent() || std::exchange(tip.isLeaving, true))
        return;
    Tweens::current().stop(*tooltip);
    tween(*tooltip, ToolTip::TOOLTIP_FADE_TIME, {.alpha = 0}, Ease::linear).then([tooltip] {
        tooltip->removeFromParent();
    });
}

void PopUpManager::positionToolTip(DisplayObject& tooltip, std::string_view align, Point place, Point offset) const
{
    const auto has = [align](std::string_view word) { return align.find(word) != align.npos; };
    const double width = tooltip.width(), height = tooltip.height();
    const Point corner{has(AlignUtil::ALIGN_LEFT)     ? place.x - width - offset.x
                       : has(AlignUtil::ALIGN_CENTER) ? place.x - width / 2
                       : has(AlignUtil::ALIGN_RIGHT)  ? place.x + offset.x
                                                      : 0,
                       has(AlignUtil::ALIGN_TOP)      ? place.y - height - offset.y
                       : has(AlignUtil::ALIGN_MIDDLE) ? place.y - height / 2
                       : has(AlignUtil::ALIGN_BOTTOM) ? place.y + offset.y
                                                      : 0};
    const Point local = displayRoot().fromGlobal({std::trunc(corner.x), std::trunc(corner.y)});
    tooltip.setPosition(local);
}

void PopUpManager::checkScreenBorders(DisplayObject& tooltip)
{
    const Point room{AlignUtil::STAGE_WIDTH - tooltip.width(), AlignUtil::STAGE_HEIGHT - tooltip.height()};
    tooltip.setPosition(std::max(0.0, std::min(tooltip.x(), room.x)), std::max(0.0, std::min(tooltip.y(), room.y)));
}
