#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "events/ScreenEvent.h"
#include "managers/AssetsManager.h"
#include "ui/Screen.h"

#include <map>
#include <memory>
#include <string>

class LayersManager;

/// The parameters of `ScreenEvent::NETWORK_ASSETS_ERROR`: the assets of a screen could not be loaded.
struct NetworkAssetsError {
    std::function<void()> callback; // loads the assets again
    AssetError data;                // what went wrong
    std::vector<std::string> requiredAssets;
};

/// Shows one screen at a time. `ScreenEvent::CHANGE_SCREEN` requests another one: the manager hides the old screen,
/// loads the assets of the new one and shows it.
class ScreensManager : public Owner, public Current<ScreensManager> {
public:
    static constexpr const char* ONE_TIME_LOADING = "oneTimeLoading";
    static constexpr const char* LAZY_LOADING = "lazyLoading";
    static constexpr const char* LOAD_AND_UNLOAD = "loadAndUnload"; // unloads the assets of hidden screens

    inline static Static<std::string> LOADING_POLICY{LAZY_LOADING};
    inline static Static<double> CHANGE_SCREEN_DELAY{0.7}; // seconds from the request to the loading

    ScreensManager(LayersManager& layers, EventSender& dispatcher, AssetsManager& assets, int layer = 0);

    void registerScreen(const std::string& name, Ref<Screen> screen) { _screens[name] = std::move(screen); }
    Screen* getScreen(const std::string& name) const;
    bool hasScreen(const std::string& name) const { return _screens.contains(name); }
    /// The screen that was requested last, even if it is not shown yet; null if there is no such screen.
    Screen* currentScreen() const { return _currentScreen; }
    const std::string& currentScreenName() const { return _currentScreenName; }
    /// Whether the screen is changing, from the request until the loading curtain is gone. Also true when the curtain
    /// covers something else, such as the start of a story. Panels that open by themselves have to wait meanwhile: they
    /// would open behind the curtain, or for the wrong screen.
    bool isChanging() const { return _isChanging; }
    /// The current screen if it is of this class, otherwise null.
    template <class S>
    static S* currentScreenAs()
    {
        return exists() ? dynamic_cast<S*>(current()._currentScreen) : nullptr;
    }

private:
    static constexpr double LOADING_DELAY_AFTER_HIDE = 0.2; // seconds from hiding the old screen to loading the new one

    LayersManager& _layers;
    EventSender& _dispatcher;
    AssetsManager& _assets;
    const int _screenLayerNo;
    std::map<std::string, Ref<Screen>> _screens;
    Screen* _currentScreen = nullptr;
    std::string _currentScreenName;
    bool _isChanging = false;
    InitObject _currentInitObject;
    std::vector<std::string> _requiredAssets;
    std::unique_ptr<Owner>
        _loadingCallbackOwner; // owns the callbacks of the loading; deleted when another screen is requested

    void changeScreen(const ScreenEvent& event);
    void hideScreen(const std::string& name);
    void loadScreen();
    void showScreen();
    void onCurtainShown() { _isChanging = true; }
    void onCurtainHidden() { _isChanging = false; }
    void onLoadingError(const AssetError& error);
};
