#pragma once

#include "GameBase.h"
#include "GameServer.h"
#include "LevelPlayer.h"
#include "TestFolder.h"
#include "app/Application.h"
#include "base/Missing.h"
#include "controller/AssetsMap.h"
#include "controller/Context.h"
#include "controller/LoadController.h"
#include "controller/ScreensMap.h"
#include "controller/SetupMap.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "managers/PopUpManager.h"
#include "managers/ScreensManager.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "model/UserModel.h"
#include "native/DebugCommands.h"
#include "service/ServerClock.h"
#include "single/Setting.h"
#include "text/Fonts.h"
#include "time/Random.h"
#include "touch/Touches.h"
#include "ui/Button.h"
#include "view/GameApp.h"
#include "view/screens/StartScreen.h"

#include <atomic>
#include <gtest/gtest.h>

constexpr const char* CONTENT = "build/content";

/// The server's clock follows the game's. It is not the device's, which a player may set.
inline std::atomic<int64_t> serverTime; // seconds since 1970
inline const GameServer::Options SERVER{.content = CONTENT,
                                        .now = [] { return serverTime.load(); },
                                        .complain = [](const std::string& text) { ADD_FAILURE() << text; }};

/// The live event can always be joined.
inline GameServer::Options withEvent(const std::string& event)
{
    GameServer::Options options = SERVER;
    options.event = event;
    return options;
}

struct Device {
    int width = 540, height = 960;
    std::string key = {};  // that signs its requests
    int64_t time = 0;      // milliseconds since 1970, while the server has its own; 0 is the usual time for both
    std::string boot = {}; // names the start of the device; "" is a new one
    std::string cipherKey = {};
};

/// One run of the whole game on a device, against a server in this process. What it leaves in the folder, the next run
/// finds.
struct GameRun {
    Application application;
    int64_t clockError; // milliseconds that the device's clock is ahead, set before the game looks at it
    GameBase game;

    GameRun(const std::string& server, const TestFolder& folder, const Device& device = {})
        : application({.width = device.width,
                       .height = device.height,
                       .isHeld = true,
                       .decodesLate = true,
                       .packagedFolder = CONTENT,
                       .privateFolder = folder.path(),
                       .launchParameters = {{"server", server}, {"key", device.key}, {"cipherKey", device.cipherKey}}}),
          clockError(setClocks(device))
    {
        Random::current().seed(static_cast<uint64_t>(setting("KELMARA_SEED", 1)));
        Fonts::current().load(std::string(CONTENT) + "/assets/fonts/fonts.json");
        TutorialsModel::TUTORIALS_ENABLED = false; // this player knows the game
    }
    ~GameRun()
    {
        EXPECT_TRUE(Missing::all().empty())
            << "The content lacks these, or this way leads past their loading, as `loadPanels` tells: "
            << testing::PrintToString(Missing::all());
    }
    void play(double seconds)
    {
        tellServer(); // the device may have slept
        application.play(seconds);
        tellServer();
    }
    void tellServer() const { serverTime = (Clock::current().unixTime() - clockError) / 1000; }
    static int64_t setClocks(const Device& device)
    {
        if (device.time == 0)
            serverTime = Clock::current().unixTime() / 1000;
        else
            Clock::current().setUnixTime(device.time);
        if (!device.boot.empty())
            Clock::current().setBoot(device.boot, serverTime * 1000);
        return device.time == 0 ? 0 : device.time - serverTime * 1000;
    }
    /// The player sets the device's clock, so many milliseconds ahead of the right time.
    void setDate(int64_t error)
    {
        Clock::current().setUnixTime(Clock::current().unixTime() + error - std::exchange(clockError, error));
    }
    /// The game lies in a pocket.
    void sleep(double seconds)
    {
        application.deactivate();
        Clock::current().advance(seconds);
        play(0); // the server's clock follows
        application.activate();
    }
    /// The device keeps it asleep: nothing of it runs, for however long.
    void freeze(int64_t seconds)
    {
        application.deactivate();
        Clock::current().advance(static_cast<double>(seconds));
        serverTime = serverTime + seconds;
        application.activate();
    }
    /// What panels show that open on the map or over a level, before these have been there.
    void loadPanels()
    {
        size_t loaded = 0;
        const auto parts = {AssetsMap::getPanelAssets(), AssetsMap::getGameAssets(1)};
        for (const AssetsMap::Paths& paths : parts)
            AssetsManager::current().loadAssets(game, paths, [&loaded] { ++loaded; });
        play(1);
        ASSERT_EQ(loaded, parts.size());
    }

    /// Presses what the player sees under this name, once there was time to see it: a button's label, or the name of a
    /// view. False when there is none, or something else lies above it.
    bool tap(const std::string& name)
    {
        if (const DisplayObject* seen = find(Context::stage(), name))
            application.play(LevelPlayer::secondsToSee(seen->bounds(Context::stage()).center()));
        return tapAtOnce(name);
    }
    /// The same, in haste.
    bool tapAtOnce(const std::string& name)
    {
        const DisplayObject* seen = find(Context::stage(), name);
        if (!seen)
            return false;
        const Point place = seen->bounds(Context::stage()).center();
        const DisplayObject* hit = Context::stage().hitTest(place);
        const bool isFree = hit && hit->isInside(*seen);
        Touches::current().begin(1, place);
        application.play(0.05);
        Touches::current().end(1, place);
        application.play(0.12); // buttons don't take two taps in one moment
        return isFree;
    }
    /// Two thumbs come down together, then leave one after the other.
    void tapBoth(const std::string& one, const std::string& other)
    {
        const auto middle = [](const std::string& name) {
            const DisplayObject* seen = find(Context::stage(), name);
            return seen ? seen->bounds(Context::stage()).center() : Point();
        };
        const Point places[] = {middle(one), middle(other)};
        for (const Point place : places)
            application.play(LevelPlayer::secondsToSee(place));
        for (const int thumb : {0, 1})
            Touches::current().begin(thumb + 1, places[thumb]);
        for (const int thumb : {0, 1}) {
            application.play(0.15);
            Touches::current().end(thumb + 1, places[thumb]);
        }
        application.play(0.12);
    }
    /// The topmost one, or none.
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
    static bool sees(const std::string& name) { return find(Context::stage(), name); }

    static void command(const std::string& line) { DebugCommands::current().run(line); }
    /// The system ends the game without a word: only what is on the device by now is there at the next start.
    static void kill(std::unique_ptr<GameRun>& run, const TestFolder& folder)
    {
        const std::string kept = folder.path() + "-kept";
        std::filesystem::rename(folder.path(), kept);
        run.reset();
        std::filesystem::remove_all(folder.path());
        std::filesystem::rename(kept, folder.path());
    }
    /// Gives or takes as much as it needs.
    static void setCoins(int coins)
    {
        UserModel& user = UserModel::current();
        const int more = coins - user.coins();
        if (more < 0)
            user.pay(-more);
        else
            user.credit({.coins = more});
    }
    /// Leaves the player so many lives.
    static void loseLives(int left = 0)
    {
        LivesModel& lives = LivesModel::current();
        for (int surplus = lives.fullLives() - left; surplus > 0; --surplus)
            lives.removeLife(1, false, 0, 0);
        EXPECT_EQ(lives.fullLives(), left) << "some lives were not taken";
    }
    static std::string user() { return UserModel::current().userId(); }
    static std::string screen() { return ScreensManager::current().currentScreenName(); }
};

/// A game that has come to its start screen.
struct GameTest : testing::Test {
    TestFolder folder;
    GameServer server;
    std::unique_ptr<GameRun> run;
    bool isTaught = false;  // tutorials show
    int64_t clockError = 0; // milliseconds that the device's clock is ahead

    explicit GameTest(const GameServer::Options& options = SERVER) : server(options) {}

    void SetUp() override { start(); }
    /// Time goes on between two starts.
    void start()
    {
        run.reset();
        const int64_t now = std::exchange(_hasStarted, true) ? serverTime * 1000 + clockError : 0;
        run = std::make_unique<GameRun>(server.address(), folder, Device{.time = now});
        TutorialsModel::TUTORIALS_ENABLED = isTaught;
        run->play(6);
    }
    void kill() { GameRun::kill(run, folder); }
    /// Some players do so to get more lives: by days, by a year, back again.
    void setDate(int choice)
    {
        constexpr int64_t DAY = 86'400'000, ERRORS[] = {0, -366 * DAY, -DAY, DAY, 365 * DAY};
        clockError = ERRORS[static_cast<size_t>(choice) % std::size(ERRORS)];
        if (run)
            run->setDate(clockError);
    }
    Value stored() const { return server.player(GameRun::user()); }

private:
    bool _hasStarted = false;
};
