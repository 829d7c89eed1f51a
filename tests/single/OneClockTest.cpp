// Time is the server's: what passes, passes alike on all devices and at the server, whether the game is open or not,
// and whatever the device's own clock says.
#include "codec/Json.h"
#include "controller/CallsMap.h"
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
#include "single/GameTest.h"

namespace {

// All in seconds, like serverTime. Only the device's clock in take is in milliseconds.
constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR;

struct OneClockTest : GameTest {
    TestFolder tablet;
    // The folder of the running game, not owned. The kill in take needs it, so it changes only
    // after that.
    const TestFolder* device = &folder;
    std::string boot; // names the start of the device; "" is a new one at each start of the game

    // The server offers a training event, without which the list in
    // a_clock_that_is_set_ahead_ends_nothing would have no front.
    OneClockTest() : GameTest(withEvent("training")) {}

    /// Somebody who is on his way.
    void SetUp() override
    {
        GameTest::SetUp();
        for (int level = 1; level <= 12; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 900, .stars = 3, .ttf = 60});
        pass(1);
    }
    static LivesModel& lives() { return LivesModel::current(); }
    // Game and server move together in steps of at most five minutes, so twelve minutes become 5,
    // 5 and 2. The server's time follows after each step, and zero seconds do nothing.
    void pass(int64_t seconds) const
    {
        constexpr int64_t STEP = 5 * MINUTE;
        for (int64_t left = seconds; left > 0; left -= STEP) {
            run->application.play(static_cast<double>(std::min(left, STEP)));
            serverTime += std::min(left, STEP);
        }
    }
    /// The player puts the device away, and takes this one later. Its clock is wrong by so much.
    void take(const TestFolder& next, int64_t later, bool isOnline = true, int64_t clockError = 0)
    {
        pass(1); // what he did last is written
        // The old run is killed before the server's time jumps, so it never sees the gap. The new
        // one starts after the jump, with its own clock off by clockError: with -DAY it shows
        // yesterday while the server is at `now`.
        const int64_t now = serverTime + later;
        GameRun::kill(run, *device);
        device = &next;
        serverTime = now;
        run =
            std::make_unique<GameRun>(server.address(), next, Device{.time = (now + clockError) * 1000, .boot = boot});
        if (!isOnline)
            GameRun::command("network off");
        // With the second before the kill, each change of device costs nine seconds on top of
        // `later`. Expectations near a limit have to leave room for them.
        pass(8);
    }
    // Both are checked because the count of lives alone does not tell whether an endless hour
    // still runs.
    void expectLives(int count, const char* when) const
    {
        EXPECT_EQ(lives().fullLives(), count) << when;
        EXPECT_FALSE(lives().hasUnlimitedLives()) << when;
    }
    static void lose(int attempts)
    {
        for (int i = 0; i < attempts; ++i)
            lives().removeLife(1, false, 0, 0);
    }
    /// As a treasure gives it.
    static void winAnHour()
    {
        // The first call gives the hour on the device, the second reports it to the server. Both
        // need the same length, or the two sides would disagree after the next answer.
        lives().awardOfflineLives(0, HOUR);
        CallsMap::current().universalAward(Value::record({{"lives", HOUR}}));
    }
    void signIn() const
    {
        CallsMap::current().loginUser();
        pass(6);
        // Both devices get the same user, which is what makes them share one record at the server.
        ASSERT_EQ(GameRun::user(), "100200300");
    }
};

TEST_F(OneClockTest, an_hour_without_end_of_lives_passes_while_the_game_is_closed)
{
    take(folder, 0, false);
    winAnHour();
    pass(30 * MINUTE);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    // Thirty minutes were played and twenty pass with the game closed, so about fifty of the sixty
    // are used up.
    take(folder, 20 * MINUTE, false);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "ten minutes are left";
    take(folder, DAY, false);
    expectLives(4, "the next day");
    lose(4);
    expectLives(0, "they cost something again");
    // The first start with a network since the hour was won: the waiting reports go out, and the
    // answer must not bring the four lost lives back.
    take(folder, 1);
    expectLives(0, "so the server says");
}

TEST_F(OneClockTest, an_offer_runs_out_while_the_game_is_closed)
{
    ProfileModel& profile = ProfileModel::current();
    profile.enableSpecialSale("8001");
    const int whole = profile.specialSale()->secondsLeft();
    ASSERT_GT(whole, 10 * MINUTE);
    // Asks for the current model each time, because take ends the run in which `profile` was
    // fetched. An offer that is gone counts as 0 seconds.
    const auto left = [] {
        const auto sale = ProfileModel::current().specialSale();
        return sale ? sale->secondsLeft() : 0;
    };
    take(folder, 5 * MINUTE, false);
    // The nine seconds that take itself plays fit into the tolerance of 15.
    EXPECT_NEAR(left(), whole - 5 * MINUTE, 15);
    take(folder, whole, false);
    EXPECT_FALSE(ProfileModel::current().isDeal());
    // Setting the clock back a day must not revive the offer, neither offline nor when the server
    // answers.
    take(folder, MINUTE, false, -DAY);
    GameRun::command("network on");
    pass(MINUTE);
    EXPECT_FALSE(ProfileModel::current().specialSale()) << "whatever the device's clock says";
}

TEST_F(OneClockTest, lives_that_grew_back_on_one_device_are_there_on_the_other)
{
    signIn();
    take(tablet, 1);
    signIn();
    for (const bool isPlayed : {false, true}) {
        SCOPED_TRACE(isPlayed ? "the tablet is played on" : "the tablet is only looked at");
        take(folder, 1, false);
        lose(4);
        pass(1);
        expectLives(0, "lost in the train");
        // The four lives were lost offline, so the server has not heard of them and the tablet
        // still shows 4.
        take(tablet, 6 * HOUR);
        expectLives(4, "the tablet knows nothing of it");
        if (isPlayed)
            lose(1);
        lives().getLives();
        pass(2);
        take(folder, MINUTE);
        // The phone now reports a loss that is six hours old. Those lives have long grown back, so
        // only the one lost on the tablet a minute ago may be missing.
        expectLives(isPlayed ? 3 : 4, "in the evening");
        take(tablet, MINUTE);
        expectLives(isPlayed ? 3 : 4, "on the tablet, too");
        pass(HOUR);
    }
}

/// Also when the player corrects it while reports wait.
TEST_F(OneClockTest, what_was_won_by_a_wrong_clock_is_there_by_the_right_one)
{
    for (const int64_t error : {-DAY, DAY}) {
        for (const bool isCorrectedFirst : {false, true}) {
            SCOPED_TRACE(std::to_string(error) + (isCorrectedFirst ? ", corrected before" : ", corrected after"));
            // Two days separate the rounds, so no hour from an earlier one can still run. This
            // start is online with one clock, and the next is offline with the other, so the clock
            // changes between them in both orders.
            take(folder, 2 * DAY, true, isCorrectedFirst ? error : 0);
            take(folder, MINUTE, false, isCorrectedFirst ? 0 : error);
            winAnHour();
            pass(10 * MINUTE);
            GameRun::command("network on");
            pass(MINUTE);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "the network comes";
            take(folder, MINUTE);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "a new start";
            // By now more than seventy minutes have passed since the hour was won, so it must be
            // over: a wrong clock may not lengthen it either.
            pass(HOUR);
            expectLives(4, "an hour later");
        }
        take(folder, 2 * DAY, true, error);
        winAnHour();
        GameRun::command("network off");
        lose(1);
        // The clock is right from here on, while the reports that wait were made by the wrong one.
        take(folder, 10 * MINUTE, true);
        EXPECT_TRUE(lives().hasUnlimitedLives()) << "the reports have waited";
    }
}

/// Nothing tells the next start by how much the clock was wrong.
TEST_F(OneClockTest, what_was_won_by_a_wrong_clock_outlives_a_kill)
{
    constexpr int64_t YEAR = 365 * DAY;
    // The inner list spells its zero as int64_t because a braced list in a loop needs elements of
    // one type.
    for (const int64_t error : {-YEAR, DAY})
        for (const int64_t next : {error, int64_t{0}}) {
            SCOPED_TRACE(std::to_string(error) + ", then " + std::to_string(next));
            take(folder, 2 * DAY);
            take(folder, MINUTE, false, error);
            winAnHour();
            pass(10 * MINUTE);
            // The run that won the hour never had a network. It is killed, and the next start
            // sends the report either with the same wrong clock or with a right one.
            take(folder, MINUTE, true, next);
            EXPECT_TRUE(lives().hasUnlimitedLives()) << "a new start";
            pass(HOUR);
            expectLives(4, "an hour later");
        }
}

/// The device counts since it was started.
TEST_F(OneClockTest, no_date_gives_or_takes_anything_until_the_device_is_started_anew)
{
    // The same name at every start tells the game that the device has been running all along, so
    // its count of seconds can be compared across starts.
    boot = "this morning";
    // One start with a network, so that the server's time is known before the offline starts.
    take(folder, 1);
    take(folder, 2 * DAY, false, -DAY);
    lose(4);
    pass(HOUR / 3);
    // The date leaps ahead by two days, but only forty minutes have passed since the lives were
    // lost: enough for two, not for all four.
    take(folder, HOUR / 3, false, DAY);
    expectLives(2, "set ahead, without a network");
    take(folder, 1, false, -365 * DAY);
    expectLives(2, "set back");
    winAnHour();
    take(folder, HOUR / 2, true);
    // Some 59 minutes of the hour are over after this, including the nine seconds of take, and the
    // two minutes below cross its end. The count is still 2 then, so no lives grew back meanwhile.
    pass(HOUR / 2 - MINUTE);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "as the server says";
    pass(2 * MINUTE);
    expectLives(2, "then they cost something again");
}

/// By a chest, a film and a purchase, whenever the game is killed.
TEST_F(OneClockTest, what_was_won_and_paid_for_is_there_once_whatever_the_date)
{
    constexpr int64_t YEAR = 365 * DAY;
    // The expected totals run on through all rounds, so a gift that is lost or repeated in one
    // round also shows in the later ones.
    int coins = UserModel::current().coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
    for (const int64_t error : {-YEAR, DAY})
        for (const bool isOnline : {true, false}) {
            SCOPED_TRACE(std::to_string(error) + (isOnline ? ", online" : ", offline"));
            take(folder, HOUR, isOnline, error);
            AdMediationModel& ads = AdMediationModel::current();
            if (isOnline) { // or else there is no film, and nobody takes money
                const AdPlacementVO* film = ads.getItem(AdMediationModel::AD_COINS);
                ASSERT_TRUE(film);
                coins += AdMediationModel::getCoins(*film);
                ads.showAdsAndGetAward(AdMediationModel::AD_COINS);
                pass(15);
                // The network goes before the purchase, so its report has to wait and survive the
                // kill in the next take.
                GameRun::command("network off");
                coins += ProductsModel::current().getProductById("1001")->award.coins;
                ProductsModel::current().purchaseProduct("1001");
            }
            const Value chest = *Json::read(R"({"coins": 30, "helpers": [{"helper": "bomb", "amount": 1}]})");
            // As in winAnHour, the server is told and the device takes the same award itself.
            CallsMap::current().universalAward(chest);
            Awards::take(RewardVO::read(chest));
            coins += 30;
            ++bombs;
            // The first start sends what waits, still by the wrong clock. The second has the right
            // clock and would show an award that is counted twice. Memory and the stored record
            // must agree both times.
            for (int start = 0; start < 2; ++start) {
                take(folder, MINUTE, true, start == 0 ? error : 0);
                pass(MINUTE);
                EXPECT_EQ(UserModel::current().coins(), coins);
                EXPECT_EQ(stored()["userData"]["coins"].whole(), coins);
                EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs);
            }
        }
}

/// Players set it ahead for new lives.
TEST_F(OneClockTest, a_clock_that_is_set_ahead_ends_nothing)
{
    constexpr int64_t MONTH = 30 * DAY;
    const auto event = [] { return LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING).front(); };
    const auto isEndlessSetOn = [] { return EndGameLoopModel::current().expireTime() > 0; };
    const auto comeToTheMap = [&] {
        Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
        EndGameLoopModel::current().setMapActive(true);
        pass(5);
    };
    comeToTheMap();
    ASSERT_TRUE(event()->isActiveStarted());
    CallsMap::current().startEndGame(7, 10);
    pass(2);
    // The call went to the server, and a new start shows that the device has the state from there.
    take(folder, 1);
    pass(2);
    ASSERT_TRUE(isEndlessSetOn());

    // Only a minute has really passed. Offline, the device may take the event for finished, but it
    // must not close it for good.
    take(folder, MINUTE, false, MONTH);
    comeToTheMap();
    EXPECT_FALSE(event()->isActiveStarted()) << "as far as the device knows";
    EXPECT_TRUE(LiveOpsModel::current().getStartEvents().empty()) << "but nobody says goodbye";
    EXPECT_TRUE(isEndlessSetOn());
    GameRun::command("network on");
    pass(MINUTE);
    EXPECT_TRUE(event()->isActiveStarted()) << "the server knows better";
    take(folder, MINUTE);
    comeToTheMap();
    EXPECT_TRUE(event()->isActiveStarted());
    EXPECT_TRUE(isEndlessSetOn());

    // This time the month is real. Without a network it looks just like the false one above, so
    // the event stays unacknowledged until the server has answered.
    take(folder, MONTH, false);
    comeToTheMap();
    EXPECT_FALSE(event()->ack);
    GameRun::command("network on");
    pass(MINUTE);
    EXPECT_FALSE(isEndlessSetOn()) << "now it is over indeed";
}

TEST_F(OneClockTest, an_answer_that_was_long_on_its_way_sets_no_countdown_back)
{
    lose(1);
    pass(1);
    // The moment of the next life, not the seconds left. It stays the same while the countdown
    // runs properly, so any jump shows as a difference from `next`.
    const auto nextLife = [] { return serverTime + lives().timeToNextLife(); };
    const int64_t next = nextLife();
    for (const char* network : {"network slow 30", "network on"}) {
        SCOPED_TRACE(network);
        run->command(network);
        // Cleared so that the check at the end proves an answer from this round.
        LoadController::IS_ENDPOINT_INITED = false;
        LoadController::current().loadInitEndpoint();
        for (int second = 0; second < 150; ++second) {
            run->play(1);
            ASSERT_NEAR(ServerClock::current().now(), serverTime, 1) << second;
            ASSERT_NEAR(nextLife(), next, 1) << second;
            // A second request, this time for the lives alone. On the slow network its answer is
            // also at least thirty seconds old on arrival; taken as fresh, it would move `next` by
            // more than the one second allowed.
            if (second == 40)
                lives().getLives();
        }
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
    }
}

/// The first answer after such a start may be the one that brings them: in a level nobody asks for the player's record.
TEST_F(OneClockTest, lives_that_are_bought_by_a_wrong_clock_last_as_long)
{
    for (const int64_t error : {-DAY, DAY}) {
        SCOPED_TRACE(error);
        // Offline, so the wrong clock is not corrected before the level is open. Level 12 can be
        // opened because SetUp has won it.
        take(folder, 2 * DAY, false, error);
        ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(12));
        GameRun::command("network on");
        lives().buyLives("5002");
        pass(5 * MINUTE);
        EXPECT_TRUE(lives().hasUnlimitedLives());
        // With the five minutes above this makes 65, so the bought hour must have ended whichever
        // way the clock was wrong.
        pass(HOUR);
        expectLives(3, "an hour later");
    }
}

/// While a film still shows its last picture, the device may hear from the server.
TEST_F(OneClockTest, the_coins_of_a_film_show_once)
{
    AdMediationModel& ads = AdMediationModel::current();
    const int before = UserModel::current().coins();
    ads.showAdsAndGetAward(AdMediationModel::AD_COINS);
    // Waits up to ten seconds for the film, in short steps so as not to miss it.
    for (int tenth = 0; tenth < 100 && !ads.isFilmRunning(); ++tenth)
        run->play(0.1);
    ASSERT_TRUE(ads.isFilmRunning());
    run->play(0.1);
    // Sent by hand, so the coins are awarded while the film is still on the screen.
    Ads::current().send(Ads::Event::COMPLETED, {Ads::Kind::REWARDED});
    run->play(0.1);
    const int after = UserModel::current().coins();
    EXPECT_GT(after, before);
    // The server's answer arrives between the award and the end of the film. Neither it nor the
    // film's end may change the coins again.
    LoadController::current().loadInitEndpoint();
    run->play(1);
    EXPECT_TRUE(ads.isFilmRunning());
    EXPECT_EQ(UserModel::current().coins(), after);
    run->play(5);
    EXPECT_FALSE(ads.isFilmRunning());
    EXPECT_EQ(UserModel::current().coins(), after);
    // The number on display is kept apart from the real one and must have caught up once the film
    // is gone.
    EXPECT_EQ(UserModel::current().shownCoins(), after);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), after);
}

} // namespace
