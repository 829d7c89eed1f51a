// Several players share one tablet. They sign in one after the other on every kind of network, play on before the
// server has responded, and are interrupted. In the end each player must have their own progress, on the device and on
// the server.
#include "codec/Json.h"
#include "controller/CallsMap.h"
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
#include "single/GameTest.h"
#include "single/Setting.h"

#include <fstream>
#include <random>
#include <set>

namespace {

constexpr const char *MARA = "100200300", *ADA = "ada", *KIM = "kim";
constexpr int START = 500, BONUS = 200; // coins of a new player, and those for the first sign-in
constexpr int MOST_OF_A_TURN = 1000;    // the most coins that a daily spin can bring; the server decides how many

struct SharedTabletTest : GameTest, Owner {
    struct Belongings {
        int coins = START, turns = 0, levels = 0;
        bool hasSounds = true;
    };
    std::map<std::string, Belongings> people;  // expected belongings by user id
    std::map<std::string, std::string> buyers; // buyers of the orders by transaction id
    std::string network = "on", story;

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
            meet();
    }
    /// Adds a player who plays for the first time. A guest who has signed in keeps all belongings.
    void meet()
    {
        const std::string player = run->user();
        if (people.contains(player))
            return;
        const auto guest =
            std::ranges::find_if(people, [](const auto& each) { return each.first.starts_with("GUEST"); });
        people[player];
        if (guest == people.end())
            return;
        people[player] = guest->second;
        people[player].coins += BONUS;
        people.erase(guest);
    }
    Belongings& own() { return people.at(run->user()); }

    void setNetwork(const std::string& to)
    {
        story += to + "; ";
        run->command("network " + (network = to));
    }
    /// Does something that may bring coins, and adds them to those that the current player must have.
    template <class Act>
    void earn(Act act)
    {
        const int before = UserModel::current().coins();
        act();
        own().coins += UserModel::current().coins() - before;
    }
    void winLevel()
    {
        UserModel& user = UserModel::current();
        const int level = user.nextLevel();
        story += run->user() + " wins level " + std::to_string(level) + "; ";
        own().levels = level;
        earn([&] { user.saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1}); });
    }
    void win(int coins)
    {
        story += run->user() + " wins " + std::to_string(coins) + "; ";
        earn([coins] { UserModel::current().addCoins(coins); });
    }
    void turnMachine()
    {
        DailyBonusModel& machine = DailyBonusModel::current();
        if (!machine.loaded() || !machine.freeSpin())
            return;
        story += run->user() + " spins; ";
        ++own().turns;
        machine.spinSlots(
            *this, [](const auto&) {}, [] {});
    }
    void toggleSounds()
    {
        story += run->user() + " toggles the sounds; ";
        Context::dispatcher().send(SoundEvent::TOGGLE_SOUNDS);
        own().hasSounds = !own().hasSounds;
    }
    static Value ofStore(const char* file)
    {
        return Json::read(Files::current().own.read(file).value_or("")).value_or(Value());
    }
    static Value pending() { return ofStore("store-pending.json"); }
    /// Orders coins. A parent has to approve the order.
    void order()
    {
        const std::string player = run->user();
        story += player + " orders coins; ";
        run->command("purchase defer");
        ProductsModel::current().purchaseProduct("1001");
        play(2);
        const Value orders = pending();
        for (const Value& order : orders.items())
            buyers.try_emplace(order["transactionId"].text(), player);
    }
    void agree()
    {
        story += "the orders are approved; ";
        const Value orders = pending();
        for (const Value& order : orders.items())
            if (const auto buyer = buyers.find(order["transactionId"].text()); buyer != buyers.end())
                people.at(people.contains(buyer->second) ? buyer->second : MARA).coins +=
                    ProductsModel::current().getProductById("1001")->award.coins;
        run->command("purchase ok");
    }
    /// Buys coins that are paid at once. With the outcome "late", the store reports the purchase only at the next
    /// start.
    void buy(const char* outcome)
    {
        agree(); // otherwise the next command would approve open orders as well
        play(1);
        const std::string player = run->user();
        story += player + " buys coins (" + outcome + "); ";
        run->command(std::string("purchase ") + outcome);
        ProductsModel::current().purchaseProduct("1001");
        // The file is read often, since on iOS the store removes delivered orders from it.
        for (int moment = 0; moment < 20; ++moment, play(0.1)) {
            const Value sold = ofStore("store.json");
            for (const Value& order : sold.items())
                if (buyers.try_emplace(order["transactionId"].text(), player).second)
                    people.at(player).coins += ProductsModel::current().getProductById("1001")->award.coins;
        }
    }

    /// Leaves a level, during which the game does not request the player's record.
    void toMap()
    {
        if (run->screen() == ScreensMap::GAME_SCREEN)
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    }
    void signIn(const std::string& member)
    {
        story += member + " signs in; ";
        if (CallsMap::isFacebookAuthenticated()) {
            CallsMap::current().logoutUser();
            play(0.3);
        }
        run->command("login as " + member);
        CallsMap::current().loginUser();
    }
    /// Signs the player in on a good network, after all waiting calls were sent.
    void comeBack(const std::string& member)
    {
        setNetwork("on");
        toMap();
        play(40);
        for (int tries = 0; tries < 3 && (run->user() != member || !Context::isFBConnected()); ++tries) {
            signIn(member);
            play(10);
        }
        ASSERT_EQ(run->user(), member) << story;
        play(5);
    }
    void expectOwn(const std::string& member)
    {
        const Belongings& own = people.at(member);
        const std::string what = member + ": " + story;
        const int coins = UserModel::current().coins();
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), own.levels) << what;
        EXPECT_GE(coins, own.coins) << what;
        EXPECT_LE(coins, own.coins + own.turns * MOST_OF_A_TURN) << what;
        EXPECT_EQ(StorageManager::current().getUserData()["userData"]["coins"].whole(), coins) << what;
        EXPECT_EQ(stored()["userData"]["coins"].whole(), coins) << what;
        EXPECT_EQ(SoundsMap::soundsActive(), own.hasSounds) << what;
        EXPECT_EQ(SoundsManager::current().isMute(SoundsManager::SOUNDS_CATEGORY), !own.hasSounds) << what;
    }
    void expectAll()
    {
        for (const auto& [member, own] : std::map(people)) {
            comeBack(member);
            expectOwn(member);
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
        {"spins", [](Test& test) { test.turnMachine(); }},
        {"switches the sounds", [](Test& test) { test.toggleSounds(); }}};
    const auto goOn = [this] {
        run->tap("OK");
        run->tap("startGameButton");
    };
    win(440);
    for (int level = 1; level <= 12; ++level)
        winLevel();
    comeBack(MARA);
    comeBack(ADA);
    win(4500);
    for (int level = 1; level <= 3; ++level)
        winLevel();
    play(2);
    for (const char* to : {"slow 2", "slow 8", "deaf", "silent", "off"})
        for (const auto& [name, act] : acts) {
            const std::string next = run->user() == ADA ? MARA : ADA;
            if (run->user() == MARA)
                turnMachine(); // the response comes after the next player has signed in
            setNetwork(to);
            signIn(next);
            play(1.5);
            EXPECT_EQ(run->user(), next) << "a player whom the device knows must not have to wait: " << story;
            story += std::string(name) + "; ";
            act(*this);
            goOn();
            play(6);
            goOn();
            winLevel();
            setNetwork("on");
            toMap();
            play(40);
            ASSERT_NO_FATAL_FAILURE(expectOwn(next));
            story = "all is well; ";
        }
    setNetwork("slow 2");
    signIn(KIM);
    play(1);
    win(7);
    play(10);
    ASSERT_EQ(run->user(), KIM);
    win(70);
    expectAll();
}

TEST_F(SharedTabletTest, an_order_belongs_to_its_buyer_whoever_is_signed_in)
{
    comeBack(MARA);
    comeBack(ADA);
    for (const std::string to : {"on", "silent"}) {
        comeBack(MARA);
        order();
        signIn(ADA);
        play(5);
        setNetwork(to);
        agree();
        play(2);
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name))
            << "Ada has not ordered anything";
        play(18);
        comeBack(ADA);
        expectOwn(ADA);
        comeBack(MARA);
        expectOwn(MARA);
    }
}

/// Two players have ordered coins, but only one order is approved.
TEST_F(SharedTabletTest, an_approved_order_belongs_to_its_buyer)
{
    for (const size_t agreed : {0u, 1u}) {
        for (const char* member : {MARA, ADA}) {
            comeBack(member);
            order();
        }
        static_cast<void>(
            Files::current().own.write("store-pending.json", Json::write(Value::list({pending()[agreed]}))));
        agree();
        play(3);
        expectAll();
    }
}

/// Mara's order never reached the store, because the game was killed. Later the store delivers the same product as a
/// gift, while Ada plays.
TEST_F(SharedTabletTest, a_product_that_nobody_has_ordered_belongs_to_the_current_player)
{
    comeBack(ADA);
    comeBack(MARA);
    run->command("purchase none");
    ProductsModel::current().purchaseProduct("1001");
    play(1);
    kill();
    begin();
    comeBack(ADA);
    const Value gift = Value::record({{"productId", "kelmara.1001"}, {"transactionId", "stand-in-gift"}});
    const std::string receipt =
        Json::write(Value::record({{"orderId", "stand-in-gift"}, {"productId", "kelmara.1001"}}));
    gift.set("message", receipt);
    static_cast<void>(Files::current().own.write("store.json", Json::write(Value::list({gift}))));
    earn([this] {
        const int before = UserModel::current().coins();
        run->sleep(5);
        play(3);
        EXPECT_GT(UserModel::current().coins(), before);
    });
    expectAll();
}

/// The offer was made offline, so the server does not know it when the next player signs in or when the game is killed.
TEST_F(SharedTabletTest, an_offer_belongs_to_the_player_to_whom_it_was_made)
{
    constexpr int RICH = 5000; // with so many coins there are no other offers
    win(RICH);
    comeBack(MARA);
    comeBack(ADA);
    win(RICH);
    for (const char* member : {MARA, ADA}) {
        SCOPED_TRACE(member);
        comeBack(member);
        run->loadPanels();
        GameRun::setCoins(10);
        Context::dispatcher().send(ProductEvent::PROGRESSIVE_SALE_ENABLE);
        ASSERT_TRUE(ProfileModel::current().isProgressiveSale());
        setNetwork("off");
        GameRun::setCoins(RICH);
        play(1);
        ASSERT_FALSE(stored()["server"]["progressiveSale"]["end"]);
        if (member == std::string(ADA)) {
            kill();
            begin();
        } else {
            signIn(ADA);
            play(6);
            ASSERT_EQ(run->user(), ADA);
        }
        comeBack(member);
        EXPECT_TRUE(ProfileModel::current().isProgressiveSale());
        EXPECT_GT(stored()["server"]["progressiveSale"]["end"].whole(), serverTime);
    }
}

/// Mara's order never reached the store. The device's clock was ahead then, so the order seems to be newer than Ada's.
TEST_F(SharedTabletTest, a_purchase_belongs_to_its_buyer_despite_an_older_failed_order)
{
    constexpr int64_t DAY = 86'400'000;
    comeBack(ADA);
    comeBack(MARA);
    run->setDate(DAY);
    run->command("purchase none");
    ProductsModel::current().purchaseProduct("1001");
    play(1);
    run->setDate(0);
    comeBack(ADA);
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
    comeBack(MARA);
    comeBack(ADA);
    ProductsModel::current().purchaseProduct(ProductsModel::current().subscriptionProducts().front()->id);
    play(5);
    ASSERT_EQ(SubscriptionModel::coinsMultiplier(), 2);
    setNetwork("off");
    signIn(MARA);
    play(3);
    ASSERT_EQ(run->user(), MARA);
    EXPECT_EQ(SubscriptionModel::coinsMultiplier(), 1);
    EXPECT_FALSE(SubscriptionModel::current().isActive());
}

TEST_F(SharedTabletTest, offers_depend_on_the_purchases_of_the_current_player)
{
    comeBack(MARA);
    comeBack(ADA);
    ProductsModel::current().purchaseProduct("1001");
    play(5);
    comeBack(MARA);
    comeBack(ADA);
    EXPECT_TRUE(ProductsModel::current().getCurrentFeaturedProduct());
    comeBack(MARA);
    EXPECT_FALSE(ProductsModel::current().getCurrentFeaturedProduct()) << "Mara has bought nothing";
}

/// Three players do random things. KELMARA_SEED=1000 KELMARA_TURNS=500 runs 500 tests with other random numbers.
struct RandomPlayersOnTabletTest : SharedTabletTest, testing::WithParamInterface<int> {
    std::mt19937 random{static_cast<unsigned>(setting("KELMARA_SEED", 0) + GetParam())};
    const bool isIOS = GetParam() % 2 == 0; // the store works differently there

    RandomPlayersOnTabletTest()
    {
        if (isIOS)
            std::ofstream(folder.path() + "/device.json") << R"({"systemText": "iPhone OS 14.4 iPhone12,1"})";
    }
    int choose(int count) { return std::uniform_int_distribution(0, count - 1)(random); }
    template <class T, size_t N>
    T any(const T (&all)[N])
    {
        return all[choose(N)];
    }
    void doSomething()
    {
        switch (choose(16)) {
        case 0:
        case 1:
        case 2:
            return setNetwork(any({"on", "on", "on", "off", "deaf", "silent", "slow 2", "slow 8"}));
        case 3:
        case 4:
        case 5:
        case 6:
            return signIn(any({MARA, ADA, KIM}));
        case 7:
            story += run->tap("OK") || run->tap("closeButton") ? "leaves; " : "";
            return;
        case 8:
            story += run->tap("startGameButton") ? "just plays; " : "";
            return;
        case 9:
            story += "the game ends; ";
            if (choose(2) == 0)
                kill();
            return begin();
        case 10:
            return turnMachine();
        case 11:
            return toggleSounds();
        case 12:
            return choose(2) == 0 ? order() : buy(isIOS ? "ok" : any({"ok", "late"}));
        case 13:
            return agree();
        case 14:
            return winLevel();
        default:
            return win(1 + choose(9));
        }
    }
};

TEST_P(RandomPlayersOnTabletTest, each_player_keeps_their_own_progress)
{
    winLevel(); // otherwise the story opens
    comeBack(MARA);
    const std::string members[] = {MARA, ADA, KIM};
    for (int i = 0; i < 3; ++i) {
        comeBack(members[i]);
        win(10'000 * i);
        for (int level = 1; level <= 10 + i; ++level)
            winLevel();
        play(1);
    }
    story = "at first all is well; ";
    for (int step = 10 + choose(15); step > 0; --step) {
        if (SetupMap::DATA_LOADED)
            doSomething();
        constexpr double SECONDS[] = {0.1, 0.3, 0.6, 1, 2, 4, 8, 20};
        const double seconds = any(SECONDS);
        story += std::to_string(seconds).substr(0, 4) + " s; ";
        play(seconds);
    }
    agree();
    play(1);
    begin(); // the store reports late purchases at a start
    expectAll();
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPlayersOnTabletTest, testing::Range(1, 1 + setting("KELMARA_TURNS", 6)));

} // namespace
