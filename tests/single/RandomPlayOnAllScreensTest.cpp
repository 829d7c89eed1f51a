// A player taps at random on all screens: on the maps, in levels, events, the store and endless levels. It must always
// be possible to go on with the game.
#include "CurtainFaults.h"
#include "Interruptions.h"
#include "LevelMonitor.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "ShippedTables.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "controller/CheatController.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/UncheckedPurchases.h"
#include "net/Http.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/MapContents.h"
#include "single/OtherDevice.h"
#include "single/PlayerSummary.h"
#include "single/Setting.h"
#include "time/Random.h"
#include "ui/Panel.h"
#include "ui/TouchSheet.h"
#include "view/game/Game.h"
#include "view/map/Map.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

struct PlayerCase {
    const char* name;
    int level;                          // last level that was won
    const char* event;                  // live event that runs besides the merchant's
    int releasedLevels = 0;             // number of released levels; 0 for all
    const char* network = "network on"; // debug command for the usual network
    bool hasFriend = false;             // a friend plays at the same time
};
constexpr PlayerCase PLAYERS[] = {{"a_beginner", 0, ""},
                                  {"on_the_road", 25, "festival1", 0, "network on", true},
                                  {"on_a_journey", 45, "training", 0, "network slow 3"},
                                  {"a_veteran", 1340, "cave_reset"},
                                  {"at_the_end_of_the_road", 20, "", 20}};

Value tablesWithLevels(int released)
{
    return *Json::read(R"({"CONFIG": {"LEVELS_BATCHING": {"maxLevel": )" + std::to_string(released) + "}}}");
}

GameServer::Options serverOptionsFor(const PlayerCase& life)
{
    GameServer::Options options = SERVER_OPTIONS;
    options.event = life.event;
    if (life.releasedLevels > 0)
        options.tableChanges = tablesWithLevels(life.releasedLevels);
    return options;
}

/// KELMARA_SEED=7 plays with other random numbers, KELMARA_TURNS=500 plays longer. The same seed always plays the same.
struct RandomPlayOnAllScreensTest : GameTest, Owner, testing::WithParamInterface<PlayerCase> {
    const unsigned seed = static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 2));
    Interruptions interruptions{[this](double seconds) { run->play(seconds); }, seed, 20};
    LevelPlayer player{[this](double seconds) { interruptions.play(seconds); }};
    RandomPlayer random{player, seed};
    std::unique_ptr<LevelMonitor> monitor;
    const OtherDevice ada{server, "ada"};
    int adasLevel = 0; // last level that the player's friend Ada has won
    int deviceStarts = 1;
    std::string lastNetwork; // the last debug command for the network
    int releasedLevels = GetParam().releasedLevels, releaseCount = 0;
    bool hasTablet = false, wasAccountDeleted = false;

    RandomPlayOnAllScreensTest() : GameTest(serverOptionsFor(GetParam())) { showsTutorials = GetParam().level == 0; }

    void SetUp() override
    {
        serverTime = 0; // the default time
        begin();
        if (GetParam().hasFriend) {
            server.createPlayer(ada.friendId);
            CallsMap::current().loginUser();
            run->play(4);
        }
        const int won = GetParam().level;
        if (won == 0)
            return;
        for (int level = 1; level <= won; ++level)
            CallsMap::current().saveUserData({.levelNo = level,
                                              .score = level == won ? CheatController::CHEAT_SCORE : 5000,
                                              .stars = 1 + level % 3});
        run->play(20);
        begin();
        run->play(3);
        ASSERT_EQ(UserModel::current().maxCompletedLevel(), won);
        if (GetParam().releasedLevels > 0)
            ASSERT_EQ(UserModel::lastReleasedLevel(), GetParam().releasedLevels);
    }
    void begin()
    {
        monitor.reset();
        run.reset();
        run = std::make_unique<GameRun>(
            server.address(), folder,
            Device{.time = serverTime * 1000 + clockErrorMs, .bootId = std::to_string(deviceStarts)});
        run->command(lastNetwork = GetParam().network);
        TutorialsModel::TUTORIALS_ENABLED = showsTutorials;
        Random::current().seed(seed);
        run->play(6);
        listen(Context::dispatcher(), GameEvent::START_GAME, &RandomPlayOnAllScreensTest::limitCoins);
        listen(Context::dispatcher(), PanelEvent::PANEL_OPENED, &RandomPlayOnAllScreensTest::onPanel);
        listen(StorageManager::current(), StorageManager::PlayerEvent::PLAYER_ACTIVATED,
               &RandomPlayOnAllScreensTest::onRecord);
        monitor = std::make_unique<LevelMonitor>();
        player.onStep = [this](double seconds) {
            monitor->check(seconds);
            changeFrameRate();
        };
    }
    /// Changes the frame rate every 0.1 seconds, as on a slow phone.
    void changeFrameRate() const
    {
        constexpr double FRAME_DURATIONS[] = {1.0 / 60, 1.0 / 12, 1.0 / 20};
        run->application.setFrameDuration(FRAME_DURATIONS[Clock::current().now() / 100 % 3]);
    }

    // ---- random actions

    /// Leaves few coins at the start of each level, so that not everything can be bought.
    void limitCoins()
    {
        constexpr int MAX_COINS = 180;
        GameRun::setCoins(random.randomBelow(MAX_COINS + 1));
        if (GetParam().hasFriend)
            playWithFriend();
    }
    /// Ada wins a level near the player's and sends a life.
    void playWithFriend()
    {
        const int level = UserModel::current().nextLevel() + random.randomBelow(2);
        ada.winLevel(adasLevel = std::max(adasLevel, level));
        ada.sendLife(GameRun::userId());
    }
    void onPanel(const PanelEvent& event)
    {
        if (event.panel->name == OpenPanelEvent::PASSED_FRIEND_PANEL.name)
            EXPECT_EQ(event.panel->initObj.as<PassedFriendInit>().level, adasLevel) << history();
    }

    /// The new record may have fewer coins, which were spent on the tablet or belonged to a deleted player. The monitor
    /// must not report that. `USER_LOADED` would come too late.
    void onRecord()
    {
        if ((hasTablet || wasAccountDeleted) && monitor)
            monitor->acceptSpentCoins();
    }

    void command(const char* line)
    {
        if (std::string_view(line).starts_with("network"))
            lastNetwork = line;
        random.addNote(line);
        run->command(line);
    }
    void waitUntilMorning()
    {
        constexpr double NIGHT_SECONDS = 10 * 3600;
        random.addNote("next morning");
        run->stayInBackground(NIGHT_SECONDS);
    }
    /// The player wins a level and spends coins on the tablet, and new game data is released meanwhile.
    void playOnTablet()
    {
        if (storedRecord().isNone() || wasAccountDeleted) // the player's new id is not known yet
            return;
        constexpr int64_t ABSENCE_SECONDS[] = {40, 3600, 3 * 86'400};
        const int64_t away = ABSENCE_SECONDS[random.randomBelow(std::size(ABSENCE_SECONDS))];
        const int won = UserModel::current().maxCompletedLevel();
        random.addNote("on the tablet for " + std::to_string(away));
        const OtherDevice tablet{server};
        hasTablet = true;
        if (GetParam().level > 0) // a new player's levels have to be played, since this call does not give their items
            tablet.winLevel(won + 1, CheatController::CHEAT_SCORE);
        tablet.spendCoins(random.randomBelow(100));
        releaseGameData();
        run->suspend(away);
    }
    /// Releases new game data, with which the game loads all levels again, whatever is open.
    void releaseGameData()
    {
        ++releaseCount;
        const Value tables = releasedLevels > 0 ? tablesWithLevels(releasedLevels += 3) : Value::record();
        const Value levels = shippedTables()["LEVELS"];
        for (const Value& level : levels.items())
            level[3].set("score", level[3]["score"].integer() + releaseCount);
        tables.set("LEVELS", levels);
        server.releaseGameData(tables);
    }
    void deletePlayer()
    {
        random.addNote("deleted");
        wasAccountDeleted = true;
        server.deletePlayer(GameRun::userId());
    }
    /// The server is in maintenance. The alert about it has no button, and opens and closes by itself.
    void waitForMaintenance()
    {
        const auto rest = [this](bool isOn) {
            server.releaseGameData(Value::record({{"CONFIG", Value::record({{"INFO_PANEL_SHOW", isOn}})},
                                                  {"INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED", false}}));
        };
        random.addNote("maintenance");
        rest(true);
        run->suspend(660);
        run->play(20);
        rest(false);
        run->suspend(660); // otherwise the alert could still open when another panel closes
        run->play(60);
        monitor = std::make_unique<LevelMonitor>();
    }
    void doRandomAction()
    {
        switch (random.randomBelow(20)) {
        case 0:
            return command("network off");
        case 1:
            return command("network deaf");
        case 2:
            return command(GetParam().network);
        case 3:
            return command("login lost");
        case 4:
            random.addNote("login");
            return CallsMap::current().loginUser();
        case 5:
            deviceStarts += random.randomBelow(2);
            random.addNote("kill, start " + std::to_string(deviceStarts) + " of the device");
            kill();
            return begin();
        case 6:
            random.addNote("suspended twice");
            run->suspend(660);
            run->play(random.randomBelow(3));
            return run->suspend(std::array{660, 86'400, 9 * 86'400}[random.randomBelow(3)]);
        case 7:
            return command("network silent");
        case 8:
            return command("network slow 8");
        case 9:
        case 10:
            changeDeviceClock(random.randomBelow(5));
            return random.addNote("date " + std::to_string(clockErrorMs / 86'400'000));
        case 11:
        case 12:
        case 13:
            return playOnTablet();
        case 14:
            random.addNote("logout");
            return CallsMap::current().logoutUser();
        case 15:
            return deletePlayer();
        case 16:
            return waitForMaintenance();
        case 17:
            return command("login revoked"); // has an effect at the next start
        default:
            return;
        }
    }

    // ---- checks

    /// The event's map waits for nothing, but has not opened a chest that was won.
    static bool hasUnopenedChest()
    {
        return GameRun::screenName() == ScreensMap::LIVE_OP_MAP_SCREEN && !ScreensManager::current().isChanging() &&
               !AutoPopController::current().hasEvents() && !PopUpManager::current().isAnyPanelVisible() &&
               LiveOpsModel::current().currentChestLevelId != -1;
    }
    static std::string describeState()
    {
        std::string text = GameRun::screenName() + ", level " + std::to_string(GameModel::current().levelNo()) +
                           ", lives " + std::to_string(LivesModel::current().fullLives());
        for (const std::string_view name : EventsMap::panelNames())
            if (EventsMap::isPanelOpen(name))
                text += ", " + std::string(name);
        if (const Game* game = LevelPlayer::gameScreen().getGame())
            text += "\n" + game->traceInfo();
        return text;
    }
    std::string history() const { return random.log() + "\nmeanwhile " + interruptions.log(); }
    void expectNoFaults(const std::vector<std::string>& faults, int turn)
    {
        ASSERT_TRUE(faults.empty()) << testing::PrintToString(faults) << "\nseed " << seed << ", turn " << turn << ": "
                                    << describeState() << "\n"
                                    << history();
    }
    /// Checks that the game's clock shows the server's time. It may be late by the time that a response takes.
    void expectTime(int turn) const
    {
        const ServerClock& clock = ServerClock::current();
        if (clock.isSynchronized())
            ASSERT_NEAR(clock.now(), serverTime, Http::CALL_TIMEOUT_MS / 1000)
                << "seed " << seed << ", turn " << turn << ":\n"
                << history();
    }
    /// Checks that a player who does what the game shows comes to another level, and in most cases back to the map.
    void expectNextLevel(int turn)
    {
        if (LivesModel::current().fullLives() == 0)
            waitUntilMorning();
        constexpr int MAX_STEPS = 2000;
        const int before = GameModel::current().gameSessionsCounter;
        MapPlayer sensible([this](double seconds) { player.play(seconds); });
        ASSERT_TRUE(sensible.playUntil([=] { return GameModel::current().gameSessionsCounter > before; }, MAX_STEPS) &&
                    (random.randomBool(0.3) || sensible.playUntil(isMapWaitingForPlayer, MAX_STEPS)))
            << "seed " << seed << ", turn " << turn << ": " << describeState() << "\n"
            << history() << "\nand then " << sensible.log().substr(sensible.log().size() * 9 / 10);
    }
    /// Waits until all calls were sent and compares the device's record with the server's. Lives are left out, since
    /// the server only updates them on request.
    void expectSameAtServer(int turn)
    {
        constexpr int MAX_SECONDS = 330; // a failed check of a purchase is repeated within five minutes
        command("network on");
        const auto hasAll = [] {
            return LoadController::IS_ENDPOINT_INITED && !ServiceCaller::current().hasCallsInQueue() &&
                   UncheckedPurchases::all().empty();
        };
        for (int second = 0; second < MAX_SECONDS && !hasAll(); ++second)
            run->play(1);
        run->play(0.1); // stores what has just arrived
        const auto withoutLives = [](std::string sum) {
            const size_t line = sum.find("lives: ");
            return line == sum.npos ? sum : sum.erase(line, sum.find('\n', line) - line);
        };
        ASSERT_EQ(withoutLives(deviceSummary()), withoutLives(summarize(server.playerRecord(GameRun::userId()))))
            << "seed " << seed << ", turn " << turn << ": " << describeState() << "\n"
            << history();
    }
    /// Checks that the map shows the same after the device was rotated and rotated back, after it was opened again, or
    /// after a restart. Loads the player record first, so that no response brings something new meanwhile.
    void expectSameMap(int turn)
    {
        const std::string network = lastNetwork;
        loadRecord();
        constexpr const char* WAYS[] = {"rotated", "opened again", "started again"};
        // A restart shows the world of the next level, whichever world was shown before.
        const bool canRestart = MapScreen::shownMap()->mapNo() == UserModel::current().maxMap();
        const int way = turn % (canRestart ? 3 : 2);
        random.addNote(WAYS[way]);
        const auto restart = [&] {
            begin();
            for (int second = 0; second < 30 && !LoadController::IS_ENDPOINT_INITED; ++second)
                run->play(1); // on a slow network, the map opens before the player record has arrived
        };
        const auto leaveAndReturn = [&] { way == 0 ? rotateAndRotateBack(*run) : way == 1 ? reopenMap() : restart(); };
        expectNoFaults(differencesAfter(run, leaveAndReturn), turn);
        command(network.c_str());
    }
    /// Is away for so long that the game loads the player record and new game data again.
    void loadRecord()
    {
        command("network on");
        run->suspend(660);
        run->play(10);
    }
    /// Checks that new levels are there after an absence.
    void expectNewLevels(int turn)
    {
        loadRecord();
        ASSERT_EQ(UserModel::lastReleasedLevel(), releasedLevels)
            << "seed " << seed << ", turn " << turn << ": " << describeState() << "\n"
            << history();
    }
};

TEST_P(RandomPlayOnAllScreensTest, the_player_can_always_go_on)
{
    for (int turn = 0; turn < numberFromEnvironment("KELMARA_TURNS", 6) && !HasFatalFailure(); ++turn) {
        for (int step = 10 + random.randomBelow(50); step > 0; --step) {
            random.step();
            player.play(random.randomBool(0.1) ? 2 : 0.1);
            ASSERT_EQ(monitor->fault(), "") << "seed " << seed << ", turn " << turn << ": " << describeState() << "\n"
                                            << history();
            ASSERT_NO_FATAL_FAILURE(expectNoFaults(MapFaults::checkMapFillsScreen(), turn));
            ASSERT_NO_FATAL_FAILURE(expectNoFaults(CurtainFaults::find(), turn));
            ASSERT_NO_FATAL_FAILURE(expectTime(turn));
            ASSERT_FALSE(hasUnopenedChest()) << "seed " << seed << ", turn " << turn << ": " << describeState() << "\n"
                                             << history();
        }
        doRandomAction();
        expectNextLevel(turn);
        if (!isMapWaitingForPlayer())
            continue;
        mapContents(*run); // comes from the panels after a victory to the map
        // The coins for a sign-in are only shown after the tutorial.
        if (!TutorialsModel::isTutorialDisplayed()) {
            ASSERT_TRUE(UserModel::current().shownCoins() == UserModel::current().coins() &&
                        !LivesModel::current().hasLivesToLand())
                << "all coins and lives must have landed: " << UserModel::current().shownCoins() << " of "
                << UserModel::current().coins() << "; seed " << seed << ", turn " << turn << ":\n"
                << history();
            expectNoFaults(MapFaults::checkControlsAreTappable(), turn);
            if (!wasAccountDeleted) // the player's new id may only be known after a restart
                expectSameMap(turn);
        }
        if (GetParam().level == 0) // the other players did not really play their first levels
            expectSameAtServer(turn);
        if (releasedLevels > 0)
            expectNewLevels(turn);
    }
}

INSTANTIATE_TEST_SUITE_P(Lives, RandomPlayOnAllScreensTest, testing::ValuesIn(PLAYERS),
                         [](const testing::TestParamInfo<PlayerCase>& life) { return life.param.name; });

} // namespace
