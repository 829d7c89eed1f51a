#pragma once

#include "display/Container.h"
#include "vos/InitObject.h"

#include <string>
#include <vector>

/// Base of the views that fill the whole display, such as the map. A screen object is created once and can be shown
/// many times. `hide` removes everything that the screen has created since `show`: children, listeners, timers, tweens
/// and callbacks of requests.
class Screen : public Container {
public:
    ~Screen() override { _lifetimeUntilDestroyed.end(); }

    /// Derived classes call this first and then create their children.
    virtual void show(const InitObject& initObj = {});
    virtual void hide();
    /// The paths of the assets that have to be loaded before `show` is called.
    virtual std::vector<std::string> getRequiredAssets(const InitObject&) { return {}; }
    /// The paths of the assets that can be unloaded after `hide`.
    virtual std::vector<std::string> getAssetsToUnload() { return {}; }
    void dispose() override;

    bool isShow() const { return _isShown; }

protected:
    InitObject initObj;

private:
    bool _isShown = false;
    /// The lifetime of the object itself. While the screen is shown, it has another one, which `hide` ends.
    Lifetime _lifetimeUntilDestroyed;
};
