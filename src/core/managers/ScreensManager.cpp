#include "managers/ScreensManager.h"

#include "managers/LayersManager.h"
#include "tween/Tween.h"
#include "utils/LogUtil.h"

ScreensManager::ScreensManager(LayersManager& layers, EventSender& dispatcher, AssetsManager& assets, int layer)
    : _layers(layers), _dispatcher(dispatcher), _assets(assets), _screenLayerNo(layer)
{
    listen(dispatcher, ScreenEvent::CHANGE_SCREEN, &ScreensManager::changeScreen);
    listen(dispatcher, ScreenEvent::FORCED_LOADING_SHOW, &ScreensManager::onCurtainShown);
    listen(dispatcher, ScreenEvent::LOADING_HIDED, &ScreensManager::onCurtainHidden);
}

Screen* ScreensManager::getScreen(const std::string& name) const
{
    const auto screen = _screens.find(name);
    return screen == _screens.end() ? nullptr : screen->second.get();
}

void ScreensManager::changeScreen(const ScreenEvent& event)
{
    // There is no delay before the first screen, since no other screen has to be hidden.
    const double delay = _currentScreen || isCallScheduled(&ScreensManager::hideScreen) ? *CHANGE_SCREEN_DELAY : 0;
    if (_currentScreen) {
        _currentScreen->setTouchable(false); // a tap could open a panel that does not belong to the next screen
        later(delay - LOADING_DELAY_AFTER_HIDE, &ScreensManager::hideScreen, _currentScreenName);
    }
    _currentScreen = getScreen(event.screenName);
    _isChanging = _currentScreen != nullptr;
    cancelLater(&ScreensManager::loadScreen);
    _loadingCallbackOwner.reset();
    if (!_currentScreen)
        return LogUtil::log("Error: Unknown screen!");
    _currentScreenName = event.screenName;
    _currentInitObject = event.initObj;
    _dispatcher.send(ScreenEvent::LOAD_SCREEN, {_currentScreenName});
    later(delay, &ScreensManager::loadScreen);
}

/// Does nothing if the screen was never shown because another one was requested before it had loaded.
void ScreensManager::hideScreen(const std::string& name)
{
    const Ref<Screen> screen = getScreen(name);
    if (!screen || !screen->isShow())
        return;
    screen->removeFromParent();
    screen->hide();
    if (*LOADING_POLICY == LOAD_AND_UNLOAD)
        _assets.removeAssets(screen->getAssetsToUnload());
    _dispatcher.send(ScreenEvent::ON_HIDE, {name});
}

void ScreensManager::loadScreen()
{
    _loadingCallbackOwner = std::make_unique<Owner>();
    // the required assets may have changed since the last try
    _requiredAssets = _currentScreen->getRequiredAssets(_currentInitObject);
    _assets.loadAssets(
        *_loadingCallbackOwner, _requiredAssets, [this] { showScreen(); }, {},
        [this](const AssetError& error) { onLoadingError(error); });
}

/// Loads again if another player has signed in meanwhile, for whom the screen needs other assets.
void ScreensManager::showScreen()
{
    if (!_assets.areLoaded(_currentScreen->getRequiredAssets(_currentInitObject)))
        return loadScreen();
    _layers.addChild(_currentScreen, _screenLayerNo);
    _currentScreen->unflatten();
    _currentScreen->setTouchable(true);
    _currentScreen->show(_currentInitObject);
    _dispatcher.send(ScreenEvent::ON_SHOW, {_currentScreenName});
    _dispatcher.send(ScreenEvent::SCREEN_READY, {_currentScreenName});
}

/// Reports the error with a callback that tries again. The callback does nothing if the screen is being loaded by then.
void ScreensManager::onLoadingError(const AssetError& error)
{
    _loadingCallbackOwner.reset();
    const auto tryAgain = [this] {
        if (_currentScreen && !_loadingCallbackOwner && !isCallScheduled(&ScreensManager::loadScreen))
            loadScreen();
    };
    _dispatcher.send(ScreenEvent::NETWORK_ASSETS_ERROR,
                     {_currentScreenName, NetworkAssetsError{tryAgain, error, _requiredAssets}});
}
