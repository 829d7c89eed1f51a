/*
 * Sends the calls of a game to a server with small tables and checks what the player then owns. A
 * test usually makes some calls, moves the clock `now` forward and reads the result, either from
 * the response to a new start of the game or from the server's record of the player. Calls are
 * often repeated, late or from two devices, and must still count once and at the right time. The
 * expected numbers build on a new guest, who has 500 coins, 5 cash and 4 lives.
 */
#include "server/ServerTest.h"

#include <tuple>

namespace {

// `user` is the player in whose name the helpers act, and tests assign it to go on as somebody
// else. `call` and `reportCall` hide the methods of the same name in `ServerTest`, which therefore
// need the prefix when another player is to make the call.
struct PlayerCallsTest : ServerTest {
    std::string user;

    void SetUp() override
    {
        tables = SMALL_TABLES;
        ServerTest::SetUp();
        user = createGuest();
    }
    int64_t coins() const { return server->playerRecord(user)["userData"]["coins"].integer(); }
    Value call(const std::string& endpoint, const std::string& params) const
    {
        return ServerTest::call(endpoint, user, params).value();
    }
    Response reportCall(const std::string& endpoint, const std::string& params) const
    {
        return ServerTest::reportCall(user, endpoint, params);
    }
    /// Sends a call that was made some time ago, as a device does that was offline.
    void reportLate(int64_t secondsAgo, const std::string& endpoint, const std::string& params) const
    {
        // Sends a batch of one call. The age stands beside the parameters, not among them: 1400
        // means that the call was made 1400 seconds before `now`.
        ServerTest::call("processCalls", user,
                         R"([{"endpoint": ")" + endpoint + R"(", "params": )" + params + R"(, "age": )" +
                             std::to_string(secondsAgo) + "}]");
    }
    /// Sends an order to the server and returns its status: 800 if it is valid.
    int64_t verifyPayment(const std::string& package, const std::string& order, const std::string& bought = "",
                          const std::string& payer = "") const
    {
        // `bought` is the package that the receipt names, if it differs from the one asked for,
        // and `payer` the player who sends the order. Left empty, they mean `package` and `user`.
        const Value receipt =
            Value::record({{"orderId", order}, {"productId", "sku" + (bought.empty() ? package : bought)}});
        const Value params =
            Value::record({{"packageId", package}, {"orderId", order}, {"receipt", Json::write(receipt)}});
        return ServerTest::call("verifyPayment", payer.empty() ? user : payer, Json::write(params))
            .value()["transactionStatus"]
            .integer();
    }
    /// Starts the game and returns a part of the response.
    std::string startResponseValue(std::initializer_list<const char*> path) const
    {
        // Each key leads one level deeper; a text such as "0" also selects an element of a list.
        // The result is JSON text, so a string keeps its quotes.
        Value found = startGame(user);
        for (const char* key : path)
            found = found[key];
        return Json::write(found);
    }
    int64_t eventId(const char* category) const
    {
        const Value events = startGame(user)["userData"]["liveOps"];
        for (const Value& event : events.items())
            if (event["category"] == category)
                return event["event_id"].integer();
        return 0;
    }
};

TEST_F(PlayerCallsTest, all_parts_of_a_reward_are_given)
{
    reportCall("universalAward", R"({"awards_data": {"coins": "30", "lives": {"type": "duration", "amount": 1800},
                                 "helpers": [{"helper": "bomb", "amount": 2}, {"helper": "lamp", "amount": 1}]}})");
    EXPECT_EQ(coins(), 530);
    EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"bomb","amount":2},{"name":"lamp","amount":1}])");
    EXPECT_EQ(startResponseValue({"lives", "freeLives"}), "1800");
    now += 1000;
    EXPECT_EQ(startResponseValue({"lives", "freeLives"}), "800") << "the time of unlimited lives must run";

    // The known placement gives 30 coins, 530 + 30 = 560, and the unknown one nothing. 100 seconds
    // later, 500 of the cooldown's 600 seconds are left.
    reportCall("setPlacement", R"({"name": "adCoins"})");
    reportCall("setPlacement", R"({"name": "no such video"})");
    EXPECT_EQ(coins(), 560);
    now += 100;
    EXPECT_EQ(startGame(user)["userData"]["ads_profile"]["placements"][size_t{0}]["cooldown"].integer(), 500);

    EXPECT_TRUE(call("awardActiveTimeBonus", "{}"));
    EXPECT_FALSE(call("awardActiveTimeBonus", "{}")) << "the next reward is not due yet";
    EXPECT_EQ(coins(), 570);
}

/// Each device reports its own items. Earlier versions of the game also reported full treasures, and when one was
/// opened.
TEST_F(PlayerCallsTest, a_treasure_filled_on_two_devices_is_paid_once)
{
    // Returns the full treasures that are still to be opened as text, for example "1_1,", or an
    // empty text if the player has no chest.
    const auto waiting = [this](const std::string& player) {
        const Value items = server->playerRecord(player)["items"];
        for (const Value& item : items.items())
            if (item["name"] == "chest")
                return item["info"].text();
        return std::string();
    };
    const auto find = [this](const std::string& player, const char* item, const char* levels) {
        ServerTest::reportCall(player, "addItem",
                               R"({"item": ")" + std::string(item) + R"(", "amount": 1, "info": ")" + levels + R"("})");
    };
    startGame(MEMBER_ID, MEMBER_LOGIN);
    // The account has item1 from levels 7 and 21 and item2 from level 7; the guest has item1 from
    // 7 and 8. Neither is enough, but the merge combines both lists and so fills treasure 1_1.
    find(MEMBER_ID, "item1", "7,");
    find(MEMBER_ID, "item2", "7,");
    find(MEMBER_ID, "item1", "21,");
    find(user, "item1", "7,8,");
    EXPECT_EQ(waiting(MEMBER_ID) + waiting(user), "")
        << "one of the items was found in the next zone, so no treasure is full yet";
    ASSERT_TRUE(mergeGuest(MEMBER_ID, user).value());
    EXPECT_EQ(waiting(MEMBER_ID), "1_1,");
    // From here on `coins` and `reportCall` mean the account. Both devices report the opening of
    // 1_1, and since the reward names its treasure, the second report can be recognized and pays
    // nothing.
    user = MEMBER_ID;
    const int64_t before = coins();
    for (int device = 0; device < 2; ++device)
        reportCall("universalAward", R"({"awards_data": {"coins": 30}, "treasure": "1_1"})");
    EXPECT_EQ(coins(), before + 30);

    find(user, "item3", "1,");
    EXPECT_EQ(waiting(user), "");
    find(user, "item4", "1,");
    EXPECT_EQ(waiting(user), "1_2,");
    // An earlier game reports the chest itself, removes it when it is opened and names no treasure
    // with the reward. The removed chest must not come back when the next item is found, and 30
    // more coins are added to the 30 from above.
    reportCall("addItem", R"({"item": "chest", "amount": 1, "info": "1_2,"})");
    reportCall("removeItem", R"({"item_list": ["chest"]})");
    reportCall("universalAward", R"({"awards_data": {"coins": 30}})");
    find(user, "item5", "1,");
    EXPECT_EQ(waiting(user), "");
    EXPECT_EQ(coins(), before + 60);
}

TEST_F(PlayerCallsTest, a_new_experience_level_gives_coins_and_cash)
{
    reportCall("single/saveUserData", R"({"levelNo": 1, "score": 1500, "stars": 1})");
    const Value player = server->playerRecord(user)["userData"];
    EXPECT_EQ(player["points"].integer(), 150);
    EXPECT_EQ(player["xpLevel"].integer(), 2);
    EXPECT_EQ(player["coins"].integer(), 560);
    EXPECT_EQ(player["cash"].integer(), 8);
}

TEST_F(PlayerCallsTest, a_victory_in_the_newest_level_clears_the_times_of_attempts)
{
    // The entry of the level keeps two times, here 0 and 60 seconds after the start. The third
    // attempt differs in `em` and leaves the entry as it is.
    reportCall("single/removeLife", R"({"level": 1, "em": 0, "difficulty": 0})");
    now += 60;
    reportCall("single/removeLife", R"({"level": 1, "em": 0, "difficulty": 0})");
    now += 60;
    reportCall("single/removeLife", R"({"level": 1, "em": 1, "difficulty": 0})");
    EXPECT_EQ(startResponseValue({"userData", "difficulty"}),
              "[[[0,0," + std::to_string(START_TIME) + "," + std::to_string(START_TIME + 60) + ",0,0]]]");
    reportCall("single/saveUserData", R"({"levelNo": 1, "score": 10, "stars": 1})");
    EXPECT_EQ(startResponseValue({"userData", "difficulty"}), "[[[0,0,0,0,0,0]]]");
    EXPECT_EQ(startResponseValue({"userData", "lastAttempt"}), "0");
}

TEST_F(PlayerCallsTest, lives_are_bought_for_coins)
{
    for (int i = 0; i < 3; ++i)
        reportCall("single/removeLife", "{}");
    EXPECT_FALSE(call("single/buyLives", R"({"package_id": "none"})"));
    EXPECT_FALSE(call("single/buyLives", R"({"package_id": "5002", "price": 200})"))
        << "the price is not the one that the player has seen";
    // Three of four lives are lost at this point. Package 3000 brings the number back to 4 for 200
    // coins, and 5002 gives an hour of unlimited lives.
    EXPECT_TRUE(call("single/buyLives", R"({"package_id": "3000"})"));
    EXPECT_EQ(call("single/getLives", "{}")["lives"].integer(), 4);
    EXPECT_EQ(coins(), 300);
    EXPECT_TRUE(call("single/buyLives", R"({"package_id": "5002"})"));
    EXPECT_EQ(call("single/getLives", "{}")["freeLives"].integer(), 3600);
    EXPECT_FALSE(call("single/buyLives", R"({"package_id": "5002"})")) << "the player has too few coins";
    reportCall("single/removeLife", "{}");
    EXPECT_EQ(call("single/getLives", "{}")["lives"].integer(), 4) << "no life may be lost while lives are unlimited";
}

/// A device that was offline reports its calls late, with their age in seconds.
TEST_F(PlayerCallsTest, late_calls_count_at_the_time_when_they_were_made)
{
    const std::string event = std::to_string(eventId("festival"));
    call("liveOpsStartEvent", R"({"eventId": )" + event + "}");
    // Puts all attempts into one batch. Each consists of two calls of the same age, one that takes
    // a life and one that takes an energy of the event, so both counters go through the same
    // cases.
    const auto lose = [&](int attempts, int64_t secondsAgo) {
        const std::string age = R"("age": )" + std::to_string(secondsAgo);
        std::string batch;
        for (int i = 0; i < attempts; ++i)
            batch += (i == 0 ? "[" : ", ") + (R"({"endpoint": "single/removeLife", "params": {}, )" + age) +
                     R"(}, {"endpoint": "LiveOpsStartLevel", "params": {"eventStep": 1, "eventId": )" + event + "}, " +
                     age + "}";
        ServerTest::call("processCalls", user, batch + "]");
    };
    const auto expect = [&](int64_t lives, int64_t energy, const char* when) {
        // adding 0 makes the server calculate how much energy has grown back
        reportCall("LiveOpsAddLife", R"({"amount": 0, "eventId": )" + event + "}");
        const Value player = startGame(user);
        EXPECT_EQ(player["lives"]["lives"].integer(), lives) << when;
        EXPECT_EQ(player["userData"]["liveOps"][size_t{0}]["lives"][size_t{0}].integer(), energy) << when;
    };
    now += 5000;
    call("single/getLives", "{}"); // another device has loaded the lives, which must not change them
    lose(4, 2500);
    expect(4, 5, "all have grown again since");
    // Lives go from 4 to 0 and energy from 5 to 1. After another 1200 seconds each counter has
    // grown by two, to 2 and 3.
    lose(4, 0);
    expect(0, 1, "just now");
    now += 1200;
    expect(2, 3, "two have grown");
    lose(1, 1000);
    expect(2, 3, "what was lost long before another device has played has grown back");
    // A negative age claims a time in the far future, but the call counts as made now: 2 lives
    // become 1, and 600 seconds later there are 2 again.
    lose(1, -1'000'000'000);
    now += 600;
    expect(2, 3, "nor did anybody play tomorrow");
}

/// Of four lives that were lost offline, two have grown back by the time at which another device is played.
TEST_F(PlayerCallsTest, lives_that_two_devices_have_lost_grow_back_one_after_the_other)
{
    constexpr int LOST_LIVES = 4, WON_LIVES = 2;
    now += 50'000;
    reportCall("single/removeLife", "{}");
    now += 100;
    // These four lives were lost 1300 seconds before the other device played: 4 - 4 = 0, two have
    // grown back by then, and that device loses one, which leaves 1. Counted in the order of
    // arrival, the lives would run out instead.
    for (int i = 0; i < LOST_LIVES; ++i)
        reportLate(1400, "single/removeLife", "{}");
    EXPECT_EQ(startResponseValue({"lives", "lives"}).substr(0, 1), "1");

    now += 50'000;
    reportCall("single/removeLife", "{}");
    // Now two of the four attempts are won and their lives returned, so two are really lost. These
    // have grown back by the time the other device plays, and only its own loss remains: 4 - 1 =
    // 3.
    for (int i = 0; i < LOST_LIVES; ++i) {
        reportLate(1300, "single/removeLife", "{}");
        if (i < WON_LIVES)
            reportLate(1200, "single/addLife", "{}");
    }
    EXPECT_EQ(startResponseValue({"lives", "lives"}).substr(0, 1), "3") << "attempts that were won must cost no life";
}

/// The device sends the time by the server's clock, so its own clock does not matter.
TEST_F(PlayerCallsTest, a_late_reward_counts_from_the_time_that_the_device_sends)
{
    // The reward of 3600 seconds begins 100 seconds after the start and the clock will stand at
    // 1000, so 100 + 3600 - 1000 = 2700 seconds are left.
    const std::string at = R"("at": )" + std::to_string(START_TIME + 100);
    now += 1000;
    ServerTest::call("processCalls", user,
                     R"([{"endpoint": "universalAward", "params": {"awards_data": {"lives": 3600}}, )" + at + "}]");
    EXPECT_EQ(startResponseValue({"lives", "freeLives"}), "2700");
}

/// The calls of two devices arrive in the wrong order.
TEST_F(PlayerCallsTest, late_calls_do_not_reset_newer_times)
{
    server->createPlayer("kim");
    user = MEMBER_ID;
    startGame(user, MEMBER_LOGIN);
    // The call that was made 100 seconds ago arrives before the one from 300 seconds ago. The
    // times below must keep the newer value: 600 - 100 = 500 for the ad, `now` - 100 for the
    // attempt.
    for (const int64_t secondsAgo : {100, 300}) {
        reportLate(secondsAgo, "setPlacement", R"({"name": "adCoins"})");
        reportLate(secondsAgo, "single/removeLife", R"({"level": 1, "em": 0, "difficulty": 0})");
        reportLate(secondsAgo, "single/sendLives", R"({"sendFriends": ["kim"]})");
    }
    const Value player = startGame(user, MEMBER_LOGIN), data = player["userData"];
    EXPECT_EQ(data["ads_profile"]["placements"][size_t{0}]["cooldown"].integer(), 500)
        << "the cooldown must begin with the ad that was watched last";
    EXPECT_EQ(data["lastAttempt"].integer(), now - 100);
    EXPECT_EQ(data["difficulty"][size_t{0}][size_t{0}][3].integer(), now - 100);
    EXPECT_EQ(player["fbData"]["appFriends"][size_t{0}]["sendLifeCooldown"].integer(), 86'400 - 100);
}

TEST_F(PlayerCallsTest, a_new_life_slot_is_empty)
{
    // This is longer than a life needs to grow. The time passed before the slot was bought, so it
    // must not fill the slot: 4 lives in 5 slots.
    now += 5000;
    verifyPayment("1002", "stand-in-1");
    EXPECT_EQ(startResponseValue({"lives", "lives"}), "4");
    EXPECT_EQ(startResponseValue({"lives", "lifeSlots"}), "5");
}

TEST_F(PlayerCallsTest, a_repeated_order_of_lives_is_charged_once)
{
    reportCall("single/removeLife", "{}");
    const char* first = R"({"package_id": "3000", "order": "a"})";
    EXPECT_TRUE(call("single/buyLives", first));
    // Another order lies between the two requests for the first, so it would not be enough to
    // remember the latest order.
    EXPECT_TRUE(call("single/buyLives", R"({"package_id": "5002", "order": "b"})"));
    const int64_t left = coins();
    EXPECT_TRUE(call("single/buyLives", first));
    EXPECT_EQ(coins(), left);
}

TEST_F(PlayerCallsTest, an_order_is_delivered_once)
{
    EXPECT_EQ(verifyPayment("1001", "stand-in-1"), 800);
    // The repetition is answered like the first request, so a game that has lost the response can
    // finish the purchase. The 400 coins are added once: 500 + 400 = 900.
    EXPECT_EQ(verifyPayment("1001", "stand-in-1"), 800);
    EXPECT_EQ(coins(), 900);
    EXPECT_EQ(startResponseValue({"isBuyer"}), "true");
    EXPECT_EQ(startResponseValue({"orders"}), R"(["stand-in-1"])");
    EXPECT_NE(verifyPayment("1001", "made up"), 800);
    EXPECT_NE(verifyPayment("none", "stand-in-2"), 800);
    EXPECT_NE(verifyPayment("1001", "stand-in-3", "4001"), 800) << "another product was paid for";
    const std::string other = createGuest();
    EXPECT_NE(verifyPayment("1001", "stand-in-1", "", other), 800) << "the order belongs to another player";
    EXPECT_EQ(server->playerRecord(other)["userData"]["coins"].integer(), 500);
    EXPECT_EQ(coins(), 900);
}

/// The device has given the gift already. Its clock is some hours late.
TEST_F(PlayerCallsTest, a_daily_gift_counts_even_if_it_seems_older_than_its_subscription)
{
    now += 10'000;
    verifyPayment("4001", "stand-in-1");
    const int64_t before = coins();
    const std::string gift = R"({"endpoint": "subscriptionAward", "params": {"awards": [{"coins": 150}]}, "at": )" +
                             std::to_string(START_TIME) + "}";
    ServerTest::call("processCalls", user, "[" + gift + ", " + gift + "]");
    EXPECT_EQ(coins(), before + 150) << "a gift that is reported twice must count once";
}

TEST_F(PlayerCallsTest, a_subscription_gives_one_gift_for_each_paid_day)
{
    verifyPayment("4001", "stand-in-1");
    const std::string gift = R"({"awards": [{"coins": 150, "lives": {"type": "count", "amount": 3}}]})";
    // The purchase gives 50 coins and the first gift 150: 500 + 50 + 150 = 700. The second gift
    // comes too early and is ignored. The seven days are 604,800 seconds, the cooldown lasts 20
    // hours, and 6 of 7 gifts remain.
    reportCall("subscriptionAward", gift);
    reportCall("subscriptionAward", gift);
    EXPECT_EQ(coins(), 700);
    EXPECT_EQ(startResponseValue({"lives", "lives"}), "7");
    EXPECT_EQ(startResponseValue({"subscription"}), R"({"expire":604800,"cooldown":72000,"gifts":6})");
    for (int day = 1; day <= 6; ++day) {
        // Pauses of 17 hours are shorter than the cooldown of 20 hours. With the 27 hours before
        // them they make 44, more than two cooldowns, so no gift may be refused.
        now += (day % 2 == 1 ? 27 : 17) * 3600; // at alternating hours, in the evening and in the afternoon
        reportCall("subscriptionAward", gift);
        EXPECT_EQ(coins(), 700 + 150 * day);
    }
    // The six pauses took 475,200 seconds, and with these 80,000 there are 604,800 - 555,200 =
    // 49,600 left. As no gift remains, the cooldown lasts until the end.
    now += 80'000;
    EXPECT_EQ(startResponseValue({"subscription"}), R"({"expire":49600,"cooldown":49600,"gifts":0})");
    reportCall("subscriptionAward", gift);
    EXPECT_EQ(coins(), 1600);

    verifyPayment("4001", "stand-in-2");
    EXPECT_EQ(startResponseValue({"subscription", "gifts"}), "7");
    // Both subscriptions together had 49,600 + 604,800 = 654,400 seconds left, less than this
    // pause. The 50 coins below come from the second purchase.
    now += 700'000;
    reportCall("subscriptionAward", gift);
    EXPECT_EQ(coins(), 1650) << "the subscription has ended";

    // sent by two devices after the server was restored from a backup; only the first counts
    for (const int left : {200'000, 500'000})
        reportCall("restoreSubscription", R"({"left": )" + std::to_string(left) + R"(, "wait": 5000})");
    EXPECT_EQ(startResponseValue({"subscription"}), R"({"expire":200000,"cooldown":5000,"gifts":2})");
}

TEST_F(PlayerCallsTest, sales_end_and_start_again_after_a_pause)
{
    reportCall("enableSpecialSale", R"({"saleId": 8001})");
    now += 600;
    EXPECT_EQ(startResponseValue({"profile", "specialSale"}), R"({"saleId":"8001","cooldown":3000})");
    reportCall("disableSpecialSale", R"({"saleId": 8001})");
    EXPECT_EQ(startResponseValue({"profile", "specialSale"}), "null");

    EXPECT_TRUE(call("getProgressiveSaleConfig", "{}")["statusFlag"]);
    // Showing the sale starts its day of 86,400 seconds, of which 86,000 are left after 400.
    EXPECT_EQ(call("showProgressiveSale", R"({"saleId": "9001"})").integer(), 86'400);
    now += 400;
    EXPECT_EQ(call("getProgressiveSaleConfig", "{}")["progressiveSaleCooldown"].integer(), 86'000);
    verifyPayment("9001", "stand-in-1");
    EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"bomb","amount":3}])");
    EXPECT_FALSE(call("getProgressiveSaleConfig", "{}")["statusFlag"]) << "a sale must end when its package is bought";
    now += 1'300'000;
    EXPECT_TRUE(call("getProgressiveSaleConfig", "{}")["statusFlag"]);
}

TEST_F(PlayerCallsTest, one_spin_a_day_is_free)
{
    const std::string free = R"({"paid": false, "awards": {"coins": 15}})";
    EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "spin"}), "true");
    for (int i = 0; i < 2; ++i) // repeated because the response to the first one was lost
        EXPECT_EQ(Json::write(call("single/sequentialDailyBonus", free)), R"({"id":3,"cooldown":72000})");
    EXPECT_EQ(coins(), 515);
    EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"lamp","amount":1}])");
    EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "sequential_spin"}), "1");
    // A paid spin costs 40 coins, 515 - 40 = 475. It has to be possible while the free one is
    // waiting for its cooldown.
    EXPECT_TRUE(call("single/sequentialDailyBonus", R"({"paid": true})"));
    EXPECT_EQ(coins(), 475);
    // 80,000 seconds are more than the cooldown of 72,000, so the next spin is free and makes the
    // second day in a row. The 260,000 seconds after it are over three days and end the row.
    now += 80'000;
    call("single/sequentialDailyBonus", free);
    EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "sequential_spin"}), "2");
    now += 260'000;
    EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "sequential_spin"}), "0") << "two days were missed";
}

/// Players may travel to other time zones.
TEST_F(PlayerCallsTest, daily_spins_at_different_hours_count_as_days_in_a_row)
{
    constexpr int64_t HOUR = 3600;
    const struct {
        const char* name;
        int64_t pause; // hours until the next spin
        const char* day;
    } cases[] = {{"an evening at home", 24, "1"},
                 {"the day on which summer time begins", 23, "1"},
                 {"six in the morning, and the next day's last hour", 41, "1"},
                 {"the second evening after a flight east", 43, "1"},
                 {"a day was missed", 48, "1"},
                 {"five in the morning, too early at midnight, and the third day's last hour", 66, "1"},
                 {"two days were missed", 71, "0"}};
    const std::string turn = R"({"paid": false, "awards": {}})";
    // Each case gets a new guest, so that the one spin before the pause is the player's first. All
    // pauses exceed the cooldown of 20 hours, so a spin is free in each case. The row ends
    // somewhere between 66 and 71 hours.
    for (const auto& [name, pause, day] : cases) {
        user = createGuest();
        call("single/sequentialDailyBonus", turn);
        now += pause * HOUR;
        EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "spin"}), "true") << name;
        EXPECT_EQ(startResponseValue({"sequential_daily_bonus", "sequential_spin"}), day) << name;
    }
}

TEST_F(PlayerCallsTest, an_event_is_joined_played_and_won)
{
    const std::string id = R"("eventId": )" + std::to_string(eventId("festival"));
    const auto tell = [&](const char* endpoint, const std::string& params) {
        reportCall(endpoint, "{" + id + params + "}");
    };
    tell("LiveOpsSaveData", R"(, "eventStep": 1, "success": true)");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "progress"}), "{}")
        << "an event must be joined before it can be played";
    EXPECT_FALSE(call("liveOpsStartEvent", R"({"eventId": 7})"));
    EXPECT_TRUE(call("liveOpsStartEvent", "{" + id + "}"));
    EXPECT_TRUE(call("liveOpsStartEvent", "{" + id + "}"));
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "event_end"}), std::to_string(START_TIME + 1000));

    tell("LiveOpsStartLevel", R"(, "eventStep": 1)");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "lives", "0"}), "4");
    // A loss returns no energy, so the second start makes 4 into 3 and the victory 3 into 4.
    tell("LiveOpsSaveData", R"(, "eventStep": 1, "success": false, "fuuu": 1)");
    tell("LiveOpsStartLevel", R"(, "eventStep": 1)");
    tell("LiveOpsSaveData", R"(, "eventStep": 1, "success": true)");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "progress", "1"}),
              "[0,1,0,1,0," + std::to_string(START_TIME) + ",1]");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "lives", "0"}), "4");
    tell("LiveOpsStartLevel", R"(, "eventStep": 2)");
    // The repeated victory does return an energy, 3 + 1 + 1 = 5, but the coins and helpers checked
    // below are given once.
    for (int i = 0; i < 2; ++i)
        tell("LiveOpsSaveData", R"(, "eventStep": 2, "success": true)");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "lives", "0"}), "5")
        << "each victory must return one energy";
    tell("LiveOpsStartLevel", R"(, "eventStep": 1)");
    tell("LiveOpsAddLife", R"(, "amount": 5)");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "lives", "0"}), "5");
    EXPECT_EQ(coins(), 540) << "the reward of a level must be given once";
    EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"undo","amount":2}])");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "completed"}), "true");
    tell("LiveOpsAckEvent", "");
    EXPECT_EQ(startResponseValue({"userData", "liveOps", "0", "ack"}), "true");
}

/// The first tables of live events had no ids, so the index in the table was used instead.
TEST_F(PlayerCallsTest, events_keep_their_ids_when_the_table_is_reordered)
{
    const int64_t festival = eventId("festival"), journey = eventId("journey");
    call("liveOpsStartEvent", R"({"eventId": )" + std::to_string(journey) + "}");
    // `copy` is needed because values share their data: without it, the changes to `fair` would
    // also change the first row.
    const Value data = *Json::read(tables), rows = data["SERVER_LIVE_OPS"], fair = rows[0].copy();
    rows[0].set("id", 0);
    rows[1].set("id", 1);
    fair.set("id", 2);
    fair.set("category", "fair");
    // The first row moves from index 0 to 2 and a new one takes its place. An id taken from the
    // index would now give the old event's id to the new event.
    data.set("SERVER_LIVE_OPS", Value::list({fair, rows[1], rows[0]}));
    write("content/assets/serverData.json", Json::write(data));
    start();
    EXPECT_EQ(startGame(user)["userData"]["liveOps"].size(), 3);
    EXPECT_EQ(eventId("festival"), festival);
    EXPECT_EQ(eventId("journey"), journey);
    EXPECT_NE(eventId("fair"), 0);
}

TEST_F(PlayerCallsTest, a_training_stage_is_reset_after_a_loss)
{
    const std::string id = R"({"eventId": )" + std::to_string(eventId("journey"));
    call("liveOpsStartEvent", id + "}");
    for (const char* step : {"1", "2", "3"}) {
        reportCall("LiveOpsStartLevel", id + R"(, "eventStep": )" + step + "}");
        reportCall("LiveOpsSaveData", id + R"(, "eventStep": )" + step + R"(, "success": true})");
    }
    // Starting step 4 already resets step 3, before a result is reported, while step 2 belongs to
    // a stage that was completed. Index 6 of an entry is above 0 for a step that was won.
    reportCall("LiveOpsStartLevel", id + R"(, "eventStep": 4})");
    const Value progress = server->playerRecord(user)["userData"]["liveOps"][size_t{0}]["progress"];
    EXPECT_EQ(progress["2"][6].integer(), 1) << "a completed stage must not be reset";
    EXPECT_EQ(progress["3"][6].integer(), 0);
}

TEST_F(PlayerCallsTest, victories_in_endless_levels_are_counted)
{
    reportCall("single/startEndGame", R"({"seed": 1234561, "level_count": 2})");
    reportCall("single/failEndGame", R"({"end_game_level": 1, "is_close": true})");
    const std::string won = R"({"end_game_level": 1, "awards_data": {"coins": 30, "lives": 900}})";
    reportCall("single/completeEndGame", won);
    reportCall("single/completeEndGame", won);
    EXPECT_EQ(coins(), 530);
    EXPECT_EQ(startResponseValue({"endGame", "history"}), "[[1,1,1,1]]");
    EXPECT_EQ(startResponseValue({"endGame", "current_level"}), "2");

    const auto expire = reportCall("single/setEndGameExpire", R"({"levels_remaining": 1})");
    EXPECT_GT(expire.value().integer(), START_TIME) << "the response must contain the time at which the set ends";
    // The second request comes 100 seconds later and must get the same end, or a repeated call
    // would extend the set.
    now += 100;
    EXPECT_EQ(reportCall("single/setEndGameExpire", R"({"levels_remaining": 1})").body, expire.body);
    reportCall("single/removeEndGameExpire", "{}");
    EXPECT_EQ(startResponseValue({"endGame", "expire"}), "null");

    reportCall("single/completeEndGame", R"({"end_game_level": 2, "awards_data": null, "set_complete": true})");
    EXPECT_EQ(startResponseValue({"endGame", "complete_sets"}), "1");
    EXPECT_EQ(startResponseValue({"endGame", "active"}), "false");

    // a victory in an endless level that was played offline after its set had ended
    const std::string later = R"({"end_game_level": 3, "awards_data": {"coins": 30}})";
    reportCall("single/completeEndGame", later);
    reportCall("single/completeEndGame", later);
    EXPECT_EQ(coins(), 560) << "the reward must be given once, although the set is over";
    EXPECT_EQ(startResponseValue({"endGame", "current_level"}), "1");
}

/// A device that was offline can report a victory in an endless level after the level's set is over.
TEST_F(PlayerCallsTest, a_late_victory_does_not_count_in_a_newer_set)
{
    reportCall("single/startEndGame", R"({"seed": 7, "level_count": 9})");
    reportCall("single/completeEndGame", R"({"seed": 7, "end_game_level": 1})");
    // The seed tells the sets apart. A victory with seed 5 gives its 30 coins, but neither it nor
    // the loss may touch the set with seed 7, where level 1 is won and level 2 comes next. Nor may
    // the late start replace this set.
    reportCall("single/completeEndGame", R"({"seed": 5, "end_game_level": 6, "awards_data": {"coins": 30}})");
    reportCall("single/failEndGame", R"({"seed": 5, "end_game_level": 2})");
    reportCall("single/startEndGame", R"({"seed": 5, "level_count": 9})"); // reported by another device
    EXPECT_EQ(startResponseValue({"endGame", "current_level"}), "2");
    EXPECT_EQ(startResponseValue({"endGame", "history"}), "[[1,1,0,0]]");
    EXPECT_EQ(coins(), 530) << "the reward must be given";
}

TEST_F(PlayerCallsTest, merging_keeps_the_event_with_more_victories)
{
    const std::string event = std::to_string(eventId("festival"));
    // Wins the first `levels` levels both in the event and in an endless set, so that one merge
    // checks the two at once. With 0 the player only joins and starts.
    const auto play = [&](const std::string& player, int levels) {
        ServerTest::call("liveOpsStartEvent", player, R"({"eventId": )" + event + "}");
        ServerTest::reportCall(player, "single/startEndGame", R"({"seed": 7, "level_count": 9})");
        for (int level = 1; level <= levels; ++level) {
            const std::string step = std::to_string(level);
            ServerTest::reportCall(player, "LiveOpsSaveData",
                                   R"({"eventId": )" + event + R"(, "eventStep": )" + step + R"(, "success": true})");
            ServerTest::reportCall(player, "single/completeEndGame", R"({"seed": 7, "end_game_level": )" + step + "}");
        }
    };
    startGame(MEMBER_ID, MEMBER_LOGIN);
    play(MEMBER_ID, 0);
    int64_t coins = 500 + 200;
    // Each row has the guest's victories, the most victories expected after the merge, and the
    // coins that the merge adds. The guest with two victories has earned 40 coins for level 2 and
    // brings them: 700, 740, 740. The third guest has fewer victories than the account and must
    // not reduce them.
    for (const auto& [levels, most, reward] : {std::tuple(1, 1, 0), {2, 2, 40}, {1, 2, 0}}) {
        const std::string guest = createGuest();
        play(guest, levels);
        mergeGuest(MEMBER_ID, guest);
        user = MEMBER_ID;
        int won = 0;
        const Value record = startGame(MEMBER_ID); // keeps the record alive during the loop
        for (const auto [step, cell] : record["userData"]["liveOps"][size_t{0}]["progress"].members())
            won += cell[6].integer() > 0 ? 1 : 0;
        EXPECT_EQ(won, most);
        EXPECT_EQ(startResponseValue({"endGame", "current_level"}), std::to_string(most + 1));
        EXPECT_EQ(this->coins(), coins += reward);
    }
    play(MEMBER_ID, 2);
    EXPECT_EQ(this->coins(), coins) << "the rewards of an event must be given once";
}

TEST_F(PlayerCallsTest, gifts_only_reach_friends)
{
    server->createPlayer("kim");
    server->createPlayer("mara");
    // `reportCall` sends in mara's name from here on, even where `send` names kim as the sender.
    user = "mara";
    const auto send = [&](const std::string& from, const std::string& to) {
        reportCall("sendGift", R"({"src_user_id": ")" + from + R"(", "dst_users": "[\")" + to +
                                   R"(\"]", "payload": "{\"gift\": \"life\", \"qty\": 1}"})");
    };
    send("mara", "kim");
    send("kim", "mara"); // sent by mara in kim's name
    send("mara", "nobody");
    reportCall("single/sendLives", R"({"sendFriends": ["kim"], "token": ""})");
    const auto tell = [&](const std::string& name) {
        return startGame(name, R"({"token": "stand-in-)" + name + R"("})")["fbData"];
    };
    EXPECT_EQ(tell("mara")["gifts"].size(), 0u);
    EXPECT_EQ(tell("mara")["appFriends"][size_t{0}]["sendLifeCooldown"].integer(), 86'400);
    EXPECT_EQ(startGame("mara")["fbData"]["appFriends"].size(), 0u) << "players who are signed out have no friends";

    const Value gift = tell("kim")["gifts"][size_t{0}];
    EXPECT_EQ(gift["from"]["id"], "mara");
    EXPECT_EQ(gift["data"]["gift"], "life");
    // Deleting this one message empties the inbox, so `single/sendLives` above has not added a
    // second gift. It also starts a wait of 600 seconds, which appears among the helpers and
    // vanishes when it is over.
    ServerTest::reportCall("kim", "deleteMessages", R"({"requests": [")" + gift["id"].text() + R"("]})");
    EXPECT_EQ(tell("kim")["gifts"].size(), 0u);
    EXPECT_EQ(startGame("kim")["helpers"][size_t{0}]["cooldown"].integer(), 600)
        << "seconds until another life can be accepted";
    now += 600;
    EXPECT_EQ(startGame("kim")["helpers"].size(), 0u);
}

TEST_F(PlayerCallsTest, invalid_gifts_and_gifts_for_a_full_inbox_are_ignored)
{
    server->createPlayer("kim");
    server->createPlayer("mara");
    const auto send = [&](const std::string& gift) {
        const Value payload = Value::record({{"gift", gift}, {"qty", 1}});
        ServerTest::reportCall(
            "mara", "sendGift",
            Json::write(Value::record(
                {{"src_user_id", "mara"}, {"dst_users", R"(["kim"])"}, {"payload", Json::write(payload)}})));
    };
    // Neither a name of 100,000 characters nor an unknown one reaches the inbox. Of 150 valid
    // gifts, 100 are kept.
    send(std::string(100'000, 'x'));
    send("no such booster");
    EXPECT_EQ(server->playerRecord("kim")["server"]["gifts"].size(), 0u);
    for (int i = 0; i < 150; ++i)
        send("life");
    EXPECT_EQ(server->playerRecord("kim")["server"]["gifts"].size(), 100u);
}

/// Calls that claim to be from the previous day count for today as well.
TEST_F(PlayerCallsTest, the_number_of_gifts_in_a_day_is_limited)
{
    constexpr int FRIEND_COUNT = 50, TIMES = 12;
    server->createPlayer("mara");
    Value friends = Value::list();
    for (int i = 0; i < FRIEND_COUNT; ++i) {
        friends.add("friend" + std::to_string(i));
        server->createPlayer(friends[size_t(i)].text());
    }
    const Value gift = Value::record(
        {{"src_user_id", "mara"}, {"dst_users", Json::write(friends)}, {"payload", R"({"gift": "life", "qty": 1})"}});
    user = "mara";
    // Twelve rounds to 50 friends are 600 gifts, alternately dated today and yesterday, of which
    // 500 arrive. If yesterday had its own count, 300 for each day would stay below the limit and
    // all 600 would arrive.
    for (int i = 0; i < TIMES; ++i)
        reportLate(i % 2 * 86'400, "sendGift", Json::write(gift));
    const auto received = [&] {
        size_t gifts = 0;
        for (const Value& one : friends.items())
            gifts += server->playerRecord(one.text())["server"]["gifts"].size();
        return gifts;
    };
    EXPECT_EQ(received(), 500u);
    now += 86'400;
    reportCall("sendGift", Json::write(gift));
    EXPECT_EQ(received(), 500u + FRIEND_COUNT) << "gifts must arrive again on the next day";
}

TEST_F(PlayerCallsTest, calls_in_another_players_name_are_refused)
{
    server->createPlayer("kim");
    // The text of the whole record is compared at the end, so a change by one of the refused calls
    // would show.
    const std::string before = storedRecordText("kim");
    EXPECT_EQ(ServerTest::call("getProgressiveSaleConfig", user, R"({"userId": "kim"})").status, 403);
    EXPECT_EQ(ServerTest::call("single/sequentialDailyBonus", user, R"({"paid": false, "token": "stand-in"})").status,
              403)
        << "the login belongs to another player";
    reportCall("disableProgressiveSale", R"({"userId": "kim", "saleId": 9001})");
    EXPECT_EQ(storedRecordText("kim"), before);
}

TEST_F(PlayerCallsTest, merging_adds_the_guests_progress_to_the_account)
{
    startGame(MEMBER_ID, MEMBER_LOGIN);
    ServerTest::reportCall(MEMBER_ID, "addHelper", R"({"helper": "bomb", "amount": 3})");
    verifyPayment("4001", "stand-in-1");
    reportCall("addHelper", R"({"helper": "bomb"})");
    reportCall("universalAward", R"({"awards_data": {"lives": 600}})");
    mergeGuest(MEMBER_ID, user);
    user = MEMBER_ID;
    // The account's 500, the 50 that the guest got with the subscription, and 200 for the merge.
    // The guest's own first 500 are not added.
    EXPECT_EQ(coins(), 500 + 50 + 200);
    EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"bomb","amount":4}])");
    EXPECT_EQ(startResponseValue({"lives", "freeLives"}), "600");
    EXPECT_EQ(startResponseValue({"subscription", "expire"}), "604800");
    EXPECT_EQ(startResponseValue({"isBuyer"}), "true");
}

/// Each new phone, and each start as a new guest, brings the initial coins again.
TEST_F(PlayerCallsTest, the_initial_coins_of_merged_guests_count_once)
{
    const auto expect = [&](int64_t coins, const char* when) {
        const Value purse = server->playerRecord(MEMBER_ID)["userData"];
        EXPECT_EQ(purse["coins"].integer(), coins) << when;
        EXPECT_EQ(purse["cash"].integer(), 5) << when;
    };
    // 539 coins and the bonus of 200 make 739. Later merges add what a guest has above the initial
    // 500: nothing for the second device and 30 for the third.
    reportCall("addCoins", R"({"amount": 39})");
    mergeGuest(MEMBER_ID, user);
    expect(739, "the first device makes the account, and there is a bonus");
    mergeGuest(MEMBER_ID, createGuest());
    expect(739, "a second device");
    user = createGuest();
    reportCall("addCoins", R"({"amount": 30})");
    mergeGuest(MEMBER_ID, user);
    expect(769, "a third, on which something was won");
    user = createGuest();
    // This guest has 400 coins, 100 less than at the beginning. The difference must not be taken
    // from the account, which stays at 769.
    reportCall("removeCoins", R"({"amount": 100})");
    mergeGuest(MEMBER_ID, user);
    expect(769, "a fourth, on which something was bought for what a newcomer gets");
}

TEST_F(PlayerCallsTest, higher_initial_coins_do_not_reduce_what_an_earlier_guest_brings)
{
    startGame(MEMBER_ID, MEMBER_LOGIN);
    reportCall("addCoins", R"({"amount": 450})");
    const Value richer = Json::read(tables).value();
    // The guest has 950 coins, below the new initial amount of 1000. What it brings is counted
    // from the 500 that it received itself, so 450 are added.
    richer["SERVER_NEW_PLAYER"].set("coins", 1000);
    write("content/assets/serverData.json", Json::write(richer));
    start();
    mergeGuest(MEMBER_ID, user);
    EXPECT_EQ(server->playerRecord(MEMBER_ID)["userData"]["coins"].integer(), 500 + 450 + 200);
}

/// The store may still be open on a device, with the old description of the package.
TEST_F(PlayerCallsTest, a_changed_package_keeps_its_old_content_for_a_day)
{
    int order = 0;
    const auto buy = [&](const char* when, int64_t coins, const char* bombs) {
        SCOPED_TRACE(when);
        // Each purchase is made by a new guest with a new order, so the result is exactly one
        // package on top of the initial 500 coins.
        user = createGuest();
        EXPECT_EQ(verifyPayment("9001", "stand-in-" + std::to_string(++order)), 800);
        EXPECT_EQ(this->coins(), 500 + coins);
        EXPECT_EQ(startResponseValue({"helpers"}), R"([{"name":"bomb","amount":)" + std::string(bombs) + "}]");
    };
    const auto release = [&](const char* award) {
        const Value data = Json::read(tables).value();
        data["SERVER_PRODUCTS"]["progressivePanel"]["packages"][size_t{0}].set("award", *Json::read(award));
        write("content/assets/serverData.json", Json::write(data));
        start();
    };
    buy("at first", 1, "3");
    release(R"({"coins": 7, "helpers": [{"helper": "bomb", "amount": 2}]})");
    // For a day the buyer gets the higher amount of both versions: 7 coins from the new one and 3
    // bombs from the old.
    buy("fewer bombs, more coins", 7, "3");
    // 80,000 seconds are less than a day, and another start must not forget the old content. With
    // 10,000 more the day is over, and only the new content counts.
    now += 80'000;
    start();
    buy("the next morning", 7, "3");
    now += 10'000;
    buy("a day later", 7, "2");
}

TEST_F(PlayerCallsTest, subscriptions_of_guest_and_account_are_added_once)
{
    constexpr int64_t DAY = 86'400;
    const std::string guest = user;
    const auto takeOver = [&](const std::string& from) {
        ASSERT_TRUE(mergeGuest(MEMBER_ID, from).value());
        user = MEMBER_ID;
    };
    startGame(MEMBER_ID, MEMBER_LOGIN);
    verifyPayment("4001", "stand-in-1", "", MEMBER_ID);
    now += DAY;
    verifyPayment("4001", "stand-in-2");
    reportCall("subscriptionAward", R"({"awards": [{"coins": 150}]})");
    takeOver(guest);
    // The account has 6 days and 7 gifts left, the guest 7 days and 6 gifts. Together that is 13
    // days, 1,123,200 seconds, and 13 gifts.
    EXPECT_EQ(startResponseValue({"subscription"}), R"({"expire":1123200,"cooldown":72000,"gifts":13})");

    // Another device still plays as this guest, and buys one more subscription there.
    const std::string second = startGame(guest)["userData"]["userId"].text();
    user = second;
    EXPECT_EQ(startResponseValue({"subscription", "gifts"}), "6");
    now += DAY;
    verifyPayment("4001", "stand-in-3");
    takeOver(second);
    // The account had 13 days, one has passed, and only the 7 days of the new subscription are
    // added. The guest's earlier days and gifts are already part of the 13: counted again, they
    // would make more than 13 + 7 = 20 gifts.
    EXPECT_EQ(startResponseValue({"subscription", "expire"}), std::to_string((13 - 1 + 7) * DAY));
    EXPECT_EQ(startResponseValue({"subscription", "gifts"}), "20");
}

} // namespace
