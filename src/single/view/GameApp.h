#pragma once

#include "controller/Context.h"
#include "display/Container.h"

#include <memory>
#include <optional>

class LoadingIndicator;
class StartScreen;

/// The root view, and the bus of the game's events. As it comes onto the stage, it makes everything else.
class GameApp : public Container {
public:
    static constexpr const char *START_SCREEN = "startScreen", *MAP_SCREEN = "mapScreen",
                                *WORLDS_SCREEN = "worldsScreen", *GAME_SCREEN = "gameScreen",
                                *LIVE_OP_MAP_SCREEN = "liveOpMapScreen";

    GameApp();
    ~GameApp() override;

    void createScreens();
    StartScreen& startScreen() const;
    /// Holds the layers of the display.
    Container& screenContainer() const { return *_screenContainer; }

    /// Frames a second and more, on and off.
    void showStats();

private:
    const Ref<Container> _screenContainer = addChild(make<Container>());
    std::unique_ptr<Context> _context;
    Ref<LoadingIndicator> _loadingIndicator;
    Ref<StartScreen> _startScreen;

    void onAddedToStage();
    void showLoading();
    void hideLoading();
    void onTexturesRestored();
};
