#include "model/SubscriptionModel.h"

#include "codec/Json.h"
#include "single/GameTest.h"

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

TEST_F(SubscriptionModelTest, the_time_left_is_told_in_its_largest_unit)
{
    const struct {
        int seconds;
        std::string number, unit;
    } cases[] = {{25 * 3600, "1", "day"}, {90 * 60, "2", "hours"}, {89 * 60, "1", "hour"}, {3599, "59:59", ""}};
    for (const auto& each : cases) {
        activate(each.seconds, 1);
        EXPECT_EQ(subscription().daysLeft(), each.number);
        EXPECT_EQ(subscription().timeLabel(), each.unit);
    }
}

} // namespace
