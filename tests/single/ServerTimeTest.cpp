// Lives, offers and events use the server's time. It has to pass equally on all devices and on the server, whether the
// game is open or not, and whatever the device's own clock says.
#include "codec/Json.h"
#include "events/LiveOpsEvent.h"
#include "model/AdMediationModel.h"
#include "model/Awards.h"
#include "model/EndGameLoopModel.h"
#include "model/HelpersModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "native/Ads.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"

namespace {

// Checks that lives, offers, events and rewards follow the server's time while the device's clock
// is wrong, the network is gone or the game is closed. Each test moves time with passTime(), which
// advances the game and serverTime together, or with startOn(), which kills the game and starts it
// again later, on either of two devices and with a clock error of its own. The state that has to
// survive lies in the devices' folders and on the server. Because startOn() replaces the running
// game, models are looked up again after it.
constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

struct ServerTimeTest : GameTest {
    // A second device with a storage of its own. The two share only what the server knows.
    TestFolder tablet;
    // startOn() needs the folder of the game that it kills, which may differ from that of the next
    // one.
    const TestFolder* currentDevice = &folder;
    std::string bootId; // id of the device's last boot; "" for a new one at each start of the game

    ServerTimeTest() : GameTest(optionsWithEvent("training")) {}

    /// The player has won some levels.
    void SetUp() override
    {
        GameTest::SetUp();
        // Twelve levels are enough for the test further down that opens level 12.
        for (int level = 1; level <= 12; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 900, .stars = 3, .ttf = 60});
        passTime(1);
    }
    static LivesModel& lives() { return LivesModel::current(); }
    // Goes in steps of at most five minutes, so that the game's clock and the server's are never
    // further apart than one step: 12 minutes are played as 5, 5 and 2.
    void passTime(int64_t seconds) const
    {
        constexpr int64_t STEP_SECONDS = 5 * MINUTE;
        for (int64_t left = seconds; left > 0; left -= STEP_SECONDS) {
            run->application.play(static_cast<double>(std::min(left, STEP_SECONDS)));
            serverTime += std::min(left, STEP_SECONDS);
        }
    }
    /// Kills the game and starts it on the device `next`, `later` seconds afterwards. That device's clock is wrong by
    /// `clockError` seconds.
    void startOn(const TestFolder& next, int64_t later, bool isOnline = true, int64_t clockError = 0)
    {
        passTime(1); // so that the last changes are stored
        // Taken after the second above, so a start costs 9 seconds besides `later`: that one and
        // the 8 at the end. Tests that compare times have to leave room for them.
        const int64_t now = serverTime + later;
        GameRun::kill(run, *currentDevice);
        currentDevice = &next;
        serverTime = now;
        // The device counts in milliseconds, and the error goes into its clock alone; serverTime
        // stays right.
        run = std::make_unique<GameRun>(server.address(), next,
                                        Device{.time = (now + clockError) * 1000, .bootId = bootId});
        // The network goes before any time is played, so the new game cannot learn the server's
        // time first.
        if (!isOnline)
            GameRun::command("network off");
        passTime(8);
    }
    // Checks both, because a number of lives says little while unlimited ones are running.
    void expectLives(int count, const char* when) const
    {
        EXPECT_EQ(lives().fullLives(), count) << when;
        EXPECT_FALSE(lives().hasUnlimitedLives()) << when;
    }
    static void loseLives(int attempts)
    {
        for (int i = 0; i < attempts; ++i)
            lives().removeLife(1, false, 0, 0);
    }
    /// Gives an hour of unlimited lives, as a treasure does.
    static void winHourOfLives()
    {
        // The first line changes the game, the second reports the same hour to the server in
        // seconds. Tests that restart or come online need both sides to know of it.
        lives().awardOfflineLives(0, HOUR);
        CallsMap::current().universalAward(Value::record({{"lives", HOUR}}));
    }
    // Both devices have to end up with the same user, otherwise there would be no common record to
    // compare.
    void signIn() const
    {
        CallsMap::current().loginUser();
        passTime(6);
        ASSERT_EQ(GameRun::userId(), "100200300");
    }
};

TEST_F(ServerTimeTest, unlimited_lives_end_while_the_game_is_closed)
{
    startOn(folder, 0, false);
    winHourOfLives();
    passTime(30 * MINUTE);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    // 30 minutes were played and 20 pass while the game is closed, so 50 of the 60 are gone.
    startOn(folder, 20 * MINUTE, false);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "ten minutes of unlimited lives are left";
    startOn(folder, DAY, false);
    expectLives(4, "the next day");
    loseLives(4);
    expectLives(0, "levels cost lives again");
    // The first start with a network in this test: the four lives lost offline have to reach the
    // server and must not be overwritten by its older number.
    startOn(folder, 1);
    expectLives(0, "the server has the same number");
}

TEST_F(ServerTimeTest, an_offer_ends_while_the_game_is_closed)
{
    ProfileModel& profile = ProfileModel::current();
    profile.enableSpecialSale("8001");
    const int whole = profile.specialSale()->secondsLeft();
    ASSERT_GT(whole, 10 * MINUTE);
    // Looks the sale up at each call, since startOn() replaces the game. No sale counts as 0
    // seconds left.
    const auto left = [] {
        const auto sale = ProfileModel::current().specialSale();
        return sale ? sale->secondsLeft() : 0;
    };
    startOn(folder, 5 * MINUTE, false);
    // The restart itself takes 9 seconds, which the tolerance of 15 covers.
    EXPECT_NEAR(left(), whole - 5 * MINUTE, 15);
    startOn(folder, whole, false);
    EXPECT_FALSE(ProfileModel::current().isDeal());
    // A clock that is a day behind could make the offer look current again while there is no
    // network. The server's time has to settle it.
    startOn(folder, MINUTE, false, -DAY);
    GameRun::command("network on");
    passTime(MINUTE);
    EXPECT_FALSE(ProfileModel::current().specialSale()) << "the offer must end by the server's time";
}

TEST_F(ServerTimeTest, lives_that_grew_back_on_one_device_are_there_on_the_other)
{
    signIn();
    startOn(tablet, 1);
    signIn();
    for (const bool isPlayed : {false, true}) {
        SCOPED_TRACE(isPlayed ? "the tablet is played on" : "the tablet is only looked at");
        // These losses stay unknown to the server until the phone is online again, more than six
        // hours later. By then the lives have grown back, so the late report must not bring the
        // number down to 0.
        startOn(folder, 1, false);
        loseLives(4);
        passTime(1);
        expectLives(0, "lost offline");
        startOn(tablet, 6 * HOUR);
        expectLives(4, "the tablet does not know of the lost lives");
        if (isPlayed)
            loseLives(1);
        lives().getLives();
        passTime(2);
        startOn(folder, MINUTE);
        // Only the life that was lost on the tablet may be missing now: 4 - 1 = 3, or all 4 if
        // nobody played there.
        expectLives(isPlayed ? 3 : 4, "in the evening");
        startOn(tablet, MINUTE);
        expectLives(isPlayed ? 3 : 4, "on the tablet, too");
        passTime(HOUR);
    }
}

/// The player corrects the device's clock before winning, or afterwards while calls are waiting.
TEST_F(ServerTimeTest, lives_won_with_a_wrong_clock_stay_when_it_is_corrected)
{
    for (const int64_t error : {-DAY, DAY}) {
        for (const bool isCorrectedFirst : {false, true}) {
            SCOPED_TRACE(std::to_string(error) + (isCorrectedFirst ? ", corrected before" : ", corrected after"));
            // Two days let the hour from the round before run out. The wrong clock comes either
            // here, and is right at the next start, or at the next start, where it stays wrong
            // while the lives are won.
            startOn(folder, 2 * DAY, true, isCorrectedFirst ? error : 0);
            startOn(folder, MINUTE, false, isCorrectedFirst ? 0 : error);
            winHourOfLives();
            passTime(10 * MINUTE);
            GameRun::command("network on");
            passTime(MINUTE);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "after the network has returned";
            startOn(folder, MINUTE);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "after a restart";
            passTime(HOUR);
            expectLives(4, "an hour later");
        }
        startOn(folder, 2 * DAY, true, error);
        winHourOfLives();
        GameRun::command("network off");
        // Made without a network, so this call has to wait and is sent by the next start, whose
        // clock is right again.
        loseLives(1);
        startOn(folder, 10 * MINUTE, true);
        EXPECT_TRUE(lives().hasUnlimitedLives()) << "after a restart with waiting calls";
    }
}

/// The next start does not know by how much the device's clock was wrong.
TEST_F(ServerTimeTest, lives_won_with_a_wrong_clock_survive_a_kill)
{
    constexpr int64_t YEAR = 365 * DAY;
    // The game is started again either with the same wrong clock or with the right one, so neither
    // may be taken for granted.
    for (const int64_t error : {-YEAR, DAY})
        for (const int64_t next : {error, int64_t{0}}) {
            SCOPED_TRACE(std::to_string(error) + ", then " + std::to_string(next));
            startOn(folder, 2 * DAY);
            startOn(folder, MINUTE, false, error);
            winHourOfLives();
            passTime(10 * MINUTE);
            startOn(folder, MINUTE, true, next);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "after a restart";
            passTime(HOUR);
            expectLives(4, "an hour later");
        }
}

/// The device also counts the time since its last boot, which does not change with the date.
TEST_F(ServerTimeTest, changing_the_date_has_no_effect_until_the_device_reboots)
{
    // The same id at each start means that the device has not rebooted, so the time since its boot
    // runs on across the starts.
    bootId = "this morning";
    startOn(folder, 1);
    startOn(folder, 2 * DAY, false, -DAY);
    loseLives(4);
    passTime(HOUR / 3);
    startOn(folder, HOUR / 3, false, DAY);
    // From 0 lives, two spans of 20 minutes bring back one each, whatever the date says.
    expectLives(2, "set ahead, without a network");
    startOn(folder, 1, false, -365 * DAY);
    expectLives(2, "set back");
    winHourOfLives();
    startOn(folder, HOUR / 2, true);
    // Half an hour closed, 9 seconds for the start and 29 minutes make 59 minutes and 9 seconds,
    // just inside the hour. Two more minutes end it.
    passTime(HOUR / 2 - MINUTE);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "the hour of lives must last by the server's time";
    passTime(2 * MINUTE);
    expectLives(2, "then levels cost lives again");
}

/// The player gets rewards from a chest and an ad, and buys coins. Then the game is killed.
TEST_F(ServerTimeTest, rewards_and_purchases_count_once_whatever_the_date)
{
    constexpr int64_t YEAR = 365 * DAY;
    // The expected totals run on through all four rounds, so something counted twice in one round
    // also shows in the later ones.
    int coins = UserModel::current().coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
    for (const int64_t error : {-YEAR, DAY})
        for (const bool isOnline : {true, false}) {
            SCOPED_TRACE(std::to_string(error) + (isOnline ? ", online" : ", offline"));
            startOn(folder, HOUR, isOnline, error);
            AdMediationModel& ads = AdMediationModel::current();
            if (isOnline) { // ads and purchases need a network
                const AdPlacementVO* ad = ads.getItem(AdMediationModel::AD_COINS);
                ASSERT_TRUE(ad);
                coins += AdMediationModel::getCoins(*ad);
                ads.showAdsAndGetAward(AdMediationModel::AD_COINS);
                passTime(15);
                // The network goes before the purchase, so what follows has to be kept on the
                // device and reach the server after the kill.
                GameRun::command("network off");
                coins += ProductsModel::current().getProductById("1001")->award.coins;
                ProductsModel::current().purchaseProduct("1001");
            }
            const Value chest = *Json::read(R"({"coins": 30, "helpers": [{"helper": "bomb", "amount": 1}]})");
            CallsMap::current().universalAward(chest);
            Awards::giveReward(RewardVO::read(chest));
            coins += 30;
            ++bombs;
            // The first start still has the wrong clock, the second the right one. Rewards kept on
            // the device could be given again at either, so game and server are compared after
            // both.
            for (int start = 0; start < 2; ++start) {
                startOn(folder, MINUTE, true, start == 0 ? error : 0);
                passTime(MINUTE);
                EXPECT_EQ(UserModel::current().coins(), coins);
                EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins);
                EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs);
            }
        }
}

/// Players set the device's clock ahead to get lives. Live events and endless levels must not end by that.
TEST_F(ServerTimeTest, setting_the_clock_ahead_ends_no_event)
{
    constexpr int64_t MONTH = 30 * DAY;
    const auto event = [] { return LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING).front(); };
    const auto isEndlessSetOn = [] { return EndGameLoopModel::current().expireTime() > 0; };
    // Does what coming to the map sets off, so that events and the endless set are examined anew
    // after each start.
    const auto comeToTheMap = [&] {
        Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
        EndGameLoopModel::current().setMapActive(true);
        passTime(5);
    };
    comeToTheMap();
    ASSERT_TRUE(event()->isActiveStarted());
    CallsMap::current().startEndGame(7, 10);
    passTime(2);
    startOn(folder, 1);
    passTime(2);
    ASSERT_TRUE(isEndlessSetOn());

    // Only the device believes that a month has passed. Without a network the event may look over,
    // but nothing final may follow from that.
    startOn(folder, MINUTE, false, MONTH);
    comeToTheMap();
    EXPECT_FALSE(event()->isActiveStarted()) << "as far as the device knows";
    EXPECT_TRUE(LiveOpsModel::current().getStartEvents().empty()) << "but no panel about its end is due";
    EXPECT_TRUE(isEndlessSetOn());
    GameRun::command("network on");
    passTime(MINUTE);
    EXPECT_TRUE(event()->isActiveStarted()) << "the server's time counts";
    startOn(folder, MINUTE);
    comeToTheMap();
    EXPECT_TRUE(event()->isActiveStarted());
    EXPECT_TRUE(isEndlessSetOn());

    // This time the month really passes and the device's clock is right, so the endless set has to
    // end as soon as the server is heard.
    startOn(folder, MONTH, false);
    comeToTheMap();
    EXPECT_FALSE(event()->ack);
    GameRun::command("network on");
    passTime(MINUTE);
    EXPECT_FALSE(isEndlessSetOn()) << "now its time is really over";
}

TEST_F(ServerTimeTest, a_slow_response_does_not_set_back_countdowns)
{
    loseLives(1);
    passTime(1);
    // The moment of the next life, which stays the same while the countdown runs: 300 seconds left
    // at 1000 and 200 left at 1100 both give 1300.
    const auto nextLife = [] { return serverTime + lives().timeToNextLife(); };
    const int64_t next = nextLife();
    for (const char* network : {"network slow 30", "network on"}) {
        SCOPED_TRACE(network);
        run->command(network);
        // Cleared so that the check after the loop proves that the answer to this very request has
        // come.
        LoadController::IS_ENDPOINT_INITED = false;
        LoadController::current().loadInitEndpoint();
        for (int second = 0; second < 150; ++second) {
            run->play(1);
            ASSERT_NEAR(ServerClock::current().now(), serverTime, 1) << second;
            ASSERT_NEAR(nextLife(), next, 1) << second;
            // Another request in the middle of the loop, whose answer must not shift the countdown
            // either.
            if (second == 40)
                lives().getLives();
        }
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
    }
}

/// During a level the game does not request the player's record. The response to the purchase may therefore be the
/// first one that contains the server's time.
TEST_F(ServerTimeTest, unlimited_lives_bought_with_a_wrong_clock_last_as_long)
{
    for (const int64_t error : {-DAY, DAY}) {
        SCOPED_TRACE(error);
        // Started without a network, so the game goes into the level without having heard the
        // server's time.
        startOn(folder, 2 * DAY, false, error);
        ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(12));
        GameRun::command("network on");
        lives().buyLives("5002");
        passTime(5 * MINUTE);
        EXPECT_TRUE(lives().hasUnlimitedLives());
        // Together with the five minutes above this makes 65, so the bought hour has to be over.
        passTime(HOUR);
        expectLives(3, "an hour later");
    }
}

/// The player's record may be loaded while the ad still shows its last picture.
TEST_F(ServerTimeTest, the_coins_of_an_ad_are_counted_once)
{
    AdMediationModel& ads = AdMediationModel::current();
    const int before = UserModel::current().coins();
    ads.showAdsAndGetAward(AdMediationModel::AD_COINS);
    // Waits up to 10 seconds for the ad to open, and the assertion below fails if it has not.
    for (int tenth = 0; tenth < 100 && !ads.isAdOpen(); ++tenth)
        run->play(0.1);
    ASSERT_TRUE(ads.isAdOpen());
    run->play(0.1);
    // The test reports the film as completed while it is still on the screen, which opens the gap
    // in which the record is loaded.
    Ads::current().send(Ads::Event::AD_COMPLETED, {Ads::Kind::REWARDED});
    run->play(0.1);
    const int after = UserModel::current().coins();
    EXPECT_GT(after, before);
    // The loaded record and the reward could each add the same coins, so the number is compared
    // now and again after the ad has closed.
    LoadController::current().loadInitEndpoint();
    run->play(1);
    EXPECT_TRUE(ads.isAdOpen());
    EXPECT_EQ(UserModel::current().coins(), after);
    run->play(5);
    EXPECT_FALSE(ads.isAdOpen());
    EXPECT_EQ(UserModel::current().coins(), after);
    EXPECT_EQ(UserModel::current().shownCoins(), after);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), after);
}

} // namespace
