#pragma once

#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "TestFolder.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "controller/LoadController.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/AssetsMap.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "native/DebugCommands.h"
#include "service/ServerClock.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "single/Setting.h"
#include "text/Fonts.h"
#include "time/Random.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "view/GameApp.h"
#include "view/screens/StartScreen.h"

#include <atomic>
#include <gtest/gtest.h>

/// The built content with the prices, times and rewards of `tables.json`, which `TestContent.cpp` makes.
constexpr const char* CONTENT_FOLDER = "build/test-content";

/// The test server's clock. It advances together with the game's time, but does not depend on the device's clock, which
/// a player may change.
inline std::atomic<int64_t> serverTime; // seconds since 1970
inline const GameServer::Options SERVER_OPTIONS{
    .contentFolder = CONTENT_FOLDER,
    .now = [] { return serverTime.load(); },
    .reportProblem = [](const std::string& text) { ADD_FAILURE() << text; }};

/// Options of a server on which this live event can be joined at any time.
inline GameServer::Options optionsWithEvent(const std::string& event)
{
    GameServer::Options options = SERVER_OPTIONS;
    options.event = event;
    return options;
}

struct Device {
    int width = 540, height = 960;
    std::string signingKey = {}; // signs the requests to the server; "" if the server has no key
    /// The device's clock, in milliseconds since 1970. 0 sets the clocks of device and server to the default time.
    int64_t time = 0;
    std::string bootId = {}; // id of the device's last boot; "" for a new one
    std::string cipherKey = {};
};

/// A run of the whole game on a simulated device, with a server in this process. The folder holds the device's files,
/// so the next run in the same folder continues with them.
struct GameRun {
    Application application;
    int64_t clockErrorMs; // milliseconds by which the device's clock is ahead; set first, since `game` reads the clock
    GameBase game;

    GameRun(const std::string& server, const TestFolder& folder, const Device& device = {})
        : application(
              {.width = device.width,
               .height = device.height,
               .isClockHeld = true,
               .decodesPicturesOnDemand = true,
               .packagedFolder = CONTENT_FOLDER,
               .writableFolder = folder.path(),
               .launchParameters = {{"server", server}, {"key", device.signingKey}, {"cipherKey", device.cipherKey}}}),
          clockErrorMs(setClocks(device))
    {
        Random::current().seed(static_cast<uint64_t>(numberFromEnvironment("KELMARA_SEED", 1)));
        Fonts::current().load(std::string(CONTENT_FOLDER) + "/assets/fonts/fonts.json");
        TutorialsModel::TUTORIALS_ENABLED = false; // tests of tutorials turn them on again
    }
    ~GameRun()
    {
        EXPECT_TRUE(Missing::all().empty()) << "These assets are not in the content, or the test has opened a view "
                                               "before its assets were loaded (see `loadPanelAssets`): "
                                            << testing::PrintToString(Missing::all());
    }
    void play(double seconds)
    {
        syncServerTime(); // time may have passed since the last call
        application.play(seconds);
        syncServerTime();
    }
    void syncServerTime() const { serverTime = (Clock::current().unixTime() - clockErrorMs) / 1000; }
    static int64_t setClocks(const Device& device)
    {
        if (device.time == 0)
            serverTime = Clock::current().unixTime() / 1000;
        else
            Clock::current().setUnixTime(device.time);
        if (!device.bootId.empty())
            Clock::current().setBootId(device.bootId, serverTime * 1000);
        return device.time == 0 ? 0 : device.time - serverTime * 1000;
    }
    /// Changes the device's clock, as a player can do. It is then ahead of the correct time by `error` milliseconds.
    void setClockError(int64_t error)
    {
        Clock::current().setUnixTime(Clock::current().unixTime() + error - std::exchange(clockErrorMs, error));
    }
    /// The game is in the background for so long. Requests that were sent before are still answered.
    void stayInBackground(double seconds)
    {
        application.deactivate();
        Clock::current().advance(seconds);
        play(0); // lets requests finish and advances the server's clock
        application.activate();
    }
    /// The device suspends the game for so long: nothing of it runs, and no request is answered.
    void suspend(int64_t seconds)
    {
        application.deactivate();
        Clock::current().advance(static_cast<double>(seconds));
        serverTime = serverTime + seconds;
        application.activate();
    }
    /// Loads the assets that the game otherwise loads with the map and with a level. Tests that open panels without
    /// these screens call this first.
    void loadPanelAssets()
    {
        size_t loaded = 0;
        const auto assetGroups = {AssetsMap::getPanelAssets(), AssetsMap::getGameAssets(1)};
        for (const AssetsMap::Paths& paths : assetGroups)
            AssetsManager::current().loadAssets(game, paths, [&loaded] { ++loaded; });
        play(1);
        ASSERT_EQ(loaded, assetGroups.size());
    }

    /// Taps the topmost visible view with this name, or the button with this label, after the time that a player needs
    /// to notice it. False if there is none or if another view covers it.
    bool tap(const std::string& name)
    {
        if (const DisplayObject* view = find(Context::stage(), name))
            application.play(LevelPlayer::secondsUntilTappable(view->bounds(Context::stage()).center()));
        return tapImmediately(name);
    }
    /// As `tap`, but without the time that a player needs to notice the view.
    bool tapImmediately(const std::string& name)
    {
        const DisplayObject* seen = find(Context::stage(), name);
        if (!seen)
            return false;
        const Point place = seen->bounds(Context::stage()).center();
        const DisplayObject* hit = Context::stage().hitTest(place);
        const bool isFree = hit && hit->isDescendantOf(*seen);
        Touches::current().begin(1, place);
        application.play(0.05);
        Touches::current().end(1, place);
        application.play(0.12); // a button ignores a tap that comes too soon after the last one
        return isFree;
    }
    /// Two fingers press both at the same time and are lifted one after the other.
    void tapBoth(const std::string& one, const std::string& other)
    {
        const auto middle = [](const std::string& name) {
            const DisplayObject* seen = find(Context::stage(), name);
            return seen ? seen->bounds(Context::stage()).center() : Point();
        };
        const Point places[] = {middle(one), middle(other)};
        for (const Point place : places)
            application.play(LevelPlayer::secondsUntilTappable(place));
        for (const int thumb : {0, 1})
            Touches::current().begin(thumb + 1, places[thumb]);
        for (const int thumb : {0, 1}) {
            application.play(0.15);
            Touches::current().end(thumb + 1, places[thumb]);
        }
        application.play(0.12);
    }
    /// The topmost visible view in `view` that has this name or button label, or null.
    static const DisplayObject* find(const DisplayObject& view, const std::string& name)
    {
        if (!view.isVisible() || view.alpha() == 0)
            return nullptr;
        const auto* button = dynamic_cast<const Button*>(&view);
        if (view.name == name || (button && button->label() == name))
            return &view;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (size_t i = container->childCount(); i-- > 0;)
                if (const DisplayObject* found = find(*container->childAt(i), name))
                    return found;
        return nullptr;
    }
    static bool isOnScreen(const std::string& name) { return find(Context::stage(), name); }

    static void command(const std::string& line) { DebugCommands::current().run(line); }
    /// Ends the game as when the system kills it: the next start only finds what was written to files before.
    static void kill(std::unique_ptr<GameRun>& run, const TestFolder& folder)
    {
        const std::string keptFolder = folder.path() + "-kept";
        std::filesystem::rename(folder.path(), keptFolder);
        run.reset();
        std::filesystem::remove_all(folder.path());
        std::filesystem::rename(keptFolder, folder.path());
    }
    static void setCoins(int coins)
    {
        UserModel& user = UserModel::current();
        const int difference = coins - user.coins();
        if (difference < 0)
            user.pay(-difference);
        else
            user.credit({.coins = difference});
    }
    static void reduceLivesTo(int left = 0)
    {
        LivesModel& lives = LivesModel::current();
        for (int surplus = lives.fullLives() - left; surplus > 0; --surplus)
            lives.removeLife(1, false, 0, 0);
        EXPECT_EQ(lives.fullLives(), left) << "some lives were not taken";
    }
    static std::string userId() { return UserModel::current().userId(); }
    static std::string screenName() { return ScreensManager::current().currentScreenName(); }
};

/// Starts a server and the game, and waits until the start screen is open.
struct GameTest : testing::Test {
    TestFolder folder;
    GameServer server;
    std::unique_ptr<GameRun> run;
    bool showsTutorials = false; // whether tutorials are on; takes effect in `start`
    int64_t clockErrorMs = 0;    // milliseconds by which the device's clock is ahead

    explicit GameTest(const GameServer::Options& options = SERVER_OPTIONS) : server(options) {}

    void SetUp() override { start(); }
    /// Starts the game, or restarts it. The clocks continue in a restart.
    void start()
    {
        run.reset();
        const int64_t now = std::exchange(_hasStarted, true) ? serverTime * 1000 + clockErrorMs : 0;
        run = std::make_unique<GameRun>(server.address(), folder, Device{.time = now});
        TutorialsModel::TUTORIALS_ENABLED = showsTutorials;
        run->play(6);
    }
    void kill() { GameRun::kill(run, folder); }
    /// Sets the device's clock ahead or back by a day or a year, or corrects it. Some players do so to get more lives.
    void changeDeviceClock(int choice)
    {
        constexpr int64_t DAY_MS = 86'400'000, ERRORS[] = {0, -366 * DAY_MS, -DAY_MS, DAY_MS, 365 * DAY_MS};
        clockErrorMs = ERRORS[static_cast<size_t>(choice) % std::size(ERRORS)];
        if (run)
            run->setClockError(clockErrorMs);
    }
    Value storedRecord() const { return server.playerRecord(GameRun::userId()); }

private:
    bool _hasStarted = false;
};
