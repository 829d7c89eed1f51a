#pragma once

#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "app/Application.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "text/Fonts.h"
#include "time/Random.h"

#include <array>
#include <cstdlib>
#include <filesystem>

/// The whole game, come to its start screen. What it draws goes as far as the graphics driver, which drops it.
struct GameScene {
    static constexpr const char* CONTENT = "build/content";
    static constexpr double FRAME = 1 / 60.0;
    /// Instructions that a developer's machine does in a millisecond.
    static constexpr double MILLISECOND = 3e6;

    const std::string folder = (std::filesystem::temp_directory_path() / "kelmara-bench").string();
    GameServer server{{.content = CONTENT}};
    Application application{{.width = 768,
                             .height = 1366,
                             .isHeld = true,
                             .packagedFolder = CONTENT,
                             .privateFolder = folder,
                             .launchParameters = {{"server", server.address()}}}};
    GameBase game;
    LevelPlayer player{[this](double seconds) { application.play(seconds); }};
    Painter painter;

    GameScene()
    {
        Random::current().seed(1);
        Fonts::current().load(std::string(CONTENT) + "/assets/fonts/fonts.json");
        player.play(6);
    }
    ~GameScene() { std::filesystem::remove_all(folder); }

    void frame()
    {
        application.play(FRAME);
        painter.show(std::array{Painter::Layer{Renderer::current().stage(), {0, 0, 768, 1366}}}, 768, 1366);
    }
};
