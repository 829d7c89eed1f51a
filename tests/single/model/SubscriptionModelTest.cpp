/*
 * Runs a complete game against a test server and checks what a subscription gives, how long it
 * lasts and when its daily gift is due. A test begins a subscription with a purchase or with
 * `activate`, lets time pass by playing or by moving the clock, and then compares the models with
 * the stored record and the calls that the server received. Two tests restart the game by
 * replacing `run` but keep `folder`, so the new run finds the data of the old one.
 */
#include "model/SubscriptionModel.h"

#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "single/GameTest.h"
#include "single/OtherDevice.h"

namespace {

struct SubscriptionModelTest : GameTest {
    static SubscriptionModel& subscription() { return SubscriptionModel::current(); }
    // Both times are in seconds. With a cooldown of 0 a gift is due at once; with 100, none may
    // come while the test plays 8 seconds.
    static void activate(int expire, int cooldown)
    {
        subscription().setActive(Value::record({{"expire", expire}, {"cooldown", cooldown}}));
    }
    // The count includes earlier calls, so a test that expects no further gift must compare it
    // with a count taken before.
    int gifts() const
    {
        const auto calls = server.receivedCalls();
        return static_cast<int>(std::ranges::count(calls, "subscriptionAward", &GameServer::Call::endpoint));
    }
};

TEST_F(SubscriptionModelTest, benefits_end_with_the_subscription)
{
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    activate(5, 100);
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 2);
    EXPECT_TRUE(SubscriptionModel::hasUnlimitedLamp());
    EXPECT_FALSE(subscription().showAwarding);
    // Eight seconds are enough to pass the end after 5 seconds, but not the cooldown of 100, so no
    // gift may be requested.
    run->play(8);
    EXPECT_FALSE(subscription().isActive());
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    EXPECT_FALSE(SubscriptionModel::hasUnlimitedLamp());
    EXPECT_EQ(gifts(), 0);

    // These 100 seconds pass without a subscription. If they were subtracted from the next one,
    // about 900 of its 1000 seconds would be left, which is below the limit of 990.
    run->play(100);
    activate(1000, 0);
    run->play(1);
    EXPECT_GT(subscription().expireTme(), 990) << "the time before the new subscription must not be subtracted";
    EXPECT_TRUE(subscription().showAwarding);
    EXPECT_EQ(gifts(), 1);

    subscription().loadData(*Json::read(R"({"awards": [{"id": 1, "enabled": false}]})"));
    activate(1000, 0);
    EXPECT_FALSE(subscription().isActive()) << "a subscription without any benefit is not active";
}

/// The lives must be stored before their animation ends. Otherwise the player could buy lives that he already has.
TEST_F(SubscriptionModelTest, the_lives_of_the_daily_gift_are_added_immediately)
{
    // The stored number can only equal the gift if no lives are left before the purchase.
    GameRun::reduceLivesTo();
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    const int gift = subscription().getAvailableSubscription().at(SubscriptionAwardVO::LIVES).quantity;
    EXPECT_EQ(StorageManager::current().getUserData()["lives"]["lives"].integer(), gift);
    EXPECT_EQ(storedRecord()["lives"]["lives"].integer(), gift);
}

/// A player can buy two subscriptions, for example if the first purchase had to be approved by somebody else.
TEST_F(SubscriptionModelTest, two_subscriptions_last_twice_as_long)
{
    // The free time of 12 hours is added once, not per purchase: two weeks give 1,209,600 + 43,200
    // seconds. The tolerance of 60 covers the seconds that are played.
    constexpr int WEEK = 7 * 86'400, FREE_TIME = 43'200;
    for (const int weeks : {1, 2}) {
        ProductsModel::current().purchaseProduct("4001");
        run->play(3);
        EXPECT_NEAR(subscription().expireTme(), weeks * WEEK + FREE_TIME, 60);
        EXPECT_EQ(subscription().daysLeft(), std::to_string(7 * weeks));
        start();
        EXPECT_EQ(subscription().daysLeft(), std::to_string(7 * weeks)) << "after a restart";
    }
}

/// The player starts a bit earlier each day. On some days the game is restarted, on others it was only in the
/// background.
TEST_F(SubscriptionModelTest, there_is_a_gift_for_each_day_of_the_subscription)
{
    constexpr int DAYS = 7, GIFT = 150;
    // Sessions are less than 24 hours apart, so a gift must depend on the day and not on a full
    // day having elapsed.
    constexpr double SECONDS_BETWEEN_SESSIONS = 23.5 * 3600;
    const auto coins = [] { return UserModel::current().coins(); };
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    const int coinsAfterPurchase = coins(); // includes the first gift
    for (int day = 1; day < DAYS + 2; ++day) {
        if (day % 3 == 0) {
            // The time is in milliseconds. It is read before the old run ends and set again in the
            // new one, so that restarts continue the same timeline.
            const int64_t next = Clock::current().unixTime() + static_cast<int64_t>(1000 * SECONDS_BETWEEN_SESSIONS);
            run.reset();
            run = std::make_unique<GameRun>(server.address(), folder);
            Clock::current().setUnixTime(next);
        } else {
            run->application.deactivate();
            Clock::current().advance(SECONDS_BETWEEN_SESSIONS);
            run->application.activate();
        }
        run->play(0); // updates the server's clock
        run->play(8);
        // The purchase already gave the first of seven gifts, so the sum grows until day 6 and
        // then stays at 900 coins, although the subscription still has its free time on day 7,
        // after 164.5 of 180 hours.
        EXPECT_EQ(coins(), coinsAfterPurchase + GIFT * std::min(day, DAYS - 1)) << "day " << day;
        EXPECT_EQ(coins(), storedRecord()["userData"]["coins"].integer()) << "day " << day;
    }
}

/// The game was in the background on the phone since the day before, so it doesn't know that the tablet has already
/// taken today's gift.
TEST_F(SubscriptionModelTest, a_gift_that_was_taken_on_another_device_is_not_given_again)
{
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    run->application.deactivate();
    Clock::current().advance(86'400);
    run->syncServerTime();
    const OtherDevice tablet{server};
    tablet.receiveDailyGift(150);
    // Both values are read after the tablet took its gift and before the phone wakes up. The phone
    // must therefore end with the tablet's coins and make no award call of its own.
    const int64_t coins = storedRecord()["userData"]["coins"].integer();
    const int giftsBefore = gifts();
    run->application.activate();
    run->play(8);
    EXPECT_EQ(gifts(), giftsBefore);
    EXPECT_EQ(UserModel::current().coins(), coins);
}

TEST_F(SubscriptionModelTest, the_time_left_is_shown_in_its_largest_unit)
{
    // Days and hours are rounded to the nearest number: 3:40 hours become 4, and one second less
    // than 1.5 hours becomes 1. Below one hour, minutes and seconds are shown without a unit.
    const struct {
        int seconds;
        std::string number, unit;
    } cases[] = {{25 * 3600, "1", "day"},
                 {3 * 3600 + 40 * 60, "4", "hours"},
                 {5400 - 1, "1", "hour"},
                 {3600, "1", "hour"},
                 {3599, "59:59", ""}};
    for (const auto& test : cases) {
        activate(test.seconds, 1);
        EXPECT_EQ(subscription().daysLeft(), test.number);
        EXPECT_EQ(subscription().timeLabel(), test.unit);
    }
}

/// Today's gift must not be given again if the player has already taken it.
TEST_F(SubscriptionModelTest, a_server_that_has_lost_its_data_gets_the_remaining_days_of_the_subscription)
{
    constexpr int DAY = 86'400;
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    // The gifts left are the days left without today's: 7 - 1 = 6, then 4 - 1 = 3. In the second
    // round, the server of the first round no longer exists when `coins` is read, so today's gift
    // is still to come.
    for (const auto& [seconds, days, gifts, expectedGiftsLeft] : {std::tuple{600, "7", 0, 6}, {3 * DAY, "4", 1, 3}}) {
        run->suspend(seconds);
        run->play(2);
        const int coins = UserModel::current().coins();
        run.reset();
        const GameServer emptyServer(SERVER_OPTIONS);
        run = std::make_unique<GameRun>(emptyServer.address(), folder, Device{.time = serverTime * 1000});
        run->play(8);
        const int gift = subscription().getAvailableSubscription().at(SubscriptionAwardVO::COINS).quantity;
        EXPECT_EQ(subscription().daysLeft(), days);
        EXPECT_EQ(UserModel::current().coins(), coins + gift * gifts);
        EXPECT_EQ(emptyServer.playerRecord(GameRun::userId())["server"]["subscription"]["gifts"].integer(),
                  expectedGiftsLeft);
    }
}

} // namespace
