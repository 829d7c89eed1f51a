#include "view/GameApp.h"

#include "app/Renderer.h"
#include "events/ScreenEvent.h"
#include "managers/ScreensManager.h"
#include "native/DeviceSettings.h"
#include "view/LoadingIndicator.h"
#include "view/screens/LiveOpMapScreen.h"
#include "view/screens/MapScreen.h"
#include "view/screens/StartScreen.h"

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
    _context = std::make_unique<Context>(*this);
    listen(Renderer::current(), RendererEvent::TEXTURES_RESTORED, &GameApp::onTexturesRestored);
    DeviceSettings::current().mixWithOtherSounds();
    _loadingIndicator = make<LoadingIndicator>();
    listen(*this, ScreenEvent::LOAD_SCREEN, &GameApp::showLoading);
    listen(*this, ScreenEvent::FORCED_LOADING_SHOW, &GameApp::showLoading);
    listen(*this, ScreenEvent::ON_SHOW, &GameApp::hideLoading);
    listen(*this, ScreenEvent::FORCED_LOADING_HIDE, &GameApp::hideLoading);
}

void GameApp::showLoading()
{
    _loadingIndicator->show();
}

void GameApp::hideLoading()
{
    _loadingIndicator->hide();
}

void GameApp::createScreens()
{
    _startScreen = make<StartScreen>();
    ScreensManager& screens = ScreensManager::current();
    screens.registerScreen(START_SCREEN, _startScreen);
    screens.registerScreen(MAP_SCREEN, make<MapScreen>());
    for (const char* name : {WORLDS_SCREEN, GAME_SCREEN})
        screens.registerScreen(name, make<PlainScreen>(name));
    screens.registerScreen(LIVE_OP_MAP_SCREEN, make<LiveOpMapScreen>());
}

StartScreen& GameApp::startScreen() const
{
    return *_startScreen;
}

void GameApp::showStats()
{
    constexpr double SCALE = 1.5;
    Renderer& renderer = Renderer::current();
    renderer.showStatistics(!renderer.showsStatistics(), SCALE);
}

void GameApp::onTexturesRestored()
{
    send(ScreenEvent::RESIZE);
    send(ScreenEvent::TEXTURES_RESTORED);
    setVisible(true);
}
