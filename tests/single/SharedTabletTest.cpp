// Several players share one tablet. They sign in one after the other on every kind of network, play on before the
// server has responded, and are interrupted. In the end each player must have their own progress, on the device and on
// the server.
#include "codec/Json.h"
#include "controller/SoundsMap.h"
#include "events/OpenAlertEvent.h"
#include "events/ProductEvent.h"
#include "events/ScreenEvent.h"
#include "events/SoundEvent.h"
#include "files/Files.h"
#include "managers/SoundsManager.h"
#include "managers/StorageManager.h"
#include "model/DailyBonusModel.h"
#include "model/ProductsModel.h"
#include "model/ProfileModel.h"
#include "model/SubscriptionModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"

#include <fstream>
#include <random>
#include <set>

namespace {

constexpr const char *MARA = "100200300", *ADA = "ada", *KIM = "kim";
constexpr int START_COINS = 500, SIGN_IN_BONUS = 200; // coins of a new player, and those for the first sign-in
constexpr int MAX_SPIN_COINS = 1000; // the most coins that a daily spin can bring; the server decides how many

struct SharedTabletTest : GameTest, Owner {
    struct Belongings {
        int coins = START_COINS, spins = 0, levels = 0;
        bool hasSounds = true;
    };
    std::map<std::string, Belongings> playerBelongings; // expected belongings by user id
    std::map<std::string, std::string> buyers;          // buyers of the orders by transaction id
    std::string network = "on", log;

    void SetUp() override { begin(); }
    void begin()
    {
        start();
        run->command("network " + network);
        play(0);
    }
    void play(double seconds)
    {
        run->play(seconds);
        if (SetupMap::DATA_LOADED)
            addNewPlayer();
    }
    /// Adds a player who plays for the first time. A guest who has signed in keeps all belongings.
    void addNewPlayer()
    {
        const std::string player = run->userId();
        if (playerBelongings.contains(player))
            return;
        const auto guest =
            std::ranges::find_if(playerBelongings, [](const auto& each) { return each.first.starts_with("GUEST"); });
        playerBelongings[player];
        if (guest == playerBelongings.end())
            return;
        playerBelongings[player] = guest->second;
        playerBelongings[player].coins += SIGN_IN_BONUS;
        playerBelongings.erase(guest);
    }
    Belongings& belongings() { return playerBelongings.at(run->userId()); }

    void setNetwork(const std::string& to)
    {
        log += to + "; ";
        run->command("network " + (network = to));
    }
    /// Does something that may bring coins, and adds them to those that the current player must have.
    template <class Act>
    void earn(Act act)
    {
        const int before = UserModel::current().coins();
        act();
        belongings().coins += UserModel::current().coins() - before;
    }
    void winLevel()
    {
        UserModel& user = UserModel::current();
        const int level = user.nextLevel();
        log += run->userId() + " wins level " + std::to_string(level) + "; ";
        belongings().levels = level;
        earn([&] { user.saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1}); });
    }
    void winCoins(int coins)
    {
        log += run->userId() + " wins " + std::to_string(coins) + "; ";
        earn([coins] { UserModel::current().addCoins(coins); });
    }
    void spin()
    {
        DailyBonusModel& machine = DailyBonusModel::current();
        if (!machine.loaded() || !machine.freeSpin())
            return;
        log += run->userId() + " spins; ";
        ++belongings().spins;
        machine.spinSlots(
            *this, [](const auto&) {}, [] {});
    }
    void toggleSounds()
    {
        log += run->userId() + " toggles the sounds; ";
        Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
        belongings().hasSounds = !belongings().hasSounds;
    }
    static Value readStoreFile(const char* file)
    {
        return Json::read(Files::current().writableFolder.read(file).value_or("")).value_or(Value());
    }
    static Value pending() { return readStoreFile("store-pending.json"); }
    /// Orders coins. A parent has to approve the order.
    void orderCoins()
    {
        const std::string player = run->userId();
        log += player + " orders coins; ";
        run->command("purchase defer");
        ProductsModel::current().purchaseProduct("1001");
        play(2);
        const Value orders = pending();
        for (const Value& order : orders.items())
            buyers.try_emplace(order["transactionId"].text(), player);
    }
    void approveOrders()
    {
        log += "the orders are approved; ";
        const Value orders = pending();
        for (const Value& order : orders.items())
            if (const auto buyer = buyers.find(order["transactionId"].text()); buyer != buyers.end())
                playerBelongings.at(playerBelongings.contains(buyer->second) ? buyer->second : MARA).coins +=
                    ProductsModel::current().getProductById("1001")->award.coins;
        run->command("purchase ok");
    }
    /// Buys coins that are paid at once. With the outcome "late", the store reports the purchase only at the next
    /// start.
    void buy(const char* outcome)
    {
        approveOrders(); // otherwise the next command would approve open orders as well
        play(1);
        const std::string player = run->userId();
        log += player + " buys coins (" + outcome + "); ";
        run->command(std::string("purchase ") + outcome);
        ProductsModel::current().purchaseProduct("1001");
        // The file is read often, since on iOS the store removes delivered orders from it.
        for (int moment = 0; moment < 20; ++moment, play(0.1)) {
            const Value sold = readStoreFile("store.json");
            for (const Value& order : sold.items())
                if (buyers.try_emplace(order["transactionId"].text(), player).second)
                    playerBelongings.at(player).coins += ProductsModel::current().getProductById("1001")->award.coins;
        }
    }

    /// Leaves a level, during which the game does not request the player's record.
    void leaveLevel()
    {
        if (run->screenName() == ScreensMap::GAME_SCREEN)
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    }
    void signIn(const std::string& member)
    {
        log += member + " signs in; ";
        if (CallsMap::isFacebookAuthenticated()) {
            CallsMap::current().logoutUser();
            play(0.3);
        }
        run->command("login as " + member);
        CallsMap::current().loginUser();
    }
    /// Signs the player in on a good network, after all waiting calls were sent.
    void signInAndWait(const std::string& member)
    {
        setNetwork("on");
        leaveLevel();
        play(40);
        for (int tries = 0; tries < 3 && (run->userId() != member || !Context::isFBConnected()); ++tries) {
            signIn(member);
            play(10);
        }
        ASSERT_EQ(run->userId(), member) << log;
        play(5);
    }
    void expectBelongings(const std::string& member)
    {
        const Belongings& own = playerBelongings.at(member);
        const std::string what = member + ": " + log;
        const int coins = UserModel::current().coins();
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), own.levels) << what;
        EXPECT_GE(coins, own.coins) << what;
        EXPECT_LE(coins, own.coins + own.spins * MAX_SPIN_COINS) << what;
        EXPECT_EQ(StorageManager::current().getUserData()["userData"]["coins"].integer(), coins) << what;
        EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins) << what;
        EXPECT_EQ(SoundsMap::soundsActive(), own.hasSounds) << what;
        EXPECT_EQ(SoundsManager::current().isMute(SoundsManager::SOUNDS_CATEGORY), !own.hasSounds) << what;
    }
    void expectAll()
    {
        for (const auto& [member, own] : std::map(playerBelongings)) {
            signInAndWait(member);
            expectBelongings(member);
        }
    }
};

/// After a sign-in the player does something before the server has responded.
TEST_F(SharedTabletTest, what_a_player_does_right_after_signing_in_is_kept)
{
    using Test = SharedTabletTest;
    const std::pair<const char*, void (*)(Test&)> acts[] = {
        {"plays", [](Test& test) { test.winLevel(); }},
        {"chooses a language",
         [](Test&) { UserModel::current().setLocale(UserModel::current().locale() == "de" ? "fr" : "de"); }},
        {"rates the game", [](Test& test) { test.earn([] { UserModel::current().rateGame(); }); }},
        {"spins", [](Test& test) { test.spin(); }},
        {"switches the sounds", [](Test& test) { test.toggleSounds(); }}};
    const auto goOn = [this] {
        run->tap("OK");
        run->tap("startGameButton");
    };
    winCoins(440);
    for (int level = 1; level <= 12; ++level)
        winLevel();
    signInAndWait(MARA);
    signInAndWait(ADA);
    winCoins(4500);
    for (int level = 1; level <= 3; ++level)
        winLevel();
    play(2);
    for (const char* to : {"slow 2", "slow 8", "deaf", "silent", "off"})
        for (const auto& [name, act] : acts) {
            const std::string next = run->userId() == ADA ? MARA : ADA;
            if (run->userId() == MARA)
                spin(); // the response comes after the next player has signed in
            setNetwork(to);
            signIn(next);
            play(1.5);
            EXPECT_EQ(run->userId(), next) << "a player whom the device knows must not have to wait: " << log;
            log += std::string(name) + "; ";
            act(*this);
            goOn();
            play(6);
            goOn();
            winLevel();
            setNetwork("on");
            leaveLevel();
            play(40);
            ASSERT_NO_FATAL_FAILURE(expectBelongings(next));
            log = "all is well; ";
        }
    setNetwork("slow 2");
    signIn(KIM);
    play(1);
    winCoins(7);
    play(10);
    ASSERT_EQ(run->userId(), KIM);
    winCoins(70);
    expectAll();
}

TEST_F(SharedTabletTest, an_order_belongs_to_its_buyer_whoever_is_signed_in)
{
    signInAndWait(MARA);
    signInAndWait(ADA);
    for (const std::string to : {"on", "silent"}) {
        signInAndWait(MARA);
        orderCoins();
        signIn(ADA);
        play(5);
        setNetwork(to);
        approveOrders();
        play(2);
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name))
            << "Ada has not ordered anything";
        play(18);
        signInAndWait(ADA);
        expectBelongings(ADA);
        signInAndWait(MARA);
        expectBelongings(MARA);
    }
}

/// Two players have ordered coins, but only one order is approved.
TEST_F(SharedTabletTest, an_approved_order_belongs_to_its_buyer)
{
    for (const size_t agreed : {0u, 1u}) {
        for (const char* member : {MARA, ADA}) {
            signInAndWait(member);
            orderCoins();
        }
        static_cast<void>(
            Files::current().writableFolder.write("store-pending.json", Json::write(Value::list({pending()[agreed]}))));
        approveOrders();
        play(3);
        expectAll();
    }
}

/// Mara's order never reached the store, because the game was killed. Later the store delivers the same product as a
/// gift, while Ada plays.
TEST_F(SharedTabletTest, a_product_that_nobody_has_ordered_belongs_to_the_current_player)
{
    signInAndWait(ADA);
    signInAndWait(MARA);
    run->command("purchase none");
    ProductsModel::current().purchaseProduct("1001");
    play(1);
    kill();
    begin();
    signInAndWait(ADA);
    const Value gift = Value::record({{"productId", "kelmara.1001"}, {"transactionId", "stand-in-gift"}});
    const std::string receipt =
        Json::write(Value::record({{"orderId", "stand-in-gift"}, {"productId", "kelmara.1001"}}));
    gift.set("message", receipt);
    static_cast<void>(Files::current().writableFolder.write("store.json", Json::write(Value::list({gift}))));
    earn([this] {
        const int before = UserModel::current().coins();
        run->stayInBackground(5);
        play(3);
        EXPECT_GT(UserModel::current().coins(), before);
    });
    expectAll();
}

/// The offer was made offline, so the server does not know it when the next player signs in or when the game is killed.
TEST_F(SharedTabletTest, an_offer_belongs_to_the_player_to_whom_it_was_made)
{
    constexpr int MANY_COINS = 5000; // with so many coins there are no other offers
    winCoins(MANY_COINS);
    signInAndWait(MARA);
    signInAndWait(ADA);
    winCoins(MANY_COINS);
    for (const char* member : {MARA, ADA}) {
        SCOPED_TRACE(member);
        signInAndWait(member);
        run->loadPanelAssets();
        GameRun::setCoins(10);
        Context::dispatcher().send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
        ASSERT_TRUE(ProfileModel::current().isProgressiveSale());
        setNetwork("off");
        GameRun::setCoins(MANY_COINS);
        play(1);
        ASSERT_FALSE(storedRecord()["server"]["progressiveSale"]["end"]);
        if (member == std::string(ADA)) {
            kill();
            begin();
        } else {
            signIn(ADA);
            play(6);
            ASSERT_EQ(run->userId(), ADA);
        }
        signInAndWait(member);
        EXPECT_TRUE(ProfileModel::current().isProgressiveSale());
        EXPECT_GT(storedRecord()["server"]["progressiveSale"]["end"].integer(), serverTime);
    }
}

/// Mara's order never reached the store. The device's clock was ahead then, so the order seems to be newer than Ada's.
TEST_F(SharedTabletTest, a_purchase_belongs_to_its_buyer_despite_an_older_failed_order)
{
    constexpr int64_t DAY_MS = 86'400'000;
    signInAndWait(ADA);
    signInAndWait(MARA);
    run->setClockError(DAY_MS);
    run->command("purchase none");
    ProductsModel::current().purchaseProduct("1001");
    play(1);
    run->setClockError(0);
    signInAndWait(ADA);
    run->command("purchase ok");
    earn([this] {
        const int before = UserModel::current().coins();
        ProductsModel::current().purchaseProduct("1001");
        play(3);
        EXPECT_GT(UserModel::current().coins(), before);
    });
    expectAll();
}

TEST_F(SharedTabletTest, a_subscription_only_counts_for_its_owner)
{
    signInAndWait(MARA);
    signInAndWait(ADA);
    ProductsModel::current().purchaseProduct(ProductsModel::current().subscriptionProducts().front()->id);
    play(5);
    ASSERT_EQ(SubscriptionModel::coinsMultiplier(), 2);
    setNetwork("off");
    signIn(MARA);
    play(3);
    ASSERT_EQ(run->userId(), MARA);
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    EXPECT_FALSE(SubscriptionModel::current().isActive());
}

TEST_F(SharedTabletTest, offers_depend_on_the_purchases_of_the_current_player)
{
    signInAndWait(MARA);
    signInAndWait(ADA);
    ProductsModel::current().purchaseProduct("1001");
    play(5);
    signInAndWait(MARA);
    signInAndWait(ADA);
    EXPECT_TRUE(ProductsModel::current().getCurrentFeaturedProduct());
    signInAndWait(MARA);
    EXPECT_FALSE(ProductsModel::current().getCurrentFeaturedProduct()) << "Mara has bought nothing";
}

/// Three players do random things. KELMARA_SEED=1000 KELMARA_TURNS=500 runs 500 tests with other random numbers.
struct RandomPlayersOnTabletTest : SharedTabletTest, testing::WithParamInterface<int> {
    std::mt19937 random{static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0) + GetParam())};
    const bool isIOS = GetParam() % 2 == 0; // the store works differently there

    RandomPlayersOnTabletTest()
    {
        if (isIOS)
            std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    }
    int randomBelow(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    template <class T, size_t N>
    T pick(const T (&all)[N])
    {
        return all[randomBelow(N)];
    }
    void doSomething()
    {
        switch (randomBelow(16)) {
        case 0:
        case 1:
        case 2:
            return setNetwork(pick({"on", "on", "on", "off", "deaf", "silent", "slow 2", "slow 8"}));
        case 3:
        case 4:
        case 5:
        case 6:
            return signIn(pick({MARA, ADA, KIM}));
        case 7:
            log += run->tap("OK") || run->tap("closeButton") ? "leaves; " : "";
            return;
        case 8:
            log += run->tap("startGameButton") ? "just plays; " : "";
            return;
        case 9:
            log += "the game ends; ";
            if (randomBelow(2) == 0)
                kill();
            return begin();
        case 10:
            return spin();
        case 11:
            return toggleSounds();
        case 12:
            return randomBelow(2) == 0 ? orderCoins() : buy(isIOS ? "ok" : pick({"ok", "late"}));
        case 13:
            return approveOrders();
        case 14:
            return winLevel();
        default:
            return winCoins(1 + randomBelow(9));
        }
    }
};

TEST_P(RandomPlayersOnTabletTest, each_player_keeps_their_own_progress)
{
    winLevel(); // otherwise the story opens
    signInAndWait(MARA);
    const std::string members[] = {MARA, ADA, KIM};
    for (int i = 0; i < 3; ++i) {
        signInAndWait(members[i]);
        winCoins(10'000 * i);
        for (int level = 1; level <= 10 + i; ++level)
            winLevel();
        play(1);
    }
    log = "at first all is well; ";
    for (int step = 10 + randomBelow(15); step > 0; --step) {
        if (SetupMap::DATA_LOADED)
            doSomething();
        constexpr double WAIT_SECONDS[] = {0.1, 0.3, 0.6, 1, 2, 4, 8, 20};
        const double seconds = pick(WAIT_SECONDS);
        log += std::to_string(seconds).substr(0, 4) + " s; ";
        play(seconds);
    }
    approveOrders();
    play(1);
    begin(); // the store reports late purchases at a start
    expectAll();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPlayersOnTabletTest,
                         testing::Range(1, 1 + numberFromEnvironment("KELMARA_TURNS", 6)));

} // namespace
