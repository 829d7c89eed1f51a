#include "view/GameApp.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "controller/InjectorMap.h"
#include "controller/LoadController.h"
#include "events/AppUIEvent.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "native/DeviceSettings.h"
#include "view/LoadingIndicator.h"

GameApp::GameApp()
{
    listen(*this, DisplayEvent::ADDED_TO_STAGE, &GameApp::onAddedToStage);
}

GameApp::~GameApp()
{
    endOwnership();
}

void GameApp::onAddedToStage()
{
    unlisten(*this, DisplayEvent::ADDED_TO_STAGE, &GameApp::onAddedToStage);
    _context = std::make_unique<Context>(*this, *this);
    _services = std::make_unique<InjectorMap>(*this, _screenContainer);
    listen(Renderer::current(), RendererEvent::TEXTURES_RESTORED, &GameApp::onTexturesRestored);
    listen(StorageManager::current(), StorageManager::Event::NO_ROOM, &GameApp::onNoRoom);
    DeviceSettings::current().mixWithOtherSounds();
    _loadingIndicator = make<LoadingIndicator>();
    listen(Application::current(), KeyEvent::KEY_DOWN, &GameApp::onKeyDown);
    listen(*this, ScreenEvent::LOAD_SCREEN, &GameApp::onLoadScreen);
    listen(*this, ScreenEvent::FORCED_LOADING_SHOW, &GameApp::showLoading);
    listen(*this, ScreenEvent::ON_SHOW, &GameApp::onScreenShown);
    listen(*this, ScreenEvent::FORCED_LOADING_HIDE, &GameApp::hideLoading);
}

/// The curtain takes it, as it takes all touches.
void GameApp::onKeyDown(const KeyEvent& event)
{
    if (event.code == KeyEvent::BACK && !_loadingIndicator->isUp())
        send(AppUIEvent::PRESS_BACK_BUTTON);
}

/// A second wish may overtake the first, which then never shows.
void GameApp::onLoadScreen()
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

/// What somebody does on a full device is lost with the end of the game. He is told once, as soon as alerts can show.
void GameApp::onNoRoom()
{
    if (LoadController::ASSETS_LOADED && Renderer::current().isRunning() && !std::exchange(_hasToldOfRoom, true))
        send(OpenAlertEvent::SERVER_ERROR_ALERT,
             {.initObj = {.title = "alert_fullDevice_title", .error = "alert_fullDevice_body"}});
}
