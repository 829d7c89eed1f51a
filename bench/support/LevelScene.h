#pragma once

#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "app/Application.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "model/LevelsModel.h"
#include "text/Fonts.h"
#include "time/Random.h"
#include "view/game/Board.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>

/// The whole game, in play on its fullest board. What it draws goes as far as the graphics driver, which drops it.
struct LevelScene {
    static constexpr const char* CONTENT = "build/content";
    static constexpr double FRAME = 1 / 60.0;
    /// Instructions that a developer's machine does in a millisecond.
    static constexpr double MILLISECOND = 3e6;

    const std::string folder = (std::filesystem::temp_directory_path() / "kelmara-level").string();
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

    LevelScene()
    {
        Random::current().seed(1);
        Fonts::current().load(std::string(CONTENT) + "/assets/fonts/fonts.json");
        player.play(6);
        const auto& levels = LevelsModel::current().levels();
        const auto fullest = std::ranges::max_element(levels, {}, [](const auto& entry) {
            return entry.second.mode == LevelVO::NORMAL ? entry.second.totalTiles() : 0;
        });
        if (!player.openLevel(fullest->first))
            std::abort();
        player.play(1);
    }
    ~LevelScene() { std::filesystem::remove_all(folder); }

    void frame()
    {
        application.play(FRAME);
        painter.show(std::array{Painter::Layer{Renderer::current().stage(), {0, 0, 768, 1366}}}, 768, 1366);
    }
};
