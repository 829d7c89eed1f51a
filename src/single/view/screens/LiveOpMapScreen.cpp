/*
 * Shows the map of one live event and decides how long that map outlives the screen. Showing the
 * screen reuses or creates the map, puts bars over it and blocks touches until the queue of
 * automatic panels allows them. Hiding it detaches the map first, then keeps or disposes it
 * depending on which screen comes next. The event is remembered by its id, and its data is looked
 * up again whenever it is needed, since it can end or be reloaded meanwhile.
 */
#include "view/screens/LiveOpMapScreen.h"

#include "controller/AutoPopController.h"
#include "display/Stage.h"
#include "events/AppUIEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "managers/LangManager.h"
#include "managers/ScreensManager.h"
#include "managers/ToolTipManager.h"
#include "model/AssetsMap.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"
#include "view/bars/EnergyBar.h"
#include "view/bars/LivesBar.h"
#include "view/liveops/LiveOpMapCart.h"
#include "view/liveops/LiveOpMapCave.h"
#include "view/liveops/LiveOpMapNormal.h"
#include "view/liveops/LiveOpMapSky.h"

static const ScreensMap::Route<LiveOpMapScreen> route{ScreensMap::LIVE_OP_MAP_SCREEN};

namespace {

constexpr int MAX_SCROLL_BEYOND_MAP_EDGE = -2;

bool isLiveEventMapShown()
{
    return ScreensManager::current().currentScreenName() == ScreensMap::LIVE_OP_MAP_SCREEN;
}

} // namespace

// The result can be null once the event is gone, so callers check it on each use instead of
// storing the pointer.
const LiveOpVO* LiveOpMapScreen::liveOp() const
{
    return LiveOpsModel::current().getOpByEventId(_eventId);
}

std::vector<std::string> LiveOpMapScreen::getRequiredAssets(const InitObject&)
{
    AssetsMap::Paths all = AssetsMap::getCommonAssets();
    const auto add = [](AssetsMap::Paths& to, const AssetsMap::Paths& more) {
        to.insert(to.end(), more.begin(), more.end());
    };
    add(all, AssetsMap::getGuideAssets(LevelsModel::SELECTED_MAP));
    if (const LiveOpVO* op = LiveOpsModel::current().currentOpVO()) {
        // Paths are appended and not replaced, so those of earlier visits stay in the list until
        // `getAssetsToUnload` hands them over. A path can therefore occur more than once.
        add(_assetsToUnload, AssetsMap::getLiveOpMapAtlases(!op->hasOwnChest()));
        add(_assetsToUnload, LiveOpsPictures::eventMapFiles(*op));
        // Not in `_assetsToUnload`, because the world map needs these pictures, too.
        add(all, AssetsMap::getLiveOpBaseAtlases(op->artName(), op->panelArt()));
    }
    add(all, _assetsToUnload);
    return all;
}

std::vector<std::string> LiveOpMapScreen::getAssetsToUnload()
{
    // While the map is kept for the return from a level, its pictures must stay loaded, so nothing
    // is reported. Otherwise the list is handed over and emptied in one step. This relies on
    // `hide` having disposed the map before.
    return _map ? std::vector<std::string>() : std::exchange(_assetsToUnload, {});
}

Ref<LiveOpMap> LiveOpMapScreen::createMap(const LiveOpVO& op)
{
    // The first kind that matches wins, and an event of no special kind gets the normal map.
    if (op.isSky())
        return make<LiveOpMapSky>();
    if (op.isCart())
        return make<LiveOpMapCart>();
    if (op.isCave())
        return make<LiveOpMapCave>();
    return make<LiveOpMapNormal>();
}

void LiveOpMapScreen::show(const InitObject& init)
{
    Screen::show(init);
    const int eventId = init.as<LiveOpInit>().eventId;
    const bool isBack = LiveOpsModel::isActive(); // the player returns from a level of the event
    // The exchange stands first so that the new id is stored in any case. If the old id was 7 and
    // the new one is 9, the map is disposed; if both are 7 and the event is still active, the map
    // is kept.
    if (std::exchange(_eventId, eventId) != eventId || !isBack)
        disposeMap();
    GameModel::current().setMapStarted(true);
    const LiveOpVO* event = LiveOpsModel::current().currentOpVO();
    // Closing is postponed until this method has returned. No bars or listeners exist in this
    // case, which is why `onResize` and `coveredMapAreas` check for missing bars.
    if (!event || event->event_id != _eventId) // the event has ended while its pictures were loaded
        return void(later(0, &LiveOpMapScreen::onClose));
    if (!_map)
        _map = createMap(*event);
    if (_map->isScrollable()) {
        _touchSheet = addChild(make<TouchSheet>(_map, AlignUtil::stageRect(), MAX_SCROLL_BEYOND_MAP_EDGE, 0, true));
        _touchSheet->lockZoom = true;
        // A tooltip would stay in its place while the map moves away under it.
        listen(*_touchSheet, TouchSheet::Event::CHANGE, &LiveOpMapScreen::closeToolTips);
    } else {
        addChild(_map);
    }
    createBars();
    _settingsBar = addChild(make<SettingsBar>());
    _settingsBar->placeInLowerLeftCorner();
    // Called for a kept map as well as for a new one, after the map has been added to the screen.
    _map->setMap(_eventId);
    // Touches stay blocked until `onCheckAvailable` runs, and that is registered only after the
    // loading curtain has opened.
    setTouchable(false);
    EventSender& dispatcher = Context::dispatcher();
    listen(dispatcher, LiveOpsEvent::EVENTS_LOADED, &LiveOpMapScreen::onEventsLoaded);
    listen(dispatcher, ScreenEvent::LOADING_HIDED, &LiveOpMapScreen::onLoadingHided);
    listen(dispatcher, ScreenEvent::RESIZE, &LiveOpMapScreen::onResize);
    listen(dispatcher, LiveOpsEvent::UPDATE_TIME, &LiveOpMapScreen::updateTimeLeft);
    listen(dispatcher, AppUIEvent::LEAVE_SCREEN, &LiveOpMapScreen::onBackKey);
    // Sent last, so that the listeners above are already in place for whatever follows from it.
    dispatcher.send(UserEvent::SYNCHRONIZE_WITH_SERVER);
}

void LiveOpMapScreen::closeToolTips()
{
    ToolTipManager::current().closeAllToolTips();
}

void LiveOpMapScreen::hide()
{
    if (!isShow())
        return;
    SettingsBar::clearPanel();
    AutoPopController::current().clearPendingEvents();
    if (_map) {
        _map->hide();
        _map->removeFromParent(); // otherwise `Screen::hide` would dispose the map
    }
    const std::string next = ScreensManager::current().currentScreenName();
    // The map survives if a level opens or if this same screen is opened again; in the latter case
    // `show` decides whether it still fits the event.
    if (next != ScreensMap::GAME_SCREEN && next != ScreensMap::LIVE_OP_MAP_SCREEN) {
        LiveOpsModel::current().setCurrentOpVO(nullptr);
        disposeMap();
    }
    // Other methods recognise a hidden screen by these null references, so they must not keep
    // pointing to views that `Screen::hide` disposes.
    _touchSheet = nullptr;
    _bars = nullptr;
    _txtTimeLeft = nullptr;
    _settingsBar = nullptr;
    Screen::hide();
}

void LiveOpMapScreen::disposeMap()
{
    if (const Ref<LiveOpMap> map = std::exchange(_map, nullptr))
        map->dispose();
}

void LiveOpMapScreen::dispose()
{
    // A map kept during a level is detached from the screen, so disposing the children alone
    // wouldn't reach it.
    disposeMap();
    Screen::dispose();
}

void LiveOpMapScreen::onClose()
{
    // This can be called with a delay or after panels have closed. If another screen has opened by
    // then, the player must not be pulled away from it.
    if (isLiveEventMapShown())
        Context::dispatcher().send(
            ScreenEvent::CHANGE_SCREEN,
            {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LevelsModel::SELECTED_MAP, .isChanged = true}});
}

void LiveOpMapScreen::onBackKey()
{
    if (isTouchable()) // false if another screen is opening already
        onClose();
}

/// Called when the live events were loaded again, for another player or with news from the server. Closes the screen if
/// the player no longer takes part, or has already seen on another device that he has won.
void LiveOpMapScreen::onEventsLoaded()
{
    if (const LiveOpVO* event = liveOp(); !event || !event->optin)
        return void(later(0, &LiveOpMapScreen::onClose));
    AutoPopController::current().showWhenIdle([this] {
        // Looked up again, because the event may have changed or gone while the panels were open.
        if (const LiveOpVO* event = liveOp(); event && event->awarded && event->ack)
            return onClose();
        _map->updateProgress();
        LiveOpsModel::current().checkTimeOut();
    });
}

/// Opens the panels about the level that was just played. After them, tells the player if the event has ended.
void LiveOpMapScreen::onLoadingHided()
{
    // Registered before the panels are requested, so that a check sent while they are handled is
    // not missed.
    listen(Context::dispatcher(), MapEvent::CHECK_MAP_AVAILABLE, &LiveOpMapScreen::onCheckAvailable);
    AutoPopController::current().showAutoPopElements();
    AutoPopController::current().showWhenIdle([] { LiveOpsModel::current().checkTimeOut(); });
}

void LiveOpMapScreen::onCheckAvailable()
{
    // Works in both directions: a paused queue blocks the touches again, and with them the back
    // key.
    setTouchable(!AutoPopController::current().isQueuePaused());
}

void LiveOpMapScreen::createBars()
{
    const bool isWide = Context::isLandscape();
    const std::string layout = isWide ? "LiveOpsMapScreen" : "LiveOpsMapScreen_Portrait";
    // Holds one container for the upper bars and one for the remaining time. `coveredMapAreas`
    // reports each child as one area, so a further child would count as covering the map, too.
    _bars = addChild(make<Container>());
    const Ref<Container> top = _bars->addChild(make<Container>());
    const LayoutParts parts(*top, layout);
    parts.image("topBarSupport", "bars/topBarSupport");
    const auto place = [&](const Ref<Container>& bar, const char* name) {
        top->addChild(bar);
        LayoutManager::position(bar.get(), parts.key(name));
    };
    place(make<CoinsBar>(), "coinsBar");
    if (EnergyModel::useRegularLives())
        place(make<LivesBar>(), "livesBar");
    else
        place(make<EnergyBar>(), "energyBar");
    const Ref<Button> close = parts.button("closeButton", "panels/closeStoryButton", "", [this] { onClose(); });
    close->name = "closeButton";

    const double width = LayoutManager::getDefaultLayoutSize(isWide).x;
    // The bars shrink on a narrow stage but never grow. With a layout width of 1000, a stage of
    // 800 gives a scale of 0.8 and no margin, while a stage of 1200 gives a scale of 1 and a
    // margin of 100 on each side.
    const double scale = std::min(1.0, AlignUtil::STAGE_WIDTH / width);
    top->setScale(scale);
    const double side = (AlignUtil::STAGE_WIDTH - width * scale) / 2;
    top->setPosition(side, DisplayUtil::notchOffset());
    close->setX(close->x() + side / scale); // the button stays in the corner of a wide screen
    createTimeLeftText(layout);
}

void LiveOpMapScreen::createTimeLeftText(const std::string& layout)
{
    const Ref<Container> bottom = _bars->addChild(make<Container>());
    const LayoutParts parts(*bottom, layout);
    const Ref<Image> support = parts.image("timeLeftSupport", "timeLeftSupport");
    _txtTimeLeft = parts.text("txtTimeLeft", "");
    // Touches on the text reach the map behind it.
    bottom->setTouchable(false);
    bottom->setPosition((AlignUtil::STAGE_WIDTH - support->width()) / 2, AlignUtil::STAGE_HEIGHT - support->height());
    // Fills in the text at once, as it would otherwise stay empty until the next `UPDATE_TIME`.
    updateTimeLeft();
}

void LiveOpMapScreen::updateTimeLeft()
{
    const LiveOpVO* event = liveOp();
    const bool isRunning = event && event->isActiveStarted() && event->timeToOut() > 0;
    // The parent also holds the picture behind the text, so both disappear together when the event
    // isn't running.
    _txtTimeLeft->parent()->setVisible(isRunning);
    if (isRunning)
        _txtTimeLeft->setText(
            LangManager::current().getLang("panel_allsales_timer_label", LiveOpsModel::formatTime(event->timeToOut())));
}

std::vector<Rect> LiveOpMapScreen::coveredMapAreas()
{
    const auto* screen =
        dynamic_cast<LiveOpMapScreen*>(ScreensManager::current().getScreen(ScreensMap::LIVE_OP_MAP_SCREEN));
    if (!screen || !screen->_bars || !screen->_settingsBar)
        return {};
    std::vector<Rect> all{screen->_settingsBar->buttonArea()};
    // Hidden bars cover nothing, so the area of the remaining time is left out once the event has
    // ended.
    for (const Ref<DisplayObject>& edge : screen->_bars->children())
        if (edge->isVisible())
            all.push_back(edge->bounds(Context::stage()));
    return all;
}

void LiveOpMapScreen::onResize()
{
    if (!_map || !_bars)
        return;
    if (_touchSheet)
        _touchSheet->setViewport(AlignUtil::stageRect());
    // The bars are built anew instead of moved, because the layout depends on the orientation.
    _bars->dispose();
    createBars();
    // The new bars were added above the settings bar, so it is raised again to restore the order
    // from `show`.
    moveToTop(*_settingsBar);
    _settingsBar->placeInLowerLeftCorner();
    _map->onResize();
}
