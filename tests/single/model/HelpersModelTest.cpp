/*
 * Checks how HelpersModel prices, sells, awards and activates boosters, using a small table that
 * SetUp loads. useHelper takes a booster from the stock or buys a pack; if the coins don't
 * suffice, the wish stays open until more arrive. Each activation is sent as an event, and the
 * fixture appends its name to usedHelpers, which thus shows what took effect and in which order.
 * Amounts are compared in the model and in the server's record, so the tests let the game play for
 * a moment before they look at the latter.
 */
#include "model/HelpersModel.h"

#include "codec/Json.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "model/GameModel.h"
#include "single/GameTest.h"

namespace {

struct HelpersModelTest : GameTest, Owner {
    std::string usedHelpers;

    void SetUp() override
    {
        GameTest::SetUp();
        // A bomb costs 100, comes in packs of three and gets dearer by 50 with a purchase, up to
        // 180. The shuffle has a cooldown of 5, and the clock costs nothing and has no options.
        helpers().loadHelpers(Json::read(R"([
            ["bomb", "inGame", 100, "coins", true, 20, {"amount": 3, "increasePriceOf": 50, "maxPrice": 180}],
            ["shuffle", "inGame", 40, "coins", true, 1, {"amount": 1, "coolDown": 5}],
            ["refillLives", "fixed", 200, "coins", false, 1, {"amount": 2}],
            ["clock", "fixed", 0, "coins", false, 1],
            ["life", "preLevel", 0, "coins", true, 1]])")
                                  .value());
        // The player starts without boosters, so a first use can't be served from the stock.
        helpers().loadUserHelpers(Value::list());
        Context::dispatcher().addListener<HelperEvent>(HelperEvent::ACTIVATE_HELPER, *this,
                                                       [this](const HelperEvent& e) { usedHelpers += e.helper + " "; });
    }
    // The listener captures this fixture, so it has to go before the fixture does.
    void TearDown() override { removeCallbacks(); }
    static HelpersModel& helpers() { return HelpersModel::current(); }
    static int coins() { return UserModel::current().coins(); }
    // A booster that the record doesn't contain counts as 0, like one that is used up.
    int amountAtServer(const std::string& name) const
    {
        const Value all = storedRecord()["helpers"];
        for (const Value& helper : all.items())
            if (helper["name"] == name)
                return static_cast<int>(helper["amount"].integer());
        return 0;
    }
};

TEST_F(HelpersModelTest, a_purchase_adds_a_pack_and_raises_the_price_until_the_next_level)
{
    // A pack of three bombs leaves 2, because one is used at once, and the price rises from 100 to
    // 150. The shuffle comes singly, so two uses are two purchases at the same price. The two
    // pieces of refillLives both stay in the stock after the use.
    const struct {
        const char* name;
        int uses, price, stock; // `price`: after these uses; `stock`: boosters that are left
    } cases[] = {{"bomb", 1, 150, 2}, {"shuffle", 2, 40, 0}, {"refillLives", 1, 200, 2}, {"clock", 1, 0, 0}};
    for (const auto& [name, uses, price, stock] : cases) {
        for (int i = 0; i < uses; ++i)
            EXPECT_TRUE(helpers().useHelper(name)) << name;
        EXPECT_EQ(helpers().getHelper(name)->cost, price) << name;
        EXPECT_EQ(helpers().getAmount(name), stock) << name;
        run->play(1);
        EXPECT_EQ(amountAtServer(name), stock) << name;
    }
    EXPECT_EQ(usedHelpers, "bomb shuffle shuffle refillLives clock ");
    // Each purchase is charged at the price before its rise, so the bomb costs 100 and not 150,
    // and 120 coins are left.
    EXPECT_EQ(coins(), 500 - 100 - 2 * 40 - 200);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins());
    EXPECT_TRUE(helpers().hasBoughtHelpers());
    EXPECT_FALSE(helpers().useHelper("life")) << "`useHelper` must refuse a booster that is not for levels";
    helpers().restoreAllCosts();
    EXPECT_EQ(helpers().getHelper("bomb")->cost, 100);
}

TEST_F(HelpersModelTest, free_uses_do_not_reduce_the_stock)
{
    helpers().addHelpers("bomb", 2);
    // The next two uses are free for different reasons, the first by the price of zero and the
    // second by the option. The third, with normal prices again, takes one of the two bombs, so no
    // coins are needed.
    helpers().makeZeroCost("bomb"); // as during the tutorial about this booster
    EXPECT_TRUE(helpers().useHelper("bomb"));
    EXPECT_TRUE(helpers().useHelper("bomb", {.isFree = true}));
    helpers().restoreAllCosts();
    EXPECT_TRUE(helpers().useHelper("bomb"));
    run->play(1);
    EXPECT_EQ(usedHelpers, "bomb bomb bomb ");
    EXPECT_EQ(helpers().getAmount("bomb"), 1);
    EXPECT_EQ(amountAtServer("bomb"), 1);
    EXPECT_EQ(coins(), 500);
}

/// The game can request the player record on the map and get it when a level has begun.
TEST_F(HelpersModelTest, a_new_player_record_does_not_change_prices_during_a_level)
{
    helpers().loadHelpers(LoadController::current().gameData()["HELPERS"]);
    GameRun::setCoins(1000);
    helpers().makeZeroCost("bomb"); // as during the tutorial about this booster
    EXPECT_TRUE(helpers().useHelper("shuffle"));
    // Read from the model, because the price depends on the game's own table here, not on that of
    // SetUp.
    const int raisedPrice = helpers().getHelper("shuffle")->cost;
    Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
    run->play(3);
    ASSERT_TRUE(LoadController::IS_ENDPOINT_INITED);
    // Both the price of zero and the raised one must outlive the new record. They end with
    // restoreAllCosts.
    EXPECT_EQ(helpers().getHelper("bomb")->cost, 0);
    EXPECT_EQ(helpers().getHelper("shuffle")->cost, raisedPrice);
    helpers().restoreAllCosts();
    EXPECT_GT(helpers().getHelper("bomb")->cost, 0);
}

TEST_F(HelpersModelTest, a_booster_that_was_too_expensive_is_bought_as_soon_as_the_player_has_enough_coins)
{
    enum class End { NONE, BEFORE, AFTER };
    // Each case starts with 20 coins and a bomb costs 100. 80 more pay for it exactly, 40 more
    // leave 60, and 200 more would suffice but stay unspent at 220 because the level ends.
    const struct {
        const char* description;
        int addedCoins;
        End levelEnd;  // before or after the player gets the coins
        int coinsLeft; // coins in the end; 0 if the booster was bought
    } cases[] = {{"enough", 80, End::NONE, 0},
                 {"too few", 40, End::NONE, 60},
                 {"enough, but after the level", 200, End::BEFORE, 220},
                 {"enough, but just before the end of the level", 200, End::AFTER, 220}};
    for (const auto& [description, addedCoins, levelEnd, coinsLeft] : cases) {
        GameRun::setCoins(20);
        usedHelpers.clear();
        // All cases run in one game, so the price that a purchase has raised must be reset for the
        // next one.
        helpers().restoreAllCosts();
        EXPECT_FALSE(helpers().useHelper("bomb"));
        const auto endLevel = [] {
            Context::dispatcher().send(GameEvent::END_GAME_CALLED);
            PopUpManager::current().closeAllPanels();
        };
        run->play(1);
        if (levelEnd == End::BEFORE)
            endLevel();
        UserModel::current().addCoins(addedCoins);
        // Long enough for the model to notice the coins, but too short for the delivery, so that
        // End::AFTER falls between the two.
        run->play(0.1);
        if (levelEnd == End::AFTER)
            endLevel();
        run->play(1);
        // Touches the coins again without changing the sum. A wish that wrongly outlived the end
        // of the level would get another chance to be fulfilled here.
        UserModel::current().addCoins(0);
        run->play(1);
        EXPECT_EQ(coins(), coinsLeft) << description;
        EXPECT_EQ(usedHelpers, coinsLeft == 0 ? "bomb " : "") << description;
        // A negative award removes the rest of the pack. Otherwise the next case would use a bomb
        // from the stock and not need coins.
        helpers().awardHelper("bomb", -helpers().getAmount("bomb"));
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(HelpersModelTest, a_second_tap_while_a_booster_is_being_delivered_costs_nothing)
{
    GameRun::setCoins(20);
    EXPECT_FALSE(helpers().useHelper("shuffle"));
    UserModel::current().addCoins(100);
    run->play(0.1);
    // The delivery has begun but isn't finished. The second tap completes it at once, so 20 + 100
    // - 40 = 80 coins are left and there is one activation, even after two more seconds.
    EXPECT_TRUE(helpers().isHelperPending());
    EXPECT_TRUE(helpers().useHelper("shuffle"));
    EXPECT_FALSE(helpers().isHelperPending());
    run->play(2);
    EXPECT_EQ(coins(), 80);
    EXPECT_EQ(usedHelpers, "shuffle ");
}

TEST_F(HelpersModelTest, only_some_boosters_can_be_gifts_and_each_has_a_cooldown)
{
    // Two of the four messages count: "life" can't be a gift, and the last message has no data.
    helpers().registerMessages(Json::read(R"([{"id": "1", "data": {"gift": "shuffle"}},
                                              {"id": "2", "data": {"gift": "refillLives"}},
                                              {"id": "3", "data": {"gift": "life"}}, {"id": "4"}])")
                                   .value());
    ASSERT_EQ(helpers().giftsPendingAccept(), 2);
    // Accepting uses up the message, adds one booster and starts the cooldown of 5 from the table.
    helpers().acceptGift("shuffle", "1");
    EXPECT_EQ(helpers().giftsPendingAccept(), 1);
    EXPECT_EQ(helpers().getAmount("shuffle"), 1);
    EXPECT_EQ(helpers().getCooldown("shuffle"), 5);
    run->play(3.1);
    // 5 - 3.1 is 1.9, and the tolerance allows for rounding to whole seconds. After 6.1 seconds
    // the cooldown must stop at 0 and not become negative.
    EXPECT_NEAR(helpers().getCooldown("shuffle"), 2, 1);
    run->play(3);
    EXPECT_EQ(helpers().getCooldown("shuffle"), 0);
}

} // namespace
