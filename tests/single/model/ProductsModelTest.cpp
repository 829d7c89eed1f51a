// Tests purchases, the messages about them, and the catalogue. `StorePurchasesTest` checks what players own after all
// kinds of purchases.
#include "model/ProductsModel.h"

#include "ShippedTables.h"
#include "codec/Json.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/ProfileModel.h"
#include "service/ServiceCaller.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/StoredReports.h"

#include <fstream>

namespace {

// Tests compare these pointers, as in system == ANDROID, and not the texts. That works because the
// loops run over these very constants; another string with the same text need not be equal.
constexpr const char *ANDROID = "Linux", *IOS = "iPhone OS 14.4 iPhone12,1";

// Runs a whole game against a server. A test sets the behaviour of the store or the network with a
// command, buys, lets time pass, and then compares the recorded events and the player's
// possessions on the device and at the server.
struct ProductsModelTest : GameTest, Owner {
    std::string paymentEvents;

    void SetUp() override { newPlayer(ANDROID); }
    // Ends the running game before its folder is emptied, and writes device.json before start(),
    // so that the new game finds its system there. The listeners are added last, to the dispatcher
    // of the game that has just started.
    void newPlayer(const char* system)
    {
        run.reset();
        std::filesystem::remove_all(folder.path());
        std::filesystem::create_directories(folder.path());
        std::ofstream(folder.path() + "/device.json") << Json::write(Value::record({{"systemText", system}}));
        start();
        listenToStore();
    }
    void listenToStore()
    {
        EventSender& dispatcher = Context::dispatcher();
        dispatcher.addListener<ProductEvent>(ProductEvent::PAYMENT_SUCCESS, *this, [this](const ProductEvent& event) {
            paymentEvents += "got " + event.productId + " ";
        });
        dispatcher.addListener<ProductEvent>(ProductEvent::PAYMENT_FAILED, *this, [this](const ProductEvent& event) {
            // The code follows without a space: a failure with the code 801 gives "failed801 ",
            // one without a code "failed ".
            paymentEvents += "failed" + event.failureCode + " ";
        });
    }
    static void buyProduct(const std::string& id) { ProductsModel::current().purchaseProduct(id); }
    // Closes all panels and empties the record of events, so each call returns only what has
    // happened since the last one. A test that looks at a panel has to do so before this call.
    // eventsAfter(0) reads the events without letting time pass.
    std::string eventsAfter(double seconds)
    {
        run->play(seconds);
        PopUpManager::current().closeAllPanels();
        return std::exchange(paymentEvents, {});
    }

    struct Possessions {
        int64_t coins = 0, bombs = 0, shuffles = 0;
        int hours = 0; // of unlimited lives

        // Calculates the expected possessions from the award in the current catalogue and leaves
        // this object unchanged. The product must be in the catalogue, since the pointer from
        // getProductById() is dereferenced.
        Possessions withProduct(const std::string& id) const
        {
            const ProductVO::Award award = ProductsModel::current().getProductById(id)->award;
            Possessions more = *this;
            more.coins += award.coins;
            // Converts the award to hours: 3 days give 72, 7200 seconds give 2. Seconds are
            // divided as integers, and another unit is added as it stands.
            more.hours += award.lives == "day"   ? 24 * award.interval
                          : award.lives == "sec" ? award.interval / 3600
                                                 : award.interval;
            for (const ProductVO::Helper& helper : award.helpers) {
                more.bombs += helper.helper == "bomb" ? helper.amount : 0;
                more.shuffles += helper.helper == "shuffle" ? helper.amount : 0;
            }
            return more;
        }
        bool operator==(const Possessions&) const = default;
        friend std::ostream& operator<<(std::ostream& out, const Possessions& possessions)
        {
            return out << possessions.coins << " coins, " << possessions.bombs << " bombs, " << possessions.shuffles
                       << " shuffles, " << possessions.hours << " h";
        }
    };
    /// Reads the player's possessions from a player record.
    static Possessions readPossessions(const Value& record)
    {
        const auto amount = [&record](const char* helper) {
            const Value helpers = record["helpers"];
            for (const Value& entry : helpers.items())
                if (entry["name"] == helper)
                    return entry["amount"].integer();
            return int64_t{0};
        };
        // Rounds to the nearest hour, so that a few seconds which pass during a test make no
        // difference: 86,390 s are still 24 h.
        return {record["userData"]["coins"].integer(), amount("bomb"), amount("shuffle"),
                static_cast<int>(std::lround(record["lives"]["freeLives"].number() / 3600))};
    }
    static Possessions onDevice() { return readPossessions(StorageManager::current().getUserData()); }
    Possessions atServer() const { return readPossessions(storedRecord()); }
    void expectBoth(const Possessions& expected, const std::string& when)
    {
        EXPECT_EQ(onDevice(), expected) << when << ", on the device";
        EXPECT_EQ(atServer(), expected) << when << ", at the server";
    }
};

TEST_F(ProductsModelTest, a_purchase_gives_the_product_only_if_it_was_paid)
{
    // The first text is the outcome that the store is told to produce, the next two are the events
    // expected on each system. With "none" no event is expected at all, and only "ok" is paid at
    // once.
    const struct {
        const char *outcome, *android, *iOS;
        bool isPaid = false;
    } cases[] = {{"ok", "got 9001 ", "got 9001 ", true}, {"cancel", "failed ", "failed "},
                 {"fail", "failed ", "failed "},         {"forbid", "failed ", "failed "},
                 {"refund", "failed ", "failed "},       {"restore", "failed ", "failed "},
                 {"owned", "failed ", "failed "},        {"none", "", ""},
                 {"defer", "failed ", "failed "}};
    for (const char* system : {ANDROID, IOS})
        for (const auto& [outcome, android, iOS, isPaid] : cases) {
            newPlayer(system);
            const std::string description = std::string(outcome) + " on " + system;
            const Possessions before = onDevice(), expected = before.withProduct("9001");
            run->command(std::string("purchase ") + outcome);
            buyProduct("9001");
            run->play(3);
            if (std::string(outcome) == "forbid")
                EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name)) << description;
            EXPECT_EQ(eventsAfter(0), system == ANDROID ? android : iOS) << description;
            expectBoth(isPaid ? expected : before, description);
            // A deferred purchase first counts as failed. The later approval must deliver it
            // without another call of buyProduct().
            if (std::string(outcome) != "defer")
                continue;
            run->command("purchase ok");
            EXPECT_EQ(eventsAfter(3), "got 9001 ") << "after the approval, " << description;
            expectBoth(expected, description);
        }
}

TEST_F(ProductsModelTest, a_product_that_another_device_has_consumed_can_be_bought_again)
{
    buyProduct("1001");
    eventsAfter(3);
    std::filesystem::remove(folder.path() + "/store.json"); // as if another device had consumed the purchase
    // This attempt fails, but it must not leave the product blocked: the next one has to succeed.
    buyProduct("1001");
    EXPECT_EQ(eventsAfter(3), "failed ");
    buyProduct("1001");
    EXPECT_EQ(eventsAfter(3), "got 1001 ");
}

TEST_F(ProductsModelTest, nothing_is_bought_later_if_the_store_fails_between_consuming_and_buying)
{
    buyProduct("1001");
    eventsAfter(3);
    buyProduct("1001");
    // The product was bought before, so it is consumed before it is bought again. These 0.2 s
    // place the failure of the store between the two steps.
    run->play(0.2);
    run->command("store off");
    EXPECT_EQ(eventsAfter(3), "failed ");
    run->command("store on");
    ProductsModel::current().loadMobileProducts();
    EXPECT_EQ(eventsAfter(3), "");
}

TEST_F(ProductsModelTest, a_product_can_be_bought_again_after_its_price_could_not_be_loaded)
{
    buyProduct("1001");
    eventsAfter(3);
    run->command("store off");
    ProductsModel::current().loadMobileProducts();
    eventsAfter(1);
    run->command("store on");
    buyProduct("1001");
    EXPECT_EQ(eventsAfter(3), "got 1001 ");
}

/// While the prices can't be loaded, the game asks the store again once a second on iOS. On Android it shows one
/// message, and only if the player has opened the purchase panel.
TEST_F(ProductsModelTest, a_store_without_prices_causes_few_messages_and_requests)
{
    for (const char* system : {ANDROID, IOS}) {
        newPlayer(system);
        run->loadPanelAssets();
        int answers = 0;
        Billing::current().addListener<Billing::Event>(Billing::Event::PRODUCTS_FAILED, *this,
                                                       [&answers](const auto&) { ++answers; });
        run->command("store off");
        ProductsModel::current().loadMobileProducts();
        // Each call lasts 5 s: five rounds with two changes of 0.5 s each. Two calls make 10 s, so
        // one request per second plus the first one stays within the limit of 12 answers.
        const auto toggleNetwork = [this] {
            for (int i = 0; i < 5; ++i)
                for (const char* network : {"network off", "network on"}) {
                    run->command(network);
                    run->play(0.5);
                }
        };
        toggleNetwork();
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
        Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
        toggleNetwork();
        // The purchase panel itself counts as one, so Android has 2 panels with its message and
        // iOS only 1.
        EXPECT_EQ(PopUpManager::current().panelsNo(), system == ANDROID ? 2 : 1);
        EXPECT_LE(answers, 12) << system;
    }
}

TEST_F(ProductsModelTest, a_purchase_is_checked_until_the_server_answers)
{
    const Possessions before = onDevice(), expected = before.withProduct("1001");
    run->command("network deaf"); // the server gives the coins, but its answers are lost
    buyProduct("1001");
    run->play(1);
    run->application.deactivate();
    run->play(20);
    run->application.activate();
    run->play(9);
    const Panel* alert = PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name);
    ASSERT_TRUE(alert);
    EXPECT_EQ(alert->initObj.as<ServerErrorInit>().error, "alert_paidPurchase_body");
    EXPECT_EQ(eventsAfter(0), "failed ");
    EXPECT_EQ(onDevice(), before);
    buyProduct("1001");
    run->play(20);
    // Doesn't use eventsAfter(), which would close the panels. So the check for 0 panels below
    // also covers a panel that this second tap might leave open.
    EXPECT_EQ(std::exchange(paymentEvents, {}), "failed ") << "the same product must not be bought twice";
    const int requests = ServiceCaller::current().serverActivityCount();
    run->play(1800);
    EXPECT_LT(ServiceCaller::current().serverActivityCount() - requests, 60) << "the retries become less frequent";
    run->command("network on");
    // Leaves time for a retry whose delay has grown; it has to come within 320 s without any
    // action of the player.
    run->play(320);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "no message about a pending purchase";
    EXPECT_EQ(eventsAfter(0), "got 1001 ") << "without another tap";
    expectBoth(expected, "with a network");

    run->command("network deaf");
    buyProduct("1001");
    run->play(0.5);
    run->command("network on");
    run->play(4);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "a single lost answer causes no message";
    EXPECT_EQ(eventsAfter(0), "got 1001 ");
    expectBoth(expected.withProduct("1001"), "bought a second time");
}

TEST_F(ProductsModelTest, a_second_tap_on_an_unchecked_product_delivers_it)
{
    const Possessions expected = onDevice().withProduct("1001");
    run->command("network deaf");
    buyProduct("1001");
    run->play(1);
    run->suspend(60);
    run->play(12);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << "the player gets only one message";
    // Half an hour brings no second failure. It also lets the retries become rare, so that the
    // delivery within 5 s below can be credited to the tap.
    EXPECT_EQ(eventsAfter(1800), "failed ");
    buyProduct("1001");
    run->play(0.5);
    run->command("network on");
    EXPECT_EQ(eventsAfter(5), "got 1001 ");
    expectBoth(expected, "once");
}

TEST_F(ProductsModelTest, a_purchase_is_delivered_if_the_player_signs_in_meanwhile)
{
    const Possessions expected = onDevice().withProduct("9001");
    const auto mergeBonus = Context::config()["MERGE_GUEST_BONUS"].integer();
    run->command("network deaf");
    buyProduct("9001");
    // The purchase is still unchecked when the sign-in changes the player, so it has to follow the
    // guest into the account.
    run->play(0.4);
    run->command("network on");
    CallsMap::current().loginUser();
    run->play(5);
    ASSERT_EQ(run->userId(), "100200300");
    Possessions withBonus = expected;
    withBonus.coins += mergeBonus;
    expectBoth(withBonus, "signed in");
    // A new start must neither deliver the product again nor lose it.
    start();
    run->play(3);
    expectBoth(withBonus, "the next day");
}

TEST_F(ProductsModelTest, a_purchase_that_the_store_has_not_reported_is_delivered_when_the_player_returns)
{
    const Possessions expected = onDevice().withProduct("1001");
    run->command("purchase late");
    buyProduct("1001");
    // No event yet, neither success nor failure, since the store hasn't reported anything. Coming
    // back from the background is what makes the game look again.
    EXPECT_EQ(eventsAfter(3), "");
    run->stayInBackground(5);
    EXPECT_EQ(eventsAfter(3), "got 1001 ");
    expectBoth(expected, "back in the game");
}

TEST_F(ProductsModelTest, a_product_that_was_delivered_with_the_player_record_can_be_bought_again)
{
    const Possessions expected = onDevice().withProduct("1001");
    run->command("network deaf");
    buyProduct("1001");
    run->play(4); // the game will check the purchase again in some seconds
    run->command("network on");
    // Makes the game load the player record, in which the server has already added the coins. The
    // unchecked purchase must not add them a second time.
    Context::dispatcher().send(UserEvent::PLAYER_RECORD_OUTDATED);
    run->play(0.5);
    expectBoth(expected, "with the record");
    buyProduct("1001");
    EXPECT_EQ(eventsAfter(3), "got 1001 got 1001 ") << "the first purchase is also reported";
    expectBoth(expected.withProduct("1001"), "bought again");
}

TEST_F(ProductsModelTest, unchecked_purchases_belong_to_the_player_who_has_paid)
{
    newPlayer(IOS);
    const Possessions before = onDevice();
    run->command("network deaf");
    buyProduct("1001");
    eventsAfter(20);
    const Value users = StorageManager::current().data()["users"], own = StorageManager::current().getUserData();
    // Gives the unchecked purchase to another player. It needs copy(), because the original list
    // is cleared in the next line.
    users.set("somebody", Value::record({{"purchases", own["purchases"].copy()}}));
    own["purchases"].clear();
    run->command("network on");
    buyProduct("1001");
    run->play(3);
    EXPECT_TRUE(PopUpManager::current().getPanel("serverErrorAlert"));
    EXPECT_EQ(eventsAfter(1), "failed ");
    EXPECT_EQ(onDevice(), before);
    buyProduct("1001");
    eventsAfter(3);
    EXPECT_EQ(onDevice(), before.withProduct("1001")) << "a purchase of another player must not block this one";
    EXPECT_EQ(users["somebody"]["purchases"].size(), 1u) << "the other player gets the product when he returns";
}

/// On iOS the store reports a failure twice.
TEST_F(ProductsModelTest, a_failed_purchase_does_not_cancel_an_earlier_one_that_waits_for_approval)
{
    newPlayer(IOS);
    const std::string buyer = run->userId();
    // The deferred purchase comes first, and the failure that follows concerns the same product.
    // It must not remove the entry of the first one.
    for (const char* outcome : {"defer", "fail"}) {
        run->command(std::string("purchase ") + outcome);
        buyProduct("1001");
        eventsAfter(2);
    }
    // With another active player the approved purchase can't be credited at once; it has to wait
    // in the record of the buyer.
    StorageManager::current().setActiveUser("somebody");
    run->command("purchase ok");
    eventsAfter(2);
    EXPECT_EQ(StorageManager::current().getUserData(buyer)["purchases"].size(), 1u);
}

TEST_F(ProductsModelTest, invalid_receipts_and_unknown_products_give_nothing)
{
    const Possessions before = onDevice();
    buyProduct("no such product");
    EXPECT_EQ(eventsAfter(1), "failed ");
    // Puts a purchase with an empty receipt straight into the list, past the store. The purchase
    // of the same product below then ends with the failure code 801.
    UncheckedPurchases::addAndGetBuyer(
        {.platformId = "kelmara.1001", .transactionId = "x", .orderId = "x", .receipt = "{}"});
    buyProduct("1001");
    EXPECT_EQ(eventsAfter(3), "failed801 ");
    expectBoth(before, "an invalid receipt");
    EXPECT_TRUE(UncheckedPurchases::all().empty());
}

/// The player pays just before the server replaces its products, and perhaps restarts the game before it reaches the
/// server again.
TEST(WithdrawnProductTest, a_product_that_is_no_longer_sold_is_still_delivered)
{
    for (const bool isRestarted : {false, true}) {
        SCOPED_TRACE(isRestarted);
        const TestFolder deviceFolder, database;
        GameServer::Options options = SERVER_OPTIONS;
        options.databaseFile = database.path() + "/players.db";
        auto server = std::make_unique<GameServer>(options);
        // The second server has to use the same port, because a game that isn't restarted keeps
        // the address of the first one. The database file carries the player from one server to
        // the other.
        options.port = server->port();
        auto run = std::make_unique<GameRun>(server->address(), deviceFolder);
        run->play(6);
        const std::string user = run->userId();
        run->command("network off");
        ProductsModel::current().purchaseProduct("1001");
        run->play(1);
        if (isRestarted)
            run.reset();
        server.reset();
        options.tableChanges = *Json::read(R"({"SERVER_PRODUCTS": {"coinsPanel": {"packages": [
            {"id": "1009", "platformId": "kelmara.1009", "price": "$0.99", "award": {"coins": 1}}]}}})");
        server = std::make_unique<GameServer>(options);
        if (isRestarted)
            run = std::make_unique<GameRun>(server->address(), deviceFolder);
        run->command("network on");
        run->play(10);
        // A running game keeps the catalogue it has loaded, in which 1001 still exists. A
        // restarted one loads the new tables with 1009 alone, and has to deliver a product that it
        // can't look up.
        EXPECT_EQ(ProductsModel::current().getProductById("1001") == nullptr, isRestarted);
        EXPECT_EQ(UserModel::current().coins(), 1000);
        EXPECT_EQ(server->playerRecord(user)["userData"]["coins"].integer(), 1000);
        EXPECT_TRUE(UncheckedPurchases::all().empty());
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "no message about a pending purchase";
    }
}

TEST(SoldTimeTest, the_duration_of_unlimited_lives_is_reported_in_seconds)
{
    GameServer::Options options = SERVER_OPTIONS;
    // In seconds these awards are 1800, 2700, 7200, 259,200 and 604,800.
    options.tableChanges = *Json::read(R"({"SERVER_PRODUCTS": {"coinsPanel": {"packages": [
        {"id": "1", "platformId": "kelmara.1", "price": "$1", "award": {"lives": "sec", "interval": 1800}},
        {"id": "2", "platformId": "kelmara.2", "price": "$1", "award": {"lives": "minutes", "interval": 45}},
        {"id": "3", "platformId": "kelmara.3", "price": "$1", "award": {"lives": "hour", "interval": 2}},
        {"id": "4", "platformId": "kelmara.4", "price": "$1", "award": {"lives": "day", "interval": 3}},
        {"id": "5", "platformId": "kelmara.5", "price": "$1", "award": {"lives": "week", "interval": 1}}]}}})");
    const TestFolder device;
    const GameServer server(options);
    GameRun run(server.address(), device);
    run.play(6);
    const StoredReports reports;
    for (const char* id : {"1", "2", "3", "4", "5"}) {
        // Reads the time from the server's record. The purchases add up in one game, so each is
        // measured as the difference from the time before it.
        const auto givenSeconds = [&] {
            return server.playerRecord(GameRun::userId())["lives"]["freeLives"].integer();
        };
        const int64_t before = givenSeconds();
        ProductsModel::current().purchaseProduct(id);
        run.play(2);
        // The 3 s leave room for the 2 s that pass between the two readings.
        EXPECT_NEAR(static_cast<double>(reports.latestReport("award")["currency_val"].integer()),
                    static_cast<double>(givenSeconds() - before), 3)
            << id;
    }
}

// ---- catalogue

TEST(ProductVOTest, reads_the_price_from_the_text_of_the_store)
{
    // The old price is the price plus the discount in percent: 4 * 1.5 = 6, 0.99 * 1.5 = 1.485
    // becomes 1.49, and 1234.56 * 1.1 becomes 1358,02. If a text has both separators, the last one
    // marks the decimals. The currency kr serves as its own code.
    const struct {
        const char* text;
        int discount;
        double price;
        const char *currency, *code, *oldPrice;
    } cases[] = {{"$4.00", 50, 4, "$", "USD", "$6"},
                 {"$0.99", 50, 0.99, "$", "USD", "$1.49"},
                 {"1.234,56 €", 10, 1234.56, "€", "EUR", "1358,02€"},
                 {"1.234,56 kr.", 0, 1234.56, "kr", "kr", "1234,56kr"}};
    for (const auto& [text, discount, price, currency, code, oldPrice] : cases) {
        const ProductVO product = ProductVO::createFromPackage(
            Value::record({{"id", 7}, {"price", text}, {"priceCut", discount}}), "coinsPanel");
        EXPECT_DOUBLE_EQ(product.price, price) << text;
        EXPECT_EQ(product.currency, currency) << text;
        EXPECT_EQ(product.currencyCode, code) << text;
        EXPECT_EQ(product.cutOffPriceDisplay, oldPrice) << text;
        EXPECT_EQ(product.locale, "product_7");
        EXPECT_EQ(product.defaultPrice, "0");
    }
}

TEST(ProductVOTest, an_old_price_is_shown_in_the_currency_of_the_new_one)
{
    // The catalogue sets the ratio 5 / 2 = 2.5, which is applied to the price of the store: 21,00
    // kr. gives 52,50 kr. and ¥300 gives ¥750. $2.10 is an exception, it keeps $5.00 instead of
    // 5.25. For 25.000 ₫ the result 62.500 is rounded to 63.000. The last three texts expect no
    // old price.
    ProductVO product = ProductVO::createFromPackage(
        Value::record({{"id", 7}, {"price", "$2"}, {"defaultPrice", "$5.00"}}), "specialOffer");
    for (const auto& [price, old] : {std::pair("$2", "$5.00"),
                                     {"$2.10", "$5.00"},
                                     {"21,00 kr.", "52,50 kr."},
                                     {"€ 2,00", "€ 5,00"},
                                     {"¥300", "¥750"},
                                     {"1.234,56 kr.", "3.086,40 kr."},
                                     {"$39.00", "$97.50"},
                                     {"25.000 ₫", "63.000 ₫"},
                                     {"1\u202f200 FCFA", "3\u202f000 FCFA"},
                                     {"Rp 30.000", "Rp 75.000"},
                                     {"¥600", "¥1,500"},
                                     {"KWD 0.300", ""},
                                     {"₹1,00,000.00", ""},
                                     {"١٩٫٩٩ ر.س.", ""}}) {
        // The same product gets one price after another, so the ratio must come from the original
        // prices and not from the last call.
        product.setPrice(price);
        EXPECT_EQ(product.oldPriceDisplay(), old) << price;
    }
}

TEST_F(ProductsModelTest, the_featured_offer_depends_on_the_last_purchase)
{
    // Makes readProducts() accessible, so that a catalogue can be filled with a few products,
    // apart from the one of the game.
    struct : ProductCatalogue {
        using ProductCatalogue::readProducts;
    } store;
    store.readProducts(*Json::read(R"({
        "featuredPanel": {"packages": [{"id": "A", "price": "$1.99"}, {"id": "B", "price": "$4.99"}, {"id": "C", "price": "$9.99"}]},
        "coinsPanel": {"packages": [{"id": "20", "price": "$19.99"}, {"id": "5", "price": "$4.99"}, {"id": "2", "price": "$1.99"},
                                    {"id": "1", "price": "$0.99"}]}})"));
    // After a coin pack comes the dearest offer that costs no more than it, or else the cheapest
    // one: $19.99 leads to C, $0.99 to A. After an offer comes the next dearer one, and C stays at
    // C. Without a purchase there is no offer, and the pointer is null.
    const struct {
        const char *last, *next;
    } cases[] = {{"", ""}, {"1", "A"}, {"2", "A"}, {"5", "B"}, {"A", "B"}, {"C", "C"}, {"20", "C"}};
    for (const auto& [last, next] : cases) {
        ProfileModel::current().lastuserPurchasePackageId = last;
        const ProductVO* offer = store.getCurrentFeaturedProduct();
        EXPECT_EQ(offer ? offer->id : "", next) << "after " << last;
    }
}

/// A game with the real prices.
struct ShippedProductsTest : GameTest {
    ShippedProductsTest() : GameTest({.contentFolder = SHIPPED_CONTENT, .now = SERVER_OPTIONS.now}) {}
};

/// A coin pack is labelled as the best value. No offer may be better, whatever the player has bought before.
TEST_F(ShippedProductsTest, no_offer_is_better_than_the_coin_pack_with_the_best_value)
{
    // The first pack is taken as the one with the best value, so the test relies on the order of
    // this list.
    const std::vector<const ProductVO*> packs = ProductsModel::current().coinsProducts();
    const auto value = [](const ProductVO& product) { return product.award.coins / product.price; };
    for (const ProductVO* last : packs) {
        if (const ProductVO* deal = ProductsModel::current().getDealByTrigger(last->id))
            EXPECT_LT(value(*deal), value(*packs.front())) << deal->id << " is better than the best value";
        ProfileModel::current().lastuserPurchasePackageId = last->id;
        // Each offer is recorded as the last purchase, so four rounds follow the chain of offers
        // that starts at this pack.
        for (int purchase = 0; purchase < 4; ++purchase) {
            const ProductVO& offer = *ProductsModel::current().getCurrentFeaturedProduct();
            EXPECT_LT(value(offer), value(*packs.front())) << offer.id << " is better than the best value";
            for (const ProductVO* pack : packs)
                if (pack->price == offer.price)
                    EXPECT_LT(offer.award.coins, pack->award.coins)
                        << offer.id << " gives as many coins as a pack for the same price, and lives";
            ProfileModel::current().lastuserPurchasePackageId = offer.id;
        }
    }
}

TEST_F(ProductsModelTest, prices_come_from_the_store_of_the_device)
{
    EXPECT_EQ(ProductsModel::current().getProductById("1001")->priceDisplay, "$0.99");
    EXPECT_TRUE(ProductsModel::current().hasActiveProducts(ProductsModel::COINS_PANEL_TYPE));
    run.reset();
    // Same server and folder, so it is the same device with new prices. The command has to come
    // before play(), during which the game loads them.
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("price 1.234,56 kr.");
    run->play(6);
    const ProductVO* coins = ProductsModel::current().getProductById("1001");
    EXPECT_EQ(coins->priceDisplay, "1.234,56 kr.");
    EXPECT_EQ(coins->originalCurrency, "$");
    EXPECT_FALSE(ProductsModel::current().getProductById("5002")->active)
        << "the store only sells products that cost real money";
}

} // namespace
