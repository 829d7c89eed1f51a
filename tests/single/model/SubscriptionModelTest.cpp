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
    static void activate(int expire, int cooldown)
    {
        subscription().setActive(Value::record({{"expire", expire}, {"cooldown", cooldown}}));
    }
    int gifts() const
    {
        const auto calls = server.calls();
        return static_cast<int>(std::ranges::count(calls, "subscriptionAward", &GameServer::Call::endpoint));
    }
};

TEST_F(SubscriptionModelTest, benefits_last_as_long_as_it_runs)
{
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    activate(5, 100);
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 2);
    EXPECT_TRUE(SubscriptionModel::hasUnlimitedLamp());
    EXPECT_FALSE(subscription().showAwarding);
    run->play(8);
    EXPECT_FALSE(subscription().isActive());
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    EXPECT_FALSE(SubscriptionModel::hasUnlimitedLamp());
    EXPECT_EQ(gifts(), 0);

    run->play(100);
    activate(1000, 0);
    run->play(1);
    EXPECT_GT(subscription().expireTme(), 990) << "what passed before does not count";
    EXPECT_TRUE(subscription().showAwarding);
    EXPECT_EQ(gifts(), 1);

    subscription().loadData(*Json::read(R"({"awards": [{"id": 1, "enabled": false}]})"));
    activate(1000, 0);
    EXPECT_FALSE(subscription().isActive()) << "without a benefit there is nothing to run";
}

/// Nobody buys lives while those that he has paid for still fall onto the map.
TEST_F(SubscriptionModelTest, the_gifts_lives_are_there_at_once)
{
    GameRun::loseLives();
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    const int gift = subscription().getAvailableSubscription().at(SubscriptionAwardVO::LIVES).quantity;
    EXPECT_EQ(StorageManager::current().getUserData()["lives"]["lives"].whole(), gift);
    EXPECT_EQ(stored()["lives"]["lives"].whole(), gift);
}

/// Somebody else has agreed to the first one when he had bought another.
TEST_F(SubscriptionModelTest, whoever_pays_twice_has_twice_as_long)
{
    constexpr int WEEK = 7 * 86'400, PRESENT = 43'200;
    for (const int weeks : {1, 2}) {
        ProductsModel::current().purchaseProduct("4001");
        run->play(3);
        EXPECT_NEAR(subscription().expireTme(), weeks * WEEK + PRESENT, 60);
        EXPECT_EQ(subscription().daysLeft(), std::to_string(7 * weeks));
        start();
        EXPECT_EQ(subscription().daysLeft(), std::to_string(7 * weeks)) << "at the next start";
    }
}

/// To somebody who plays each evening a little earlier, whether his phone has kept the game or not.
TEST_F(SubscriptionModelTest, there_is_a_gift_for_each_day_that_was_paid_for)
{
    constexpr int DAYS = 7, GIFT = 150;
    constexpr double PAUSE = 23.5 * 3600;
    const auto coins = [] { return UserModel::current().coins(); };
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    const int bought = coins(); // with the first gift
    for (int day = 1; day < DAYS + 2; ++day) {
        if (day % 3 == 0) {
            const int64_t next = Clock::current().unixTime() + static_cast<int64_t>(1000 * PAUSE);
            run.reset();
            run = std::make_unique<GameRun>(server.address(), folder);
            Clock::current().setUnixTime(next);
        } else {
            run->application.deactivate();
            Clock::current().advance(PAUSE);
            run->application.activate();
        }
        run->play(0); // the server's clock follows
        run->play(8);
        EXPECT_EQ(coins(), bought + GIFT * std::min(day, DAYS - 1)) << "day " << day;
        EXPECT_EQ(coins(), stored()["userData"]["coins"].whole()) << "day " << day;
    }
}

/// The phone has slept since yesterday, and thinks that it still has to come.
TEST_F(SubscriptionModelTest, the_gift_that_was_taken_on_the_tablet_does_not_fall_again)
{
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    run->application.deactivate();
    Clock::current().advance(86'400);
    run->tellServer();
    const OtherDevice tablet{server};
    tablet.takeGift(150);
    const int64_t coins = stored()["userData"]["coins"].whole();
    const int asked = gifts();
    run->application.activate();
    run->play(8);
    EXPECT_EQ(gifts(), asked);
    EXPECT_EQ(UserModel::current().coins(), coins);
}

TEST_F(SubscriptionModelTest, the_time_left_is_told_in_its_largest_unit)
{
    const struct {
        int seconds;
        std::string number, unit;
    } cases[] = {{25 * 3600, "1", "day"},
                 {3 * 3600 + 40 * 60, "4", "hours"},
                 {5400 - 1, "1", "hour"},
                 {3600, "1", "hour"},
                 {3599, "59:59", ""}};
    for (const auto& each : cases) {
        activate(each.seconds, 1);
        EXPECT_EQ(subscription().daysLeft(), each.number);
        EXPECT_EQ(subscription().timeLabel(), each.unit);
    }
}

/// With today's gift taken, which does not come again.
TEST_F(SubscriptionModelTest, a_server_that_has_lost_its_players_hears_of_the_days_that_are_left)
{
    constexpr int DAY = 86'400;
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 500, .stars = 1});
    ProductsModel::current().purchaseProduct("4001");
    run->play(3);
    for (const auto& [seconds, days, gifts, left] : {std::tuple{600, "7", 0, 6}, {3 * DAY, "4", 1, 3}}) {
        run->freeze(seconds);
        run->play(2);
        const int coins = UserModel::current().coins();
        run.reset();
        const GameServer anew(SERVER);
        run = std::make_unique<GameRun>(anew.address(), folder, Device{.time = serverTime * 1000});
        run->play(8);
        const int gift = subscription().getAvailableSubscription().at(SubscriptionAwardVO::COINS).quantity;
        EXPECT_EQ(subscription().daysLeft(), days);
        EXPECT_EQ(UserModel::current().coins(), coins + gift * gifts);
        EXPECT_EQ(anew.player(GameRun::user())["server"]["subscription"]["gifts"].whole(), left);
    }
}

} // namespace
