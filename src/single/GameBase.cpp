#include "GameBase.h"

#include "app/Application.h"
#include "base/Missing.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "display/ShadowFilter.h"
#include "display/Stage.h"
#include "events/GameEvent.h"
#include "events/NativeStageEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "files/Files.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/ActiveTimeBonus.h"
#include "native/DeviceSettings.h"
#include "native/Reachability.h"
#include "service/ServiceCaller.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "tween/Tween.h"
#include "ui/Button.h"
#include "ui/Panel.h"
#include "utils/AlignUtil.h"
#include "utils/DeviceUtil.h"
#include "utils/TextStyle.h"
#include "view/GameApp.h"
#include "view/alerts/OfflineAlert.h"

#include <algorithm>
#include <cmath>

namespace {

/// On windows that are higher than this number of pixels, the glow and the shadow of texts are blurred more, so that
/// they look as wide as on small ones.
constexpr double HIGH_RESOLUTION_HEIGHT = 1334;
constexpr double TEXT_SHADOW_ANGLE = 0.785; // the angle of text shadows, in radians: to the lower right
/// The start picture covers a rotation for at most this long, even if the textures have not been restored.
constexpr std::chrono::milliseconds MAX_ROTATION_OVERLAY_TIME = 2000ms;
constexpr double ONLINE_CHECK_INTERVAL = 1; // while the device is offline, seconds between two checks of the network

bool isAndroid()
{
    return DeviceUtil::getPlatform() == DeviceUtil::ANDROID_SYSTEM;
}

} // namespace

GameBase::GameBase()
{
    SetupMap::basicSetup();
    initDevice();

    Window& window = Window::current();
    const Rect viewport{0, 0, std::max(32.0, double(window.width())), std::max(32.0, double(window.height()))};
    _renderer.emplace([] { return make<GameApp>(); }, viewport);
    listen(*_renderer, RendererEvent::CONTEXT_CREATED, &GameBase::onRenderContextCreated);
    listen(window, NativeStageEvent::START_APP, &GameBase::onStart);
    listen(window, NativeStageEvent::EXIT_APP, &GameBase::exit);
    listen(window, WindowEvent::RESIZE, &GameBase::onResize);
    onResize();
    _renderer->start();
}

GameBase::~GameBase()
{
    removeCallbacks();
}

void GameBase::initDevice()
{
    DeviceSettings& device = DeviceSettings::current();
    device.useFullScreen();
    device.hideStatusBar();
    device.captureBackKey();
    const std::string icon = "assets/windowIcon.png";
    if (!Window::current().setIcon(Files::current().packagedFolder.read(icon).value_or("")))
        Missing::report("picture", icon);
    DeviceUtil::IS_AMAZON = DeviceUtil::getMobileDeviceInfo().manufacturer == "Amazon";
    if (Reachability::current().isSupported())
        listen(Reachability::current(), Reachability::Event::CHANGE, &GameBase::onNetworkChanged);
    Application& application = Application::current();
    listen(application, ApplicationEvent::ACTIVATE, &GameBase::onActivate);
    listen(application, ApplicationEvent::DEACTIVATE, &GameBase::onDeactivate);
}

/// The size of the display stage in its own units, rounded to whole numbers.
Point GameBase::stageSize() const
{
    const Window& window = Window::current();
    const double form = double(window.height()) / window.width();
    if (form <= 1)
        return {std::trunc(SetupMap::STAGE_HEIGHT_MOBILE_LANDSCAPE / form), SetupMap::STAGE_HEIGHT_MOBILE_LANDSCAPE};
    if (!isAndroid())
        return {SetupMap::STAGE_WIDTH_MOBILE_PORTRAIT, std::trunc(SetupMap::STAGE_WIDTH_MOBILE_PORTRAIT * form)};
    const double height =
        std::max<double>(SetupMap::STAGE_HEIGHT_MOBILE_LANDSCAPE, std::trunc(SetupMap::STAGE_WIDTH_WEB * form));
    return {std::trunc(height / form), height};
}

void GameBase::onResize()
{
    const Window& window = Window::current();
    if (window.width() < 1 || window.height() < 1)
        return; // the window is minimised
    const Point size = stageSize();
    _renderer->stage().setSize(size.x, size.y);
    AlignUtil::STAGE_WIDTH = size.x;
    AlignUtil::STAGE_HEIGHT = size.y;
    _renderer->setViewport({0, 0, double(window.width()), double(window.height())});
    adaptTextStylesToResolution(window.height());
    showPreloading();
    if (Context::exists())
        Context::dispatcher().send(ScreenEvent::RESIZE);
}

void GameBase::adaptTextStylesToResolution(double pixels)
{
    const bool isFine = pixels > HIGH_RESOLUTION_HEIGHT;
    TextStyle::BLUR_OFFSET = isFine ? static_cast<int>(std::ceil(pixels / HIGH_RESOLUTION_HEIGHT)) : 0;
    Button::DEFAULT_DROP_SHADOW = isFine ? make<ShadowFilter>(3, TEXT_SHADOW_ANGLE, 0, 1, 3, 0.7)
                                         : make<ShadowFilter>(2, TEXT_SHADOW_ANGLE, 0, 0.5, 1, 1);
}

/// Some devices lose all textures when they are rotated. The start picture covers the game until `TEXTURES_RESTORED`.
void GameBase::startRotation()
{
    listen(Context::dispatcher(), ScreenEvent::TEXTURES_RESTORED, &GameBase::endRotation);
    _renderer->root()->setVisible(false);
    showPreloading();
    _deviceRotationTimer.stop();
    _deviceRotationTimer = timer(MAX_ROTATION_OVERLAY_TIME, &GameBase::endRotation);
}

void GameBase::endRotation()
{
    unlisten(Context::dispatcher(), ScreenEvent::TEXTURES_RESTORED, &GameBase::endRotation);
    _deviceRotationTimer.stop();
    _renderer->root()->setVisible(true);
    hidePreloading();
}

/// Called at the start of the game, and again each time after the device has lost all textures.
void GameBase::onRenderContextCreated()
{
    if (std::exchange(_hasRenderContext, true))
        startRotation();
}

void GameBase::showPreloading()
{
    if (!_preloadingNeeded)
        return;
    if (!_preloading) {
        _preloading = createStartPicture();
        if (!_preloading)
            return;
        Window::current().overlay().addChild(_preloading);
    }
    _preloading->updateLayout();
    _preloading->setScale(_renderer->viewport().width / AlignUtil::STAGE_WIDTH);
}

void GameBase::hidePreloading()
{
    constexpr double START_PICTURE_FADE_TIME = 0.3;
    if (const Ref<StartPicture> picture = std::exchange(_preloading, nullptr)) {
        picture->flatten(); // fades all layers together
        tween(*picture, START_PICTURE_FADE_TIME, {.alpha = 0}).then([own = picture.get()] { own->dispose(); });
    }
    _preloadingNeeded = false;
}

void GameBase::onStart()
{
    unlisten(Window::current(), NativeStageEvent::START_APP, &GameBase::onStart);
    timer(100ms, &GameBase::hidePreloading);
}

void GameBase::onDeactivate()
{
    if (Context::exists()) {
        SoundsManager::current().muteSound(true);
        Context::dispatcher().send(GameEvent::GAME_DEACTIVATED);
        ActiveTimeBonus::current().stopActiveTimer();
        StorageManager::current().flushNow(); // the system may end a game in the background at any time
    }
    _renderer->stop();
    Window::current().keepScreenOn(false);
    _exitTimeout.stop();
    _exitTimeout = timer(std::chrono::seconds(SetupMap::MAX_APP_SUSPENDED_TIME), &GameBase::exit);
}

void GameBase::onActivate()
{
    _renderer->start();
    if (Context::exists()) {
        Context::dispatcher().send(GameEvent::GAME_ACTIVATED);
        SoundsManager::current().muteSound(false);
    }
    _exitTimeout.stop();
}

void GameBase::exit()
{
    Application::current().exit();
}

void GameBase::onNetworkChanged()
{
    if (!Context::exists())
        return;
    if (ScreensManager::current().currentScreenName() == ScreensMap::MAP_SCREEN) {
        if (Context::isOnline())
            networkIsReachable();
        else {
            closePanelsNeedingNetwork();
            if (!isCallScheduled(&GameBase::checkOnline))
                later(ONLINE_CHECK_INTERVAL, &GameBase::checkOnline);
        }
    }
    Context::dispatcher().send(ScreenEvent::NETWORK_STATUS_CHANGED);
}

/// Closes panels that need the network. The same panel can be open several times, such as a store above another store.
void GameBase::closePanelsNeedingNetwork()
{
    const PopUpManager& popUps = PopUpManager::current();
    for (const std::string_view name : {OpenPanelEvent::GIFTS_PANEL.name, OpenPanelEvent::PURCHASE_PANEL.name,
                                        OpenPanelEvent::CROSS_PROMOTION_PANEL.name, OpenPanelEvent::SALE_PANEL.name,
                                        OpenPanelEvent::DEALS_PANEL.name, OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name})
        for (int i = popUps.panelsNo(); i > 0; --i)
            if (Panel* panel = popUps.getPanel(name))
                panel->close();
}

void GameBase::networkIsReachable()
{
    if (OfflineAlert* alert = PopUpManager::current().getPanel<OfflineAlert>())
        alert->close();
    if (Context::isUnidentified())
        return;
    Context::dispatcher().send(UserEvent::SYNCHRONIZE_WITH_SERVER);
    cancelLater(&GameBase::checkOnline);
}

void GameBase::checkOnline()
{
    if (!Context::isOnline())
        later(ONLINE_CHECK_INTERVAL, &GameBase::checkOnline);
    else
        networkIsReachable();
}
