// A player taps at random on all screens: on the maps, in levels, events, the store and endless levels. It must always
// be possible to go on with the game.
#include "CurtainFaults.h"
#include "Interruptions.h"
#include "LevelWitness.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "ShippedTables.h"
#include "codec/Json.h"
#include "controller/AutoPopController.h"
#include "controller/CallsMap.h"
#include "controller/CheatController.h"
#include "controller/EventsMap.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "model/GameModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "net/Http.h"
#include "single/GameTest.h"
#include "single/OtherDevice.h"
#include "single/PlayerSum.h"
#include "single/Setting.h"
#include "systems/store/UncheckedPurchases.h"
#include "time/Random.h"
#include "ui/Panel.h"
#include "ui/TouchSheet.h"
#include "view/game/Game.h"
#include "view/map/Map.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

namespace {

struct Life {
    const char* name;
    int level;                          // last level that was won
    const char* event;                  // live event that runs besides the merchant's
    int released = 0;                   // number of released levels; 0 for all
    const char* network = "network on"; // debug command for the usual network
    bool hasFriend = false;             // a friend plays at the same time
};
constexpr Life LIVES[] = {{"a_beginner", 0, ""},
                          {"on_the_road", 25, "festival1", 0, "network on", true},
                          {"on_a_journey", 45, "training", 0, "network slow 3"},
                          {"a_veteran", 1340, "cave_reset"},
                          {"at_the_end_of_the_road", 20, "", 20}};

constexpr double CURTAIN = 4; // seconds after which the loading curtain has certainly opened

Value tablesFor(int released)
{
    return *Json::read(R"({"CONFIG": {"LEVELS_BATCHING": {"maxLevel": )" + std::to_string(released) + "}}}");
}

GameServer::Options serverFor(const Life& life)
{
    GameServer::Options options = SERVER;
    options.event = life.event;
    if (life.released > 0)
        options.tables = tablesFor(life.released);
    return options;
}

/// KELMARA_SEED=7 plays with other random numbers, KELMARA_TURNS=500 plays longer. The same seed always plays the same.
struct RandomPlayOnAllScreensTest : GameTest, Owner, testing::WithParamInterface<Life> {
    const unsigned seed = static_cast<unsigned>(setting("KELMARA_SEED", 2));
    Interruptions interruptions{[this](double seconds) { run->play(seconds); }, seed, 20};
    LevelPlayer player{[this](double seconds) { interruptions.play(seconds); }};
    RandomPlayer random{player, seed};
    std::unique_ptr<LevelWitness> monitor;
    const OtherDevice ada{server, "ada"};
    int adasLevel = 0; // last level that Ada has won
    int deviceStarts = 1;
    int released = GetParam().released, releases = 0;
    bool hasTablet = false, wasDeleted = false;

    RandomPlayOnAllScreensTest() : GameTest(serverFor(GetParam())) { isTaught = GetParam().level == 0; }

    void SetUp() override
    {
        serverTime = 0; // the default time
        begin();
        if (GetParam().hasFriend) {
            server.makePlayer(ada.friendId);
            CallsMap::current().loginUser();
            run->play(4);
        }
        const int won = GetParam().level;
        if (won == 0)
            return;
        for (int level = 1; level <= won; ++level)
            CallsMap::current().saveUserData(
                {.levelNo = level, .score = level == won ? CheatController::MARK : 5000, .stars = 1 + level % 3});
        run->play(20);
        begin();
        run->play(3);
        ASSERT_EQ(UserModel::current().maxCompletedLevel(), won);
        if (GetParam().released > 0)
            ASSERT_EQ(UserModel::releasedLevels(), GetParam().released);
    }
    void begin()
    {
        monitor.reset();
        run.reset();
        run = std::make_unique<GameRun>(
            server.address(), folder,
            Device{.time = serverTime * 1000 + clockError, .boot = std::to_string(deviceStarts)});
        run->command(GetParam().network);
        TutorialsModel::TUTORIALS_ENABLED = isTaught;
        Random::current().seed(seed);
        run->play(6);
        listen(Context::dispatcher(), GameEvent::START_GAME, &RandomPlayOnAllScreensTest::spend);
        listen(Context::dispatcher(), PanelEvent::PANEL_OPENED, &RandomPlayOnAllScreensTest::onPanel);
        listen(StorageManager::current(), StorageManager::Player::BEGINS, &RandomPlayOnAllScreensTest::onRecord);
        monitor = std::make_unique<LevelWitness>();
        player.onMoment = [this](double seconds) {
            monitor->look(seconds);
            age();
        };
    }
    /// Changes the frame rate every 0.1 seconds, as on a slow phone.
    void age() const
    {
        constexpr double FRAMES[] = {1.0 / 60, 1.0 / 12, 1.0 / 20};
        run->application.setFrame(FRAMES[Clock::current().now() / 100 % 3]);
    }

    // ---- random actions

    /// Leaves few coins at the start of each level, so that not everything can be bought.
    void spend()
    {
        constexpr int MOST = 180;
        GameRun::setCoins(random.choose(MOST + 1));
        if (GetParam().hasFriend)
            playWithFriend();
    }
    /// Ada wins a level near the player's and sends a life.
    void playWithFriend()
    {
        const int level = UserModel::current().nextLevel() + random.choose(2);
        ada.win(adasLevel = std::max(adasLevel, level));
        ada.sendLife(GameRun::user());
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
        if ((hasTablet || wasDeleted) && monitor)
            monitor->countCoins();
    }

    void command(const char* line)
    {
        random.note(line);
        run->command(line);
    }
    void sleep()
    {
        constexpr double NIGHT = 10 * 3600;
        random.note("next morning");
        run->sleep(NIGHT);
    }
    /// The player wins a level and spends coins on the tablet, and new game data is released meanwhile.
    void playElsewhere()
    {
        if (stored().isNone() || wasDeleted) // the player's new id is not known yet
            return;
        constexpr int64_t TIMES[] = {40, 3600, 3 * 86'400};
        const int64_t away = TIMES[random.choose(std::size(TIMES))];
        const int won = UserModel::current().maxCompletedLevel();
        random.note("on the tablet for " + std::to_string(away));
        const OtherDevice tablet{server};
        hasTablet = true;
        if (GetParam().level > 0) // a new player's levels have to be played, since this call does not give their items
            tablet.win(won + 1, CheatController::MARK);
        tablet.spend(random.choose(100));
        release();
        run->freeze(away);
    }
    /// Releases new game data, with which the game loads all levels again, whatever is open.
    void release()
    {
        ++releases;
        const Value tables = released > 0 ? tablesFor(released += 3) : Value::record();
        const Value levels = shippedTables()["LEVELS"];
        for (const Value& level : levels.items())
            level[3].set("score", level[3]["score"].whole() + releases);
        tables.set("LEVELS", levels);
        server.release(tables);
    }
    void beDeleted()
    {
        random.note("deleted");
        wasDeleted = true;
        server.deletePlayer(GameRun::user());
    }
    /// The server is in maintenance. The alert about it has no button, and opens and closes by itself.
    void waitForServer()
    {
        const auto rest = [this](bool isOn) {
            server.release(Value::record({{"CONFIG", Value::record({{"INFO_PANEL_SHOW", isOn}})},
                                          {"INFO_PANEL_SHOW_CLOSE_BUTTON_ENABLED", false}}));
        };
        random.note("maintenance");
        rest(true);
        run->freeze(660);
        run->play(20);
        rest(false);
        run->freeze(660); // otherwise the alert could still open when another panel closes
        run->play(60);
        monitor = std::make_unique<LevelWitness>();
    }
    void changeSomething()
    {
        switch (random.choose(20)) {
        case 0:
            return command("network off");
        case 1:
            return command("network deaf");
        case 2:
            return command(GetParam().network);
        case 3:
            return command("login lost");
        case 4:
            random.note("login");
            return CallsMap::current().loginUser();
        case 5:
            deviceStarts += random.choose(2);
            random.note("kill, start " + std::to_string(deviceStarts) + " of the device");
            kill();
            return begin();
        case 6:
            random.note("suspended twice");
            run->freeze(660);
            run->play(random.choose(3));
            return run->freeze(std::array{660, 86'400, 9 * 86'400}[random.choose(3)]);
        case 7:
            return command("network silent");
        case 8:
            return command("network slow 8");
        case 9:
        case 10:
            setDate(random.choose(5));
            return random.note("date " + std::to_string(clockError / 86'400'000));
        case 11:
        case 12:
        case 13:
            return playElsewhere();
        case 14:
            random.note("logout");
            return CallsMap::current().logoutUser();
        case 15:
            return beDeleted();
        case 16:
            return waitForServer();
        case 17:
            return command("login revoked"); // has an effect at the next start
        default:
            return;
        }
    }

    // ---- checks

    static bool isMapFree()
    {
        const Map* map = MapScreen::shownMap();
        return map && map->isTouchable() && MapScreen::mapTouchSheet()->enabled &&
               PopUpManager::current().panelsNo() == 0 && !AutoPopController::current().hasEvents();
    }
    /// The event's map waits for nothing, but has not opened a chest that was won.
    static bool isChestForgotten()
    {
        return GameRun::screen() == ScreensMap::LIVE_OP_MAP_SCREEN && !ScreensManager::current().isChanging() &&
               !AutoPopController::current().hasEvents() && !PopUpManager::current().isAnyPanelSeen() &&
               LiveOpsModel::current().currentChestLevelId != -1;
    }
    static std::string situation()
    {
        std::string text = GameRun::screen() + ", level " + std::to_string(GameModel::current().levelNo()) +
                           ", lives " + std::to_string(LivesModel::current().fullLives());
        for (const std::string_view name : EventsMap::names())
            if (EventsMap::isOpen(name))
                text += ", " + std::string(name);
        if (const Game* game = LevelPlayer::screen().getGame())
            text += "\n" + game->traceInfo();
        return text;
    }
    std::string history() const { return random.path() + "\nmeanwhile " + interruptions.story(); }
    void expectNone(const std::vector<std::string>& faults, int turn)
    {
        ASSERT_TRUE(faults.empty()) << testing::PrintToString(faults) << "\nseed " << seed << ", turn " << turn << ": "
                                    << situation() << "\n"
                                    << history();
    }
    /// Checks that the game's clock shows the server's time. It may be late by the time that a response takes.
    void expectTime(int turn) const
    {
        const ServerClock& clock = ServerClock::current();
        if (clock.isTold())
            ASSERT_NEAR(clock.now(), serverTime, Http::LONGEST_CALL / 1000)
                << "seed " << seed << ", turn " << turn << ":\n"
                << history();
    }
    /// Checks that a player who does what the game shows comes to another level, and in most cases back to the map.
    void expectWayOn(int turn)
    {
        if (LivesModel::current().fullLives() == 0)
            sleep();
        constexpr int STEPS = 2000;
        const int before = GameModel::current().gameSessionsCounter;
        MapPlayer sensible([this](double seconds) { player.play(seconds); });
        ASSERT_TRUE(sensible.playUntil([=] { return GameModel::current().gameSessionsCounter > before; }, STEPS) &&
                    (random.isLucky(0.3) || sensible.playUntil(isMapFree, STEPS)))
            << "seed " << seed << ", turn " << turn << ": " << situation() << "\n"
            << history() << "\nand then " << sensible.story().substr(sensible.story().size() * 9 / 10);
    }
    /// Waits until all calls were sent and compares the device's record with the server's. Lives are left out, since
    /// the server only updates them on request.
    void expectSameAtServer(int turn)
    {
        constexpr int MAX_SECONDS = 330; // seconds, since a failed check of a purchase is repeated within five minutes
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
        ASSERT_EQ(withoutLives(onDevice()), withoutLives(sumUp(server.player(GameRun::user()))))
            << "seed " << seed << ", turn " << turn << ": " << situation() << "\n"
            << history();
    }
    /// Checks that new levels are there after an absence.
    void expectNewLevels(int turn)
    {
        command("network on");
        run->freeze(660);
        run->play(10);
        ASSERT_EQ(UserModel::releasedLevels(), released)
            << "seed " << seed << ", turn " << turn << ": " << situation() << "\n"
            << history();
    }
};

TEST_P(RandomPlayOnAllScreensTest, the_player_can_always_go_on)
{
    for (int turn = 0; turn < setting("KELMARA_TURNS", 6) && !HasFatalFailure(); ++turn) {
        for (int step = 10 + random.choose(50); step > 0; --step) {
            random.step();
            player.play(random.isLucky(0.1) ? 2 : 0.1);
            ASSERT_EQ(monitor->fault(), "") << "seed " << seed << ", turn " << turn << ": " << situation() << "\n"
                                            << history();
            ASSERT_NO_FATAL_FAILURE(expectNone(MapFaults::ofGround(), turn));
            ASSERT_NO_FATAL_FAILURE(expectNone(CurtainFaults::find(), turn));
            ASSERT_NO_FATAL_FAILURE(expectTime(turn));
            ASSERT_FALSE(isChestForgotten()) << "seed " << seed << ", turn " << turn << ": " << situation() << "\n"
                                             << history();
        }
        changeSomething();
        expectWayOn(turn);
        if (!isMapFree())
            continue;
        run->play(CURTAIN);
        // The coins for a sign-in are only shown after the tutorial.
        if (isMapFree() && !TutorialsModel::isTutorialDisplayed())
            ASSERT_TRUE(UserModel::current().shownCoins() == UserModel::current().coins() &&
                        !LivesModel::current().areLivesUnderWay())
                << "all coins and lives must have landed; seed " << seed << ", turn " << turn << ":\n"
                << history();
        if (isMapFree() && !TutorialsModel::isTutorialDisplayed())
            expectNone(MapFaults::ofPlaces(), turn);
        if (GetParam().level == 0) // the other players did not really play their first levels
            expectSameAtServer(turn);
        if (released > 0)
            expectNewLevels(turn);
    }
}

INSTANTIATE_TEST_SUITE_P(Lives, RandomPlayOnAllScreensTest, testing::ValuesIn(LIVES),
                         [](const testing::TestParamInfo<Life>& life) { return life.param.name; });

} // namespace
