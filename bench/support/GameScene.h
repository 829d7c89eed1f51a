#pragma once

#include "Bench.h"
#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "app/Application.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "text/Fonts.h"
#include "time/Clock.h"
#include "time/Random.h"

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>

/// The whole game, on its start screen. Benchmarks set GALLIUM_NOOP, so that the graphics driver checks all calls but
/// draws nothing.
struct GameScene {
    static constexpr const char* CONTENT_FOLDER = "build/content";
    static constexpr double FRAME_SECONDS = 1 / 60.0;
    /// number of instructions that a developer's machine executes in a millisecond
    static constexpr double INSTRUCTIONS_PER_MS = 3e6;

    struct Folders {
        std::string device = (std::filesystem::temp_directory_path() / "kelmara-bench").string();
        std::string database = ":memory:";
    };
    const Folders folders;
    GameServer server{{.databaseFile = folders.database, .contentFolder = CONTENT_FOLDER}};
    Application application{{.width = 768,
                             .height = 1366,
                             .isClockHeld = true,
                             .packagedFolder = CONTENT_FOLDER,
                             .writableFolder = folders.device,
                             .launchParameters = {{"server", server.address()}}}};
    /// megabytes that the server, the graphics driver and the libraries use before the game starts
    const double initialMegabytes = usedMegabytes();
    GameBase game;
    LevelPlayer player{[this](double seconds) { application.play(seconds); }};
    Painter painter;

    GameScene() : GameScene(Folders()) { player.play(6); }
    /// Only starts the program, without playing until the start screen is ready.
    explicit GameScene(Folders where) : folders(std::move(where))
    {
        Random::current().seed(1);
        Fonts::current().load(std::string(CONTENT_FOLDER) + "/assets/fonts/fonts.json");
    }
    ~GameScene()
    {
        if (folders.database == Folders().database)
            std::filesystem::remove_all(folders.device);
    }

    /// Returns the memory that only this process uses and has written to, in megabytes.
    static double usedMegabytes()
    {
        std::ifstream file("/proc/self/smaps_rollup");
        double kilobytes = 0;
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("Private_Dirty:"))
                kilobytes = std::stod(line.substr(line.find(':') + 1));
        return kilobytes / 1024;
    }

    void showFrame()
    {
        application.play(FRAME_SECONDS);
        painter.drawFrame(std::array{Painter::Layer{Renderer::current().stage(), {0, 0, 768, 1366}}}, 768, 1366);
    }
    /// Plays frame by frame for `Bench::countWorstFrame`.
    void playFrames(double seconds, const std::string& name)
    {
        for (; seconds > 1e-6; seconds -= FRAME_SECONDS) {
            showFrame();
            Bench::recordFrame(name + ", " + std::to_string(Clock::current().seconds()) + " s");
        }
    }
};
