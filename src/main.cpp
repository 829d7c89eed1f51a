// Starts the game, or takes pictures of its views. "--help" lists the options.
#include "GameBase.h"
#include "Shots.h"
#include "app/Application.h"
#include "app/CommandLine.h"
#include "app/Window.h"
#include "codec/Picture.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "files/Files.h"
#include "managers/AssetsManager.h"
#include "model/AssetsMap.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "native/DebugCommands.h"
#include "services/Context.h"
#include "services/EventsMap.h"
#include "services/ScreensMap.h"
#include "text/Fonts.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <stdexcept>
#include <system_error>

namespace {

/// The game's root view on a device. Shows the start picture until the first screen is ready.
class MobileMain : public GameBase {
public:
    /// What to open as soon as the game has loaded: a panel or alert, a level, or the map of a live event.
    struct StartTarget {
        std::string view, level, event;
    };

    explicit MobileMain(StartTarget goal) : _target(std::move(goal))
    {
        showPreloading();
        // The timer starts only if there is something to open. It asks repeatedly because loading
        // is still going on when the constructor ends.
        if (!_target.view.empty() || !_target.level.empty() || !_target.event.empty())
            _openTimer = repeat(200ms, &MobileMain::openTarget);
    }

protected:
    Ref<StartPicture> createStartPicture() override
    {
        // Reads straight from the packaged folder, since this picture is shown while the assets
        // are still loading. A file that is absent or can't be decoded gives a null texture
        // instead of an error.
        const auto read = [](const std::string& name) {
            const auto file = Files::current().packagedFolder.read("assets/first/" + name);
            const auto pixels = file ? Picture::read(*file) : std::nullopt;
            return pixels ? Texture::fromPixels(*pixels) : nullptr;
        };
        return make<StartPicture>(read("startBackground.jpg"), read("startKel.png"), read("gameLogo.png"));
    }

private:
    const StartTarget _target;
    Timer _openTimer;

    // Called every 200 ms until both the assets and the setup data are there. The three targets
    // don't exclude each other: if several are given, the level is opened first, then the event,
    // and the view is requested last.
    void openTarget()
    {
        if (!LoadController::ASSETS_LOADED || !SetupMap::DATA_LOADED)
            return;
        // Stopped before anything is opened, or the same target would be opened again 200 ms
        // later.
        _openTimer.stop();
        if (!_target.level.empty())
            openLevel(std::atoi(_target.level.c_str()));
        if (!_target.event.empty())
            openEvent();
        // The assets for panels are loaded first, and the view is opened from the callback, so it
        // may appear later than a level or event given with it.
        if (!_target.view.empty())
            AssetsManager::current().loadAssets(*this, AssetsMap::getPanelAssets(),
                                                [this] { EventsMap::current().open(_target.view); });
    }

    static void openLevel(int level)
    {
        // `atoi` has turned a text that doesn't begin with a number into 0, so such input is
        // looked up as level 0.
        const LevelsModel& levels = LevelsModel::current();
        if (!levels.getLevel(level))
            throw std::invalid_argument("Unknown level: " + std::to_string(level) + ". Levels are 1 to " +
                                        std::to_string(levels.maxLevel()) + ", houses begin with " +
                                        std::to_string(LevelsModel::MIN_POI_NO + 1));
        // Set before the event is sent, so that code which reacts to the change of screen already
        // finds the map of this level.
        LevelsModel::SELECTED_MAP = levels.getMap(level);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{.level = level}});
    }

    // Compares the name with `localeName()` for regular events and with `category` for the others;
    // counters are skipped. The first match is opened, and without a match nothing happens.
    void openEvent() const
    {
        LiveOpsModel& events = LiveOpsModel::current();
        events.checkEventProgress(); // joins the event if the player has not joined it yet
        for (const Ref<LiveOpVO>& event : events.getActiveOpsByType())
            if (!event->isCounter() && _target.event == (event->isRegular() ? event->localeName() : event->category))
                return events.openEvent(event->event_id);
    }
};

// The names are also the keys with which `main` and `Shots::take` receive the values, and the
// complete set is passed to the application as launch parameters. Renaming an option here
// therefore means changing the places that look it up.
const CommandLine COMMAND_LINE{
    .purpose = "Kelmara. Use ./play to start the game together with a game server.",
    .options = {{"open", "NAME", "opens a panel or an alert as soon as the game has loaded"},
                {"level", "NUMBER", "opens a level; the first house is 30001"},
                {"event", "NAME", "opens the map of a live event: training, festival2 …"},
                {"size", "540x960", "size of the window; default: as large as fits on the screen"},
                {"do", "COMMANDS", "debug commands, separated by \";\"; \"help\" lists them"},
                {"shots", "FOLDER", "writes pictures of all views, or of the one given by --open; needs no display"},
                {"device", "NAME", "only takes pictures for this device: phone, phone-wide, tablet …"},
                {"locale", "CODE", "language of the pictures: de, tr …"},
                {"server", "ADDRESS", "address of the game server, with /api at the end"},
                {"key", "FILE", "contains the key that signs requests to the game server"},
                {"cipherKey", "TEXT", "key for encrypting the requests, for servers that need it"},
                {"statistics", "ADDRESS", "address of the statistics service"},
                {"statisticsToken", "TEXT", "the game's token for the statistics service"},
                {"site", "ADDRESS", "address of the game's website"},
                {"content", "FOLDER", "the built content"},
                {"data", "FOLDER", "where the player's progress is stored"}}};

// Called before the application is created, so a mistyped name ends the program at once, with a
// list of the valid ones, and not after loading. Names of screens are accepted only for pictures,
// because `openTarget` opens views through `EventsMap`.
void checkViewName(const std::string& view, bool isForPictures)
{
    std::vector<std::string_view> names = EventsMap::panelNames();
    if (isForPictures)
        names.insert(names.end(), Shots::SCREENS.begin(), Shots::SCREENS.end());
    if (std::ranges::find(names, view) != names.end())
        return;
    std::string all;
    for (const std::string_view name : names)
        all += "\n  " + std::string(name);
    throw std::invalid_argument("Unknown panel or alert \"" + view + "\". These exist:" + all);
}

void checkContent(const std::string& folder)
{
    // This one file stands for the whole content; nothing else in the folder is checked here.
    if (!std::filesystem::exists(folder + "/assets/mobileData.bin"))
        throw std::invalid_argument("There is no content in " + folder +
                                    ". Run ./play to build it, or give its folder with --content");
}

} // namespace

// The handlers belong to the whole function, so they also cover errors from the constructors of
// the application and the game. Both objects are already destroyed when a handler runs. The exit
// status is 1 for every error handled here.
int main(int count, char** arguments)
try {
    // The first argument is the path of the program, so it is left out.
    auto options = COMMAND_LINE.read({arguments + 1, static_cast<size_t>(count - 1)});
    if (options.contains("help")) {
        std::cout << COMMAND_LINE.help() << '\n';
        return 0;
    }
    // The option names a file. Its value is replaced here, before the options are passed on, so
    // later code receives the key and not the path.
    if (options.contains("key"))
        options["key"] = CommandLine::readSecretKey(options["key"]);
    if (options.contains("open"))
        checkViewName(options["open"], options.contains("shots"));
    // The defaults depend on where the program lies, not on the current folder. For
    // "/game/build/kelmara" the content is "/game/content" and the progress is kept in
    // "/game/build/player". `try_emplace` leaves values from the command line alone.
    const auto beside = std::filesystem::absolute(arguments[0]).parent_path();
    options.try_emplace("content", (beside.parent_path() / "content").string());
    options.try_emplace("data", (beside / "player").string());
    checkContent(options["content"]);
    // Taking pictures ends the program here, so the checks and the window below are only for
    // playing. A display is declared optional before the pictures are started.
    if (options.contains("shots")) {
        Application::allowMissingDisplay();
        return Shots::take(options) ? 0 : 1;
    }
    // Reached only without "--shots", where these two options would have no effect.
    for (const char* name : {"device", "locale"})
        if (options.contains(name))
            throw std::invalid_argument("--" + std::string(name) + " can only be used with --shots FOLDER");
    int width = 540, height = 960;
    // `sscanf` must read both numbers, so "540" alone is rejected. Without the option, the
    // defaults above are used and the window is enlarged later.
    if (options.contains("size") && (std::sscanf(options["size"].c_str(), "%dx%d", &width, &height) != 2 ||
                                     width < 100 || height < 100 || width > 10'000 || height > 10'000))
        throw std::invalid_argument("--size needs width and height in pixels, such as 540x960");

    Application application({.title = "Kelmara",
                             .width = width,
                             .height = height,
                             .packagedFolder = options["content"],
                             .writableFolder = options["data"],
                             .launchParameters = options});
    // `[]` gives an empty text if the option is absent, so no separate check is needed here or for
    // the three targets below.
    if (options["do"] == "help") {
        std::cout << DebugCommands::current().list();
        return 0;
    }
    // The commands run before the check for a display and before the game's root view exists.
    DebugCommands::current().runAll(options["do"]);
    if (!Window::current().hasDisplay()) {
        std::cerr << "No display found. Without one, ./play --shots FOLDER writes pictures of all views.\n";
        return 1;
    }
    if (!options.contains("size"))
        Window::current().enlargeToScreen();
    // Loaded before the root view is created, since its constructor already shows the start
    // picture.
    Fonts::current().load(options["content"] + "/assets/fonts/fonts.json");
    // Has to live until `run` returns. Being declared after `application`, it is destroyed before
    // it.
    const MobileMain game({options["open"], options["level"], options["event"]});
    return application.run();
} catch (const std::invalid_argument& mistake) {
    // Wrong options and unknown names arrive here, so the message alone is printed, as it already
    // tells the player what is possible.
    std::cerr << mistake.what() << '\n';
    return 1;
} catch (const std::system_error& error) { // for example a folder that can't be written to, or a full disk
    // Errors of `std::filesystem` are derived from this type and arrive here too. Exceptions of
    // unrelated types are not caught.
    std::cerr << error.what() << '\n';
    return 1;
}
