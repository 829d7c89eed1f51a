// Measures the time from the program's start until the start screen has its buttons, for a player who has an account.
#include "Bench.h"
#include "GameBase.h"
#include "GameServer.h"
#include "app/Application.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "text/Fonts.h"

#include <chrono>
#include <ctime>
#include <filesystem>

namespace {

constexpr const char* CONTENT_FOLDER = "build/content";

using SteadyClock = std::chrono::steady_clock;

/// Runs the game until the game data and the first assets are loaded. Then the start screen shows its buttons.
struct Session : Owner {
    const SteadyClock::time_point begin = SteadyClock::now();
    SteadyClock::time_point ready;
    Application application;
    GameBase game;

    Session(const GameServer& server, const std::string& folder)
        : application({.title = "start",
                       .width = 540,
                       .height = 960,
                       .packagedFolder = CONTENT_FOLDER,
                       .writableFolder = folder,
                       .launchParameters = {{"server", server.address()}}})
    {
        Fonts::current().load(std::string(CONTENT_FOLDER) + "/assets/fonts/fonts.json");
        repeat(5ms, &Session::look);
        application.run();
    }
    void look()
    {
        if (!SetupMap::DATA_LOADED || !LoadController::ASSETS_LOADED)
            return;
        ready = SteadyClock::now();
        application.exit();
    }
};

} // namespace

int main()
{
    const std::string folder = (std::filesystem::temp_directory_path() / "kelmara-start").string();
    const GameServer server({.contentFolder = CONTENT_FOLDER});
    Session(server, folder); // the first start creates the account and downloads the game data, so it is not measured
    const std::clock_t work = std::clock();
    const Session session(server, folder);
    const std::chrono::duration<double> wall = session.ready - session.begin;
    const double cpu = static_cast<double>(std::clock() - work) / CLOCKS_PER_SEC;
    std::filesystem::remove_all(folder);
    const int isSlow = Bench::report({"start", "seconds", 1.5}, wall.count());
    return isSlow | Bench::report({"start", "seconds of all cores", 4}, cpu);
}
