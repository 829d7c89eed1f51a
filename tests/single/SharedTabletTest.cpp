// Several people play on one tablet: they take turns on every kind of network, tap on before an answer is there, and
// are interrupted. Whatever happens, each has his own in the end, on the device and at the server.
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
constexpr int START = 500, BONUS = 200; // coins of a new player, and for the account that a guest gets
constexpr int MOST_OF_A_TURN = 1000;    // coins that the daily machine may bring, of which only the server decides

struct SharedTabletTest : GameTest, Owner {
    struct Belongings {
        int coins = START, turns = 0, levels = 0;
        bool hasSounds = true;
    };
    std::map<std::string, Belongings> people;  // by their ids
    std::map<std::string, std::string> buyers; // of orders that somebody has to agree to, by transaction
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
    /// Whoever plays for the first time, perhaps with all that he had as a guest.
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
    /// What it brings belongs to whoever plays by his name.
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
        story += run->user() + " turns the machine; ";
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
    /// Coins, and somebody has to agree.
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
        story += "their mother agrees; ";
        const Value orders = pending();
        for (const Value& order : orders.items())
            if (const auto buyer = buyers.find(order["transactionId"].text()); buyer != buyers.end())
                people.at(people.contains(buyer->second) ? buyer->second : MARA).coins +=
                    ProductsModel::current().getProductById("1001")->award.coins;
        run->command("purchase ok");
    }
    /// Coins, which are paid at once. The store may not tell before the next start.
    void buy(const char* outcome)
    {
        agree(); // or else that pays for these as well
        play(1);
        const std::string player = run->user();
        story += player + " buys coins (" + outcome + "); ";
        run->command(std::string("purchase ") + outcome);
        ProductsModel::current().purchaseProduct("1001");
        for (int moment = 0; moment < 20; ++moment, play(0.1)) { // on iOS it forgets what was delivered
            const Value sold = ofStore("store.json");
            for (const Value& order : sold.items())
                if (buyers.try_emplace(order["transactionId"].text(), player).second)
                    people.at(player).coins += ProductsModel::current().getProductById("1001")->award.coins;
        }
    }

    /// A level is played without the server.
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
    /// With a good network, and until all that waited has come.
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

/// What one does at once, before the server has told who he is.
TEST_F(SharedTabletTest, whoever_taps_on_before_the_answer_is_there_has_his_own)
{
    using Test = SharedTabletTest;
    const std::pair<const char*, void (*)(Test&)> acts[] = {
        {"plays", [](Test& test) { test.winLevel(); }},
        {"chooses a language",
         [](Test&) { UserModel::current().setLocale(UserModel::current().locale() == "de" ? "fr" : "de"); }},
        {"rates the game", [](Test& test) { test.earn([] { UserModel::current().rateGame(); }); }},
        {"turns the machine", [](Test& test) { test.turnMachine(); }},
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
                turnMachine(); // the answer comes late
            setNetwork(to);
            signIn(next);
            play(1.5);
            EXPECT_EQ(run->user(), next) << "whom the device knows has not to wait: " << story;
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

TEST_F(SharedTabletTest, what_was_ordered_belongs_to_the_buyer_whoever_plays_when_it_comes)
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
            << "Ada has wished for nothing";
        play(18);
        comeBack(ADA);
        expectOwn(ADA);
        comeBack(MARA);
        expectOwn(MARA);
    }
}

/// Two have asked, and their mother agrees to one of them.
TEST_F(SharedTabletTest, whose_order_is_agreed_to_gets_it)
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

/// The game had ended before the store heard of an order. Later somebody else gets the same thing as a gift.
TEST_F(SharedTabletTest, what_nobody_has_ordered_belongs_to_whoever_plays)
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

/// The server has not heard of it when the next one comes, or when the game ends.
TEST_F(SharedTabletTest, an_offer_waits_for_whom_it_was_made)
{
    constexpr int RICH = 5000; // nobody makes him another offer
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

/// Mara's clock was ahead.
TEST_F(SharedTabletTest, whoever_pays_gets_it_whatever_others_have_once_wished_for)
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

TEST_F(SharedTabletTest, a_subscription_is_enjoyed_by_whoever_has_it)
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

TEST_F(SharedTabletTest, offers_follow_what_the_player_himself_has_bought)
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

/// KELMARA_SEED=1000 KELMARA_TURNS=500 makes other evenings, and more of them.
struct EveningTest : SharedTabletTest, testing::WithParamInterface<int> {
    std::mt19937 random{static_cast<unsigned>(setting("KELMARA_SEED", 0) + GetParam())};
    const bool isIOS = GetParam() % 2 == 0; // where the store has its own ways

    EveningTest()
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

TEST_P(EveningTest, ends_with_each_having_his_own)
{
    winLevel(); // or a story comes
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
    begin(); // the store tells of what it has sold
    expectAll();
}

INSTANTIATE_TEST_SUITE_P(Seeds, EveningTest, testing::Range(1, 1 + setting("KELMARA_TURNS", 6)));

} // namespace
