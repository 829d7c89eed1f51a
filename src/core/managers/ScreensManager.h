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

/// What the bus says when a screen's assets could not be loaded.
struct NetworkAssetsError {
    std::function<void()> callback; // tries again
    AssetError data;
    std::vector<std::string> requiredAssets;
};

/// Shows one screen at a time. Whoever wants another sends `ScreenEvent::CHANGE_SCREEN`: the old one goes, what the new
/// one needs is loaded, and it is shown.
class ScreensManager : public Owner, public Current<ScreensManager> {
public:
    static constexpr const char* ONE_TIME_LOADING = "oneTimeLoading";
    static constexpr const char* LAZY_LOADING = "lazyLoading";
    static constexpr const char* LOAD_AND_UNLOAD = "loadAndUnload"; // a hidden screen's assets go

    inline static Static<std::string> LOADING_POLICY{LAZY_LOADING};
    inline static Static<double> CHANGE_SCREEN_DELAY{0.7}; // seconds from the wish to the loading

    ScreensManager(LayersManager& layers, EventSender& dispatcher, AssetsManager& assets, int layer = 0);

    void registerScreen(const std::string& name, Ref<Screen> screen) { _screens[name] = std::move(screen); }
    Screen* getScreen(const std::string& name) const;
    bool hasScreen(const std::string& name) const { return _screens.contains(name); }
    /// The one that was asked for last; none if that was unknown.
    Screen* currentScreen() const { return _currentScreen; }
    const std::string& currentScreenName() const { return _currentScreenName; }
    /// From the wish until the curtain is gone, which also comes up alone, as for a story. What would open by itself
    /// meanwhile would lie over the new one, or be heard and not be seen to come.
    bool isChanging() const { return _isChanging; }
    /// The current screen if it is of this class, or none.
    template <class S>
    static S* shown()
    {
        return exists() ? dynamic_cast<S*>(current()._currentScreen) : nullptr;
    }

private:
    static constexpr double HIDE_BEFORE = 0.2; // seconds before the loading begins

    LayersManager& _layers;
    EventSender& _dispatcher;
    AssetsManager& _assets;
    const int _layer;
    std::map<std::string, Ref<Screen>> _screens;
    Screen* _currentScreen = nullptr;
    std::string _currentScreenName;
    bool _isChanging = false;
    InitObject _currentInit;
    std::vector<std::string> _requiredAssets;
    std::unique_ptr<Owner> _loading; // of the current screen; another wish ends it

    void changeScreen(const ScreenEvent& event);
    void hideScreen(const std::string& name);
    void loadScreen();
    void showScreen();
    void onCovered() { _isChanging = true; }
    void onSeen() { _isChanging = false; }
    void onLoadingError(const AssetError& error);
};
