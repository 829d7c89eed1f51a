#include "view/GameApp.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "controller/InjectorMap.h"
#include "controller/SetupMap.h"
#include "events/AppUIEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "native/DebugCommands.h"
#include "native/DeviceSettings.h"
#include "utils/AlignUtil.h"
#include "view/LoadingIndicator.h"
#include "view/game/elements/CometTail.h"

GameApp::GameApp()
{
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &GameApp::onAddedToStage);
}

GameApp::~GameApp()
{
    removeCallbacks();
}

void GameApp::onAddedToStage()
{
    unlisten(*this, DisplayEvent::ADDED_TO_STAGE, &GameApp::onAddedToStage);
    _context = std::make_unique<Context>(*this, *this);
    _services = std::make_unique<InjectorMap>(*this, _screenContainer);
    _cometTail = std::make_unique<CometTail>();
    listen(Renderer::current(), RendererEvent::TEXTURES_RESTORED, &GameApp::onTexturesRestored);
    listen(StorageManager::current(), StorageManager::Event::WRITE_FAILED, &GameApp::onStorageFull);
    DeviceSettings::current().mixWithOtherSounds();
    _loadingIndicator = make<LoadingIndicator>();
    listen(Application::current(), KeyEvent::KEY_DOWN, &GameApp::onKeyDown);
    listen(*this, ScreenEvent::RESIZE, &GameApp::positionVersionText);
    listen(*this, ScreenEvent::LOAD_SCREEN, &GameApp::onScreenLoadRequested);
    listen(*this, ScreenEvent::FORCED_LOADING_SHOW, &GameApp::showLoading);
    listen(*this, ScreenEvent::ON_SHOW, &GameApp::onScreenShown);
    listen(*this, ScreenEvent::FORCED_LOADING_HIDE, &GameApp::hideLoading);
}

/// The back key does nothing while the loading curtain is visible. Keys with Ctrl and Shift are for testers.
void GameApp::onKeyDown(const KeyEvent& event)
{
    if (event.code == KeyEvent::BACK && !_loadingIndicator->isCoveringScreen())
        send(AppUIEvent::PRESS_BACK_BUTTON);
    else if (event.isCtrlShiftPressed)
        runTesterCommand(event.code);
}

/// Ctrl+Shift+S shows the frames per second, Ctrl+Shift+V the version, and Ctrl+Shift+X simulates the loss of all
/// textures.
void GameApp::runTesterCommand(int key)
{
    if (key == 's')
        SetupMap::showStats();
    else if (key == 'v')
        toggleVersionText();
    else if (key == 'x' && SetupMap::DEBUG)
        DebugCommands::current().run("context");
}

void GameApp::toggleVersionText()
{
    if (_txtVersion)
        return std::exchange(_txtVersion, nullptr)->dispose();
    _txtVersion = addChild(make<TextField>(380, 50, std::string(SetupMap::VERSION) + "\n" + *SetupMap::DATA_VERSION));
    _txtVersion->setFont("Verdana");
    _txtVersion->setColor(0xFFFFFF);
    _txtVersion->setAlign(TextField::Align::RIGHT);
    _txtVersion->setVerticalAlign(TextField::VerticalAlign::TOP);
    _txtVersion->setEffects({TextEffect::glow(0, 1, 2, 10)}); // keeps the text readable on any background
    _txtVersion->setTouchable(false);
    positionVersionText();
}

void GameApp::positionVersionText()
{
    if (_txtVersion)
        _txtVersion->setX(AlignUtil::STAGE_WIDTH - _txtVersion->width());
}

/// If another screen is requested before the first one has loaded, the first is never shown. So the curtain is
/// requested only once.
void GameApp::onScreenLoadRequested()
{
    if (!std::exchange(_isScreenLoading, true))
        showLoading();
}

void GameApp::onScreenShown()
{
    if (std::exchange(_isScreenLoading, false))
        hideLoading();
}

void GameApp::showLoading()
{
    _loadingIndicator->show();
}

void GameApp::hideLoading()
{
    _loadingIndicator->hide();
}

void GameApp::onTexturesRestored()
{
    send(ScreenEvent::RESIZE);
    send(ScreenEvent::TEXTURES_RESTORED);
    setVisible(true);
}

/// Warns the player once that his progress can't be stored because the device has no free space. Does nothing until the
/// game data is loaded, which has the alert's texts and layout; the storage then reports the failure again.
void GameApp::onStorageFull()
{
    if (SetupMap::DATA_LOADED && Renderer::current().isRunning() && !std::exchange(_wasStorageAlertShown, true))
        send(OpenAlertEvent::SERVER_ERROR_ALERT,
             {.initObj = {.title = "alert_fullDevice_title", .error = "alert_fullDevice_body"}});
}
