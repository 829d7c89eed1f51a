#pragma once

#include "app/Renderer.h"
#include "base/Owner.h"
#include "time/Timer.h"
#include "view/components/StartPicture.h"

#include <optional>

/// Connects the game to the device: window size, rotation, network, and the time in the background. Creates the
/// renderer, whose root view `GameApp` creates everything else.
class GameBase : public Owner {
public:
    GameBase();
    ~GameBase() override;

protected:
    /// Creates the picture that covers the window until the start screen is visible. Returns null if the game has none.
    virtual Ref<StartPicture> createStartPicture() { return nullptr; }
    void showPreloading();

private:
    std::optional<Renderer> _renderer;
    Ref<StartPicture> _preloading;
    bool _hasRenderContext = false;
    bool _preloadingNeeded = true;
    Timer _exitTimeout, _deviceRotationTimer;

    void initDevice();
    void onResize();
    Point stageSize() const;
    static void adaptTextStylesToResolution(double pixels);
    void hidePreloading();
    void onStart();
    void onRenderContextCreated();
    void startRotation();
    void endRotation();

    void onActivate();
    void onDeactivate();
    void exit();

    void onNetworkChanged();
    void closePanelsNeedingNetwork();
    void networkIsReachable();
    void checkOnline();
};
