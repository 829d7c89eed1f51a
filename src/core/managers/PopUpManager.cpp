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

constexpr double DARKENS = 0.2, BRIGHTENS = 0.35; // seconds
constexpr size_t OPENING = 0, CLOSING = 1;
constexpr double LARGEST = 0.97; // part of the stage that a panel may fill
constexpr double AT_ONCE = 0.05; // seconds between a panel that goes and the one that takes its place

double duration(const Panel& panel, size_t way)
{
    return way < panel.durations.size() ? panel.durations[way] : PopUpManager::TRANSITION_DURATION;
}

} // namespace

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
    listen(dispatcher, AppUIEvent::PRESS_BACK_BUTTON, &PopUpManager::onBackKey);
}

PopUpManager::~PopUpManager() = default;

Container& PopUpManager::displayRoot() const
{
    return *_layers.getLayer(_layer);
}

// ---- panels

void PopUpManager::addPanel(const Ref<Panel>& panel, const PanelOptions& options)
{
    if (!panel)
        return;
    const std::optional<Point> ownOffsets = panel->offsets;
    static_cast<PanelOptions&>(*panel) = options;
    if (!options.offsets)
        panel->offsets = ownOffsets;
    if (panel->lockBackground) // what another finger holds below it is not pressed
        Touches::current().letGo(_layers.root());
    panel->setVisible(false);
    panel->dispatcher = &_dispatcher;
    if (options.holder)
        options.holder->addChild(panel);
    else
        _layers.addChild(panel, _layer);

    Panel* own = panel.get();
    if (panel->autoOpen)
        panel->addListener<PanelEvent>(PanelEvent::ON_CONTENT_READY, *this, [this, own](const PanelEvent& event) {
            if (event.panel == own && !own->_isClosing) // panels within it tell as well
                openPanel(*own);
        });
    listen(*panel, PanelEvent::ON_CLOSE, &PopUpManager::onPanelClose);
    panel->addListener<DisplayEvent>(DisplayEvent::REMOVED_FROM_STAGE, *this, [this, own](const DisplayEvent&) {
        if (own->isDisposed()) // by somebody else
            letGo(*own);
    });
    if (panel->lockBackground && _holders.empty() && _darkness > 0) { // it stays as dark until then
        _holders.push_back(own);
        setBackgroundScreenAlpha(_darkness);
    }
    _isLandscape = AlignUtil::isLandscape();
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
    std::erase(_panels, &panel);
    std::erase(_seen, &panel);
    releaseBackground(&panel);
}

void PopUpManager::onPanelClose(const PanelEvent& event)
{
    closePanel(event.panel);
}

void PopUpManager::openPanel(Panel& panel)
{
    if (panel.lockBackground) // the same for fingers that came while it was made
        Touches::current().letGo(_layers.root());
    if (!panel.parent())
        return;
    ToolTipManager::current().closeAllToolTips();
    Tweens::current().stop(panel); // also what closes it just now
    if (std::exchange(panel._isClosing, false))
        track(panel);
    if (panel.lockBackground) {
        std::erase(_holders, &panel); // taken anew, so that the background comes up with it
        panel.parent()->raise(panel);
        holdBackground(&panel);
    }
    panel.setScale(1);
    panel.setAlpha(1);
    panel.setVisible(true);
    panel.renew(); // also one that was about to leave
    std::erase(_seen, &panel);
    _seen.push_back(&panel);
    place(panel, panel.fitToScreen);
    panel.send(PanelEvent::ON_OPEN_TRANSITION_START);
    if (panel._isClosing || panel.isDisposed())
        return;
    if (panel.transition.open) {
        panel._openTransition = tweenFrom(panel, duration(panel, OPENING), *panel.transition.open).then([this, &panel] {
            onOpened(panel);
        });
        if (!panel.sounds)
            panel.sounds = {PANEL_OPEN_SOUND, PANEL_CLOSE_SOUND};
        if (!panel.sounds->empty())
            soundOpening(panel.sounds->front());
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

void PopUpManager::place(Panel& panel, bool isFitted) const
{
    if (!panel.centerOnScreen) {
        if (panel.offsets)
            panel.setPosition(*panel.offsets);
        return;
    }
    Rect room = AlignUtil::stageRect();
    room.y += panel.freeHead;
    room.height -= panel.freeHead;
    if (isFitted)
        AlignUtil::fit(room, &panel, {.differencePercentage = LARGEST});
    else
        AlignUtil::centerMiddle(AlignUtil::stageRect(), &panel);
    const Point middle = panel.position();
    panel.setPosition(middle + panel.offsets.value_or(Point()));
    if (isFitted) { // a high one has little room for its offset
        const double way = std::max(0.0, room.height - panel.height()) / 4;
        panel.setY(std::clamp(panel.y(), middle.y - way, middle.y + way));
    }
}

void PopUpManager::playSound(const std::string& id)
{
    if (!id.empty() && SoundsManager::exists())
        SoundsManager::current().playSound(id, SOUND_VOLUME);
}

/// Of a panel that takes another's place only the coming is heard, whichever of them moves first.
void PopUpManager::soundOpening(const std::string& id)
{
    if (id.empty())
        return;
    cancelLater(&PopUpManager::playSound);
    _heardOpening = Clock::current().seconds();
    playSound(id);
}

void PopUpManager::soundClosing(const std::string& id)
{
    if (Clock::current().seconds() > _heardOpening + AT_ONCE)
        later(AT_ONCE, &PopUpManager::playSound, id);
}

void PopUpManager::closePanel(Panel* panel, bool remove)
{
    if (!panel || panel->_isClosing || panel->isDisposed())
        return;
    const Ref<Panel> kept = panel;
    panel->_isClosing = true;
    if (remove)
        std::erase(_panels, kept);
    Touches::current().letGo(*panel);
    releaseBackground(panel);
    const PanelTransition& way = panel->transition;
    const auto end = [this, panel, remove] { onClosed(*panel, remove); };
    if (!panel->isVisible() || (!way.open && !way.close)) {
        end();
    } else if (way.close) {
        tween(*panel, duration(*panel, CLOSING), *way.close).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        soundClosing(PANEL_CLOSE_SOUND);
    } else { // back the way it came
        panel->_openTransition.finish();
        tween(*panel, duration(*panel, OPENING), *way.open, Ease::quadIn).then(end);
        panel->send(PanelEvent::ON_CLOSE_TRANSITION_START);
        if (panel->sounds && panel->sounds->size() > 1)
            soundClosing((*panel->sounds)[1]);
    }
    DeviceSettings::current().resetPointer();
}

void PopUpManager::onClosed(Panel& panel, bool remove)
{
    if (remove)
        return removePanel(panel);
    panel._isClosing = false;
    panel.setVisible(false);
    std::erase(_seen, &panel);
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

void PopUpManager::forgetWhatFollows()
{
    for (Panel* panel : _seen)
        panel->_onClose = {};
}

/// What lies below the topmost panel is not meant, also while that is on its way.
void PopUpManager::onBackKey()
{
    if (_seen.empty())
        _dispatcher.send(AppUIEvent::LEAVE_SCREEN);
    else
        _seen.back()->takeBackKey();
}

void PopUpManager::onResize()
{
    const bool wasLandscape = std::exchange(_isLandscape, AlignUtil::isLandscape());
    for (const Ref<Panel>& panel : std::vector(_panels)) {
        panel->_openTransition.finish(); // it led to the old place
        if (_isLandscape != wasLandscape)
            panel->onTurn();
        place(*panel);
        panel->onResize();
    }
    resizeBackgroundScreen();
}

// ---- the background that modal panels share

void PopUpManager::addBackgroundScreen(double alpha)
{
    holdBackground(nullptr);
    if (alpha != -1)
        setBackgroundScreenAlpha(alpha);
}

void PopUpManager::removeBackgroundScreen()
{
    if (std::ranges::find(_holders, nullptr) != _holders.end())
        releaseBackground(nullptr);
    else if (!_holders.empty())
        releaseBackground(_holders.back());
}

void PopUpManager::removeBackgroundScreenForced()
{
    _holders.clear();
    brighten();
}

void PopUpManager::keepBackgroundScreen()
{
    if (_holders.empty() && _darkness > 0 && std::ranges::all_of(_seen, &Panel::_isClosing))
        brighten();
}

void PopUpManager::prepareBackgroundScreen(const Panel& leaving)
{
    if (!leaving.isDisposed() && std::ranges::find(_holders, &leaving) == _holders.end())
        holdBackground(&leaving);
}

void PopUpManager::holdBackground(const DisplayObject* holder)
{
    if (!_background) {
        _background = make<Quad>(1, 1, BACKGROUND_SCREEN_COLOR);
        _formerBackground = make<Quad>(1, 1, BACKGROUND_SCREEN_COLOR);
        _formerBackground->setTouchable(false);
        showBackground();
    }
    resizeBackgroundScreen();
    _holders.push_back(holder);
    if (!_background->parent())
        _layers.addChild(_background, _layer);
    if (holder)
        sinkBackground();
    else
        moveBackground(displayRoot().childCount() - 1);
    setBackgroundScreenAlpha(BACKGROUND_SCREEN_ALPHA);
}

void PopUpManager::releaseBackground(const DisplayObject* holder)
{
    const auto last = std::ranges::find(_holders.rbegin(), _holders.rend(), holder);
    if (last == _holders.rend())
        return;
    _holders.erase(std::next(last).base());
    if (_holders.empty())
        brighten();
    else
        sinkBackground();
}

/// Slowly at first: another panel may follow.
void PopUpManager::brighten()
{
    if (!_background)
        return;
    tween(_darkness, BRIGHTENS, 0, Ease::cubicIn).atStep(&PopUpManager::showBackground).then([this] {
        if (_holders.empty())
            _background->removeFromParent();
    });
}

/// Right below the topmost panel that holds it, which is open to touches then.
/// While a panel above the whole layer holds it, nothing of the layer is open to touches.
void PopUpManager::sinkBackground()
{
    const Container& layer = displayRoot();
    const auto liesAbove = [&layer](const DisplayObject* holder) { return holder && holder->parent() != &layer; };
    if (std::ranges::any_of(_holders, liesAbove))
        return moveBackground(layer.childCount() - 1);
    for (size_t i = layer.childCount(); i-- > 0;) {
        if (std::ranges::find(_holders, layer.childAt(i)) == _holders.end())
            continue;
        layer.childAt(i)->renew();
        return moveBackground(*layer.indexOf(*_background) < i ? i - 1 : i);
    }
}

/// What it comes to cover grows dark, and what it leaves grows bright, while all that lies below stays as it is.
void PopUpManager::moveBackground(size_t place)
{
    Container& layer = displayRoot();
    const size_t former = *layer.indexOf(*_background);
    if (place == former)
        return;
    layer.moveChild(*_background, place);
    if (_darkness == 0)
        return;
    const bool isBack = layer.indexOf(*_formerBackground) == place - 1; // to where it has not quite gone
    const double share = isBack ? _formerBackground->alpha() / _darkness : 0;
    layer.addChildAt(_formerBackground, former < place ? former : former + 1);
    spreadBackground(share);
    tween(&PopUpManager::spreadBackground, DARKENS, share, 1).then([this] { _formerBackground->removeFromParent(); });
}

void PopUpManager::spreadBackground(double share)
{
    _share = share;
    showBackground();
}

void PopUpManager::showBackground()
{
    const double alpha = _darkness * _share;
    _background->setAlpha(alpha);
    _formerBackground->setAlpha(1 - (1 - _darkness) / (1 - alpha));
}

void PopUpManager::setBackgroundScreenAlpha(double alpha)
{
    if (_background)
        tween(_darkness, DARKENS, alpha).atStep(&PopUpManager::showBackground);
}

void PopUpManager::resizeBackgroundScreen()
{
    for (const Ref<Quad>& background : {_background, _formerBackground})
        if (background) {
            background->setWidth(AlignUtil::STAGE_WIDTH);
            background->setHeight(AlignUtil::STAGE_HEIGHT);
        }
}
