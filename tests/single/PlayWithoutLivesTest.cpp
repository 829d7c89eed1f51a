// A player without lives and coins taps at random for hours, on changing networks. It must always be possible to go on:
// time, ads and friends give new lives. Nothing else may block the player, and no text on the screen may be wrong.
#include "CurtainFaults.h"
#include "LevelMonitor.h"
#include "MapFaults.h"
#include "MapPlayer.h"
#include "RandomPlayer.h"
#include "managers/LayersManager.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "model/UncheckedPurchases.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "view/LoadingIndicator.h"
#include "view/bars/LivesBar.h"

namespace {

GameServer::Options optionsWithFriends()
{
    GameServer::Options options = SERVER_OPTIONS;
    options.friends = "server/friends.json";
    return options;
}

/// KELMARA_SEED=7 plays with other random numbers, KELMARA_MINUTES=300 plays longer.
struct PlayWithoutLivesTest : GameTest, Owner {
    static constexpr int WON_LEVELS = 12; // levels that the player has won before the test
    const unsigned seed = static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 1));
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    RandomPlayer random{player, seed};
    std::unique_ptr<LevelMonitor> monitor;
    double wrongTextSeconds = 0; // seconds for which a text on the screen has been wrong
    double curtainSeconds = 0;   // seconds for which the loading curtain has hidden the game
    double secondsWithoutLives = 0;
    int attempts = 0;
    std::string fault;

    PlayWithoutLivesTest() : GameTest(optionsWithFriends()) {}

    void SetUp() override
    {
        start();
        for (int level = 1; level <= WON_LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
        run->play(2);
        start();
        CallsMap::current().loginUser();
        run->play(6);
        begin();
        GameRun::reduceLivesTo();
        ASSERT_TRUE(Context::isFBConnected());
    }
    void TearDown() override { removeCallbacks(); }
    void begin()
    {
        monitor.reset();
        start();
        Random::current().seed(seed);
        listen(Context::dispatcher(), GameEvent::START_GAME, &PlayWithoutLivesTest::onAttempt);
        monitor = std::make_unique<LevelMonitor>();
        player.onStep = [this](double seconds) { check(seconds); };
    }
    static LivesModel& lives() { return LivesModel::current(); }
    void onAttempt() { ++attempts; }

    // ---- checks

    static bool isCurtainClosed()
    {
        return std::ranges::any_of(
            LayersManager::current().getLayer(LayersManager::TOP_LAYER)->children(),
            [](const Ref<DisplayObject>& child) { return dynamic_cast<const LoadingIndicator*>(child.get()); });
    }
    std::string findWrongText() const
    {
        if (lives().fullLives() > 0 && EventsMap::isPanelOpen(OpenAlertEvent::NO_LIVES_ALERT.name))
            return "there are lives, and an alert says that there are none";
        if (const auto* bar = dynamic_cast<const TextField*>(GameRun::find(Context::stage(), "txtLives"));
            bar && dynamic_cast<const LivesBar*>(bar->parent()) && bar->text() != std::to_string(lives().fullLives()))
            return "the bar shows " + bar->text() + " lives of " + std::to_string(lives().fullLives());
        return "";
    }
    void reportFault(const std::string& what)
    {
        if (!fault.empty())
            return;
        fault = what + "\n" + GameRun::screenName() + ", lives " + std::to_string(lives().fullLives()) + ", coins " +
                std::to_string(UserModel::current().coins());
        for (const std::string_view name : EventsMap::panelNames())
            if (EventsMap::isPanelOpen(name))
                fault += ", " + std::string(name);
        fault += "\nseed " + std::to_string(seed) + ": " + random.log();
    }
    void check(double seconds)
    {
        constexpr double MAX_WRONG_TEXT_SECONDS = 1.5, MAX_CURTAIN_SECONDS = 4;
        const double secondsPerLife = Context::config()["FREE_LIFE_TIME"].number();
        monitor->check(seconds);
        if (!monitor->fault().empty())
            reportFault(monitor->fault());
        const bool isAwake = Application::current().isActive();
        const std::string now = isAwake ? findWrongText() : "";
        if ((wrongTextSeconds = now.empty() ? 0 : wrongTextSeconds + seconds) > MAX_WRONG_TEXT_SECONDS)
            reportFault(now);
        if ((curtainSeconds = isAwake && isCurtainClosed() ? curtainSeconds + seconds : 0) > MAX_CURTAIN_SECONDS)
            reportFault("the curtain stays");
        if ((secondsWithoutLives = lives().fullLives() > 0 ? 0 : secondsWithoutLives + seconds) >
            secondsPerLife + MAX_WRONG_TEXT_SECONDS)
            reportFault("no life comes");
    }

    /// Checks that a player who waits for a life and then does what the game shows comes to a level.
    void expectNextLevel()
    {
        constexpr int MAX_STEPS = 2000;
        for (int minutes = 0; minutes < 60 && lives().fullLives() == 0; ++minutes)
            player.play(60);
        ASSERT_GT(lives().fullLives(), 0) << "no life has come within an hour";
        MapPlayer sensible([this](double seconds) { player.play(seconds); });
        const int before = attempts;
        EXPECT_TRUE(sensible.playUntil([&] { return attempts > before; }, MAX_STEPS))
            << "seed " << seed << ": " << random.log() << "\nand then " << sensible.log();
    }
    /// Checks that a restart, which loads the record from the server, changes neither coins nor lives.
    void expectSameAtServer()
    {
        constexpr int MAX_SYNC_SECONDS = 330; // a failed check of a purchase is repeated within five minutes
        run->command("network on");
        for (int second = 0; second < MAX_SYNC_SECONDS && (!LoadController::IS_ENDPOINT_INITED || hasOpenCalls());
             ++second)
            run->play(1);
        const auto tell = [] {
            return std::pair(UserModel::current().coins(), lives().hasUnlimitedLives() ? -1 : lives().fullLives());
        };
        start(); // the restart ends a level that was still running
        const auto before = tell();
        start();
        EXPECT_EQ(tell(), before) << "seed " << seed << ": " << random.log();
    }
    static bool hasOpenCalls()
    {
        return ServiceCaller::current().hasCallsInQueue() || !UncheckedPurchases::all().empty();
    }

    // ---- random actions

    void changeNetwork()
    {
        constexpr const char* NETWORKS[] = {"on", "on", "off", "deaf", "silent", "slow 3", "slow 8"};
        const std::string network = std::string("network ") + NETWORKS[random.randomBelow(std::size(NETWORKS))];
        random.addNote(network);
        run->command(network);
    }
    void step()
    {
        random.step();
        run->command("purchase cancel"); // the player can't pay
        player.play(random.randomBool(0.1) ? 2 : 0.05);
        if (random.randomBool(0.01))
            changeNetwork();
        if (random.randomBool(0.005)) {
            random.addNote("in the background for some minutes");
            for (int minutes = random.randomBelow(10); minutes > 0; --minutes)
                player.play(60);
        }
        if (random.randomBool(0.002)) {
            random.addNote("kill");
            kill();
            begin();
        }
        if (UserModel::current().coins() > 0 && GameRun::screenName() == ScreensMap::MAP_SCREEN)
            GameRun::setCoins(0);
    }
};

TEST_F(PlayWithoutLivesTest, the_player_can_always_go_on_and_no_text_is_wrong)
{
    const int64_t end = Clock::current().unixTime() + 60'000ll * numberFromEnvironment("KELMARA_MINUTES", 40);
    while (Clock::current().unixTime() < end && fault.empty()) {
        step();
        for (const auto& faults : {MapFaults::checkMapFillsScreen(), CurtainFaults::find()})
            if (!faults.empty())
                reportFault(faults.front());
    }
    ASSERT_EQ(fault, "");
    expectNextLevel();
    expectSameAtServer();
}

} // namespace
