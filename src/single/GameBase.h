#pragma once

#include "app/Renderer.h"
#include "base/Owner.h"
#include "time/Timer.h"
#include "view/components/StartPicture.h"

#include <optional>

/// What the game tells the program as a whole; sent on the window.
struct NativeStageEvent {
    static constexpr EventType<NativeStageEvent> START_APP{"startApp"}; // the start screen is up
    static constexpr EventType<NativeStageEvent> EXIT_APP{"exitApp"};
};

/// The game as a program on a device: its window, its sizes, its sleep. It makes the renderer, whose root view then
/// makes the game.
class GameBase : public Owner {
public:
    GameBase();
    ~GameBase() override;

protected:
    /// Covers the window until the start screen is up, which looks like it; none when there is none.
    virtual Ref<StartPicture> firstPicture() { return nullptr; }
    void showPreloading();

private:
    std::optional<Renderer> _renderer;
    Ref<StartPicture> _preloading;
    bool _isDisplayReady = false;
    bool _preloadingNeeded = true;
    Timer _exitTimeout, _rotationCover;

    void useDevice();
    void onResize();
    Point stageSize() const;
    static void adaptTexts(double pixels);
    void hidePreloading();
    void onStart();
    void onContextCreated();
    void startRotation();
    void endRotation();

    void onActivate();
    void onDeactivate();
    void exit();

    void onNetworkChanged();
    void closeOnlinePanels();
    void networkIsReachable();
    void checkOnline();
};
