/*
 * Checks when a progressive sale may start, how long it runs and what prevents it. DealsModel
 * takes the data of the server and judges the conditions, while the state of the sale is read back
 * from ProfileModel. The event PROGRESSIVE_SALE_ENABLE asks for a start, which also opens the
 * panel.
 */
#include "model/DealsModel.h"

#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "model/ProfileModel.h"
#include "single/GameTest.h"

namespace {

struct DealsModelTest : GameTest {
    // Gives 0 if there is no sale, so the tests can compare without asking first.
    static int cooldown()
    {
        const auto sale = ProfileModel::current().progressiveSale();
        return sale ? sale->secondsLeft() : 0;
    }
    // Writes its three fields into the caller's record. The default argument is evaluated at each
    // call, so such calls don't share a record.
    static void load(int cooldown, const Value& data = Value::record())
    {
        data.set("statusFlag", true);
        data.set("saleId", "9001");
        data.set("progressiveSaleCooldown", cooldown);
        DealsModel::current().loadProgressiveSaleData(data);
    }
    static void setCoins(int coins) { GameRun::setCoins(coins); }
};

TEST_F(DealsModelTest, whole_hours_are_shortened_by_a_second)
{
    // 5400 seconds are an hour and a half and stay as they are. 0 is a multiple of an hour too,
    // but must stay 0, which means no sale, and not become -1.
    for (const auto& [received, expected] : {std::pair{3600, 3599}, {7200, 7199}, {5400, 5400}, {0, 0}}) {
        load(received);
        EXPECT_EQ(cooldown(), expected);
        EXPECT_EQ(ProfileModel::current().isProgressiveSale(), expected > 0);
    }
    EXPECT_EQ(DealsModel::current().progressiveSaleInitCooldown(), 86'400) << "the default of the game";
    // The default from the server is shortened in the same way, while the game's own default of 24
    // hours isn't.
    load(0, Value::record({{"defaultClientCooldown", 3600}}));
    EXPECT_EQ(DealsModel::current().progressiveSaleInitCooldown(), 3599);
    DealsModel::current().loadProgressiveSaleData({});
    EXPECT_FALSE(DealsModel::PROGRESSIVE_SALE_ENABLED);
    EXPECT_EQ(cooldown(), 0);
}

TEST_F(DealsModelTest, a_sale_starts_only_for_players_with_few_coins)
{
    const Value conditions = Value::record({{"currency_balance", 500}});
    load(0);
    setCoins(0);
    EXPECT_FALSE(DealsModel::current().areConditionsMet()) << "the server has sent no conditions";
    load(0, Value::record({{"realtimeConditions", conditions}}));
    // The limit itself still qualifies: 501 coins are too many, 500 are not.
    setCoins(501);
    EXPECT_FALSE(DealsModel::current().areConditionsMet());
    setCoins(500);
    EXPECT_TRUE(DealsModel::current().areConditionsMet());
    ProfileModel::current().enableSpecialSale("8001");
    EXPECT_FALSE(DealsModel::current().areConditionsMet()) << "another sale is running";
}

TEST_F(DealsModelTest, no_sale_starts_on_a_device_without_a_store)
{
    // The old game must end before the new one starts with the same folder. Assignment alone would
    // create the new one first and destroy the old one afterwards.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("store off");
    run->play(6);
    setCoins(10);
    EXPECT_FALSE(DealsModel::current().areConditionsMet());
    Context::dispatcher().send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
}

TEST_F(DealsModelTest, the_server_decides_how_long_a_sale_runs)
{
    run->loadPanelAssets();
    setCoins(10);
    Context::dispatcher().send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
    EXPECT_TRUE(ProfileModel::current().isProgressiveSale());
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::PROGRESSIVE_SALE_PANEL.name));
    run->play(3);
    // A day has 86,400 seconds, so about 86,397 are left after three, which is within the
    // tolerance.
    EXPECT_NEAR(cooldown(), 86'396, 2);
    start();
    EXPECT_TRUE(ProfileModel::current().isProgressiveSale()) << "the sale continues after a restart";
    // This is an hour longer than a day, so the sale is over.
    run->play(90'000);
    EXPECT_FALSE(ProfileModel::current().isProgressiveSale());
}

} // namespace
