// The game.
//   kelmara [--server ADDRESS] [--content FOLDER] [--data FOLDER] [--size WIDTHxHEIGHT] [--open NAME] [--level NUMBER]
//   kelmara --shots FOLDER [--open NAME]     pictures of all views, or of one, without a display
#include "GameBase.h"
#include "Shots.h"
#include "app/Application.h"
#include "codec/Picture.h"
#include "controller/AssetsMap.h"
#include "controller/Context.h"
#include "controller/EventsMap.h"
#include "controller/LoadController.h"
#include "controller/ScreensMap.h"
#include "controller/SetupMap.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "files/Files.h"
#include "managers/AssetsManager.h"
#include "text/Fonts.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <map>
#include <span>

namespace {

/// The game on a device, behind its first picture until it has something to show.
class MobileMain : public GameBase {
public:
    MobileMain(std::string toOpen, int level) : _toOpen(std::move(toOpen)), _level(level)
    {
        showPreloading();
        if (!_toOpen.empty() || _level != 0)
            _opening = repeat(200ms, &MobileMain::open);
    }

protected:
    Ref<Texture> splash() override
    {
        const auto file = Files::current().packaged.read("assets/SplashScreen.jpg");
        const auto pixels = file ? Picture::read(*file) : std::nullopt;
        return pixels ? Texture::fromPixels(*pixels) : nullptr;
    }

private:
    // What to look at, once the game has loaded: a panel or an alert, or a level.
    const std::string _toOpen;
    const int _level;
    Timer _opening;

    void open()
    {
        if (!LoadController::ASSETS_LOADED || !SetupMap::DATA_LOADED)
            return;
        _opening.stop();
        if (_level != 0)
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                       {ScreensMap::GAME_SCREEN, GameInit{.level = _level}});
        if (!_toOpen.empty())
            AssetsManager::current().loadAssets(*this, AssetsMap::getPanelAssets(),
                                                [this] { EventsMap::current().open(_toOpen); });
    }
};

/// "--size 768x1366" becomes size: "768x1366".
std::map<std::string, std::string> readOptions(std::span<char*> words)
{
    std::map<std::string, std::string> options;
    for (size_t i = 0; i + 1 < words.size(); i += 2)
        options[std::string(words[i]).substr(std::string(words[i]).starts_with("--") ? 2 : 0)] = words[i + 1];
    return options;
}

} // namespace

int main(int count, char** arguments)
{
    auto options = readOptions(std::span(arguments + 1, static_cast<size_t>(count - 1)));
    const auto beside = std::filesystem::absolute(arguments[0]).parent_path();
    options.try_emplace("content", (beside.parent_path() / "content").string());
    options.try_emplace("data", (beside / "player").string());
    if (options.contains("shots")) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        setenv("SDL_AUDIODRIVER", "dummy", 0);
        return Shots::take(options) ? 0 : 1;
    }
    int width = 540, height = 960;
    if (options.contains("size"))
        std::sscanf(options["size"].c_str(), "%dx%d", &width, &height);

    Application application({.title = "Kelmara",
                             .width = width,
                             .height = height,
                             .packagedFolder = options["content"],
                             .privateFolder = options["data"],
                             .launchParameters = options});
    if (!Window::current().isSeen()) {
        std::cerr << "There is no display here. Pictures of all views: ./play --shots FOLDER\n";
        return 1;
    }
    Fonts::current().load(options["content"] + "/assets/fonts/fonts.json");
    const MobileMain game(options["open"], std::atoi(options["level"].c_str()));
    return application.run();
}
