// What players pay for, what they hear of it, and the catalogue. PurchaseTableTest tells what they have in the end.
#include "model/ProductsModel.h"

#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ProductEvent.h"
#include "events/UserEvent.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/ProfileModel.h"
#include "service/ServiceCaller.h"
#include "single/GameTest.h"
#include "single/KeptReports.h"

#include <fstream>

namespace {

constexpr const char *ANDROID = "Linux", *IOS = "iPhone OS 14.4 iPhone12,1";

struct ProductsModelTest : GameTest, Owner {
    std::string heard;

    void SetUp() override { newPlayer(ANDROID); }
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
            heard += "got " + event.productId + " ";
        });
        dispatcher.addListener<ProductEvent>(ProductEvent::PAYMENT_FAILED, *this, [this](const ProductEvent& event) {
            heard += "failed" + event.failureCode + " ";
        });
    }
    static void buy(const std::string& id) { ProductsModel::current().purchaseProduct(id); }
    std::string after(double seconds)
    {
        run->play(seconds);
        PopUpManager::current().closeAllPanels();
        return std::exchange(heard, {});
    }

    struct Belongings {
        int64_t coins = 0, bombs = 0, shuffles = 0;
        int hours = 0; // that lives cost nothing

        Belongings with(const std::string& id) const
        {
            const ProductVO::Award award = ProductsModel::current().getProductById(id)->award;
            Belongings more = *this;
            more.coins += award.coins;
            more.hours += award.lives == "day"   ? 24 * award.interval
                          : award.lives == "sec" ? award.interval / 3600
                                                 : award.interval;
            for (const ProductVO::Helper& helper : award.helpers) {
                more.bombs += helper.helper == "bomb" ? helper.amount : 0;
                more.shuffles += helper.helper == "shuffle" ? helper.amount : 0;
            }
            return more;
        }
        bool operator==(const Belongings&) const = default;
        friend std::ostream& operator<<(std::ostream& out, const Belongings& all)
        {
            return out << all.coins << " coins, " << all.bombs << " bombs, " << all.shuffles << " shuffles, "
                       << all.hours << " h";
        }
    };
    /// As the next start would find it.
    static Belongings read(const Value& record)
    {
        const auto amount = [&record](const char* helper) {
            const Value helpers = record["helpers"];
            for (const Value& each : helpers.items())
                if (each["name"] == helper)
                    return each["amount"].whole();
            return int64_t{0};
        };
        return {record["userData"]["coins"].whole(), amount("bomb"), amount("shuffle"),
                static_cast<int>(std::lround(record["lives"]["freeLives"].number() / 3600))};
    }
    static Belongings onDevice() { return read(StorageManager::current().getUserData()); }
    Belongings atServer() const { return read(stored()); }
    void expectBoth(const Belongings& expected, const std::string& when)
    {
        EXPECT_EQ(onDevice(), expected) << when << ", on the device";
        EXPECT_EQ(atServer(), expected) << when << ", at the server";
    }
};

TEST_F(ProductsModelTest, a_purchase_ends_once_and_gives_what_was_paid_for)
{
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
            const std::string what = std::string(outcome) + " on " + system;
            const Belongings before = onDevice(), after = before.with("9001");
            run->command(std::string("purchase ") + outcome);
            buy("9001");
            run->play(3);
            if (std::string(outcome) == "forbid")
                EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name)) << what;
            EXPECT_EQ(this->after(0), system == ANDROID ? android : iOS) << what;
            expectBoth(isPaid ? after : before, what);
            if (std::string(outcome) != "defer")
                continue;
            run->command("purchase ok");
            EXPECT_EQ(this->after(3), "got 9001 ") << "somebody has agreed, " << what;
            expectBoth(after, what);
        }
}

TEST_F(ProductsModelTest, what_was_consumed_without_a_word_can_be_bought_again)
{
    buy("1001");
    after(3);
    std::filesystem::remove(folder.path() + "/store.json"); // another device has done it
    buy("1001");
    EXPECT_EQ(after(3), "failed ");
    buy("1001");
    EXPECT_EQ(after(3), "got 1001 ");
}

TEST_F(ProductsModelTest, a_store_that_fails_between_consuming_and_buying_sells_nothing_later)
{
    buy("1001");
    after(3);
    buy("1001");
    run->play(0.2);
    run->command("store off");
    EXPECT_EQ(after(3), "failed ");
    run->command("store on");
    ProductsModel::current().loadMobileProducts();
    EXPECT_EQ(after(3), "");
}

TEST_F(ProductsModelTest, what_was_bought_before_is_sold_again_though_the_prices_have_failed)
{
    buy("1001");
    after(3);
    run->command("store off");
    ProductsModel::current().loadMobileProducts();
    after(1);
    run->command("store on");
    buy("1001");
    EXPECT_EQ(after(3), "got 1001 ");
}

/// While it goes on failing, the game asks an iPhone's once a second. On Android only whoever has opened the store
/// hears of it, once.
TEST_F(ProductsModelTest, a_store_without_prices_bothers_nobody)
{
    for (const char* system : {ANDROID, IOS}) {
        newPlayer(system);
        run->loadPanels();
        int answers = 0;
        Billing::current().addListener<Billing::Event>(Billing::Event::PRODUCTS_FAILED, *this,
                                                       [&answers](const auto&) { ++answers; });
        run->command("store off");
        ProductsModel::current().loadMobileProducts();
        const auto comeAndGo = [this] {
            for (int i = 0; i < 5; ++i)
                for (const char* network : {"network off", "network on"}) {
                    run->command(network);
                    run->play(0.5);
                }
        };
        comeAndGo();
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0);
        Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
        comeAndGo();
        EXPECT_EQ(PopUpManager::current().panelsNo(), system == ANDROID ? 2 : 1);
        EXPECT_LE(answers, 12) << system;
    }
}

TEST_F(ProductsModelTest, a_check_without_an_answer_is_made_again_until_there_is_one)
{
    const Belongings before = onDevice(), expected = before.with("1001");
    run->command("network deaf"); // the server hears it, and credits
    buy("1001");
    run->play(1);
    run->application.deactivate();
    run->play(20);
    run->application.activate();
    run->play(9);
    const Panel* alert = PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name);
    ASSERT_TRUE(alert);
    EXPECT_EQ(alert->initObj.as<ServerErrorInit>().error, "alert_paidPurchase_body");
    EXPECT_EQ(after(0), "failed ");
    EXPECT_EQ(onDevice(), before);
    buy("1001");
    run->play(20);
    EXPECT_EQ(std::exchange(heard, {}), "failed ") << "nothing is bought twice";
    const int requests = ServiceCaller::current().requests();
    run->play(1800);
    EXPECT_LT(ServiceCaller::current().requests() - requests, 60) << "less and less often";
    run->command("network on");
    run->play(320);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "nothing is on its way any more";
    EXPECT_EQ(after(0), "got 1001 ") << "by itself";
    expectBoth(expected, "with a network");

    run->command("network deaf");
    buy("1001");
    run->play(0.5);
    run->command("network on");
    run->play(4);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "a server that stumbles once goes unnoticed";
    EXPECT_EQ(after(0), "got 1001 ");
    expectBoth(expected.with("1001"), "twice, as often as the player likes");
}

TEST_F(ProductsModelTest, whoever_asks_for_it_again_after_a_long_time_waits_for_a_moment)
{
    const Belongings expected = onDevice().with("1001");
    run->command("network deaf");
    buy("1001");
    run->play(1);
    run->freeze(60);
    run->play(12);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << "he is told once";
    EXPECT_EQ(after(1800), "failed ");
    buy("1001");
    run->play(0.5);
    run->command("network on");
    EXPECT_EQ(after(5), "got 1001 ");
    expectBoth(expected, "once");
}

TEST_F(ProductsModelTest, a_purchase_goes_with_the_player_into_his_account)
{
    const Belongings expected = onDevice().with("9001");
    const auto bonus = Context::config()["MERGE_GUEST_BONUS"].whole();
    run->command("network deaf");
    buy("9001");
    run->play(0.4);
    run->command("network on");
    CallsMap::current().loginUser();
    run->play(5);
    ASSERT_EQ(run->user(), "100200300");
    Belongings with = expected;
    with.coins += bonus;
    expectBoth(with, "signed in");
    start();
    run->play(3);
    expectBoth(with, "the next day");
}

TEST_F(ProductsModelTest, what_was_paid_without_a_word_is_there_when_the_player_is_back)
{
    const Belongings expected = onDevice().with("1001");
    run->command("purchase late");
    buy("1001");
    EXPECT_EQ(after(3), "");
    run->sleep(5);
    EXPECT_EQ(after(3), "got 1001 ");
    expectBoth(expected, "back in the game");
}

TEST_F(ProductsModelTest, what_came_with_the_players_record_can_be_bought_again_at_once)
{
    const Belongings expected = onDevice().with("1001");
    run->command("network deaf");
    buy("1001");
    run->play(4); // it is checked again in some seconds
    run->command("network on");
    Context::dispatcher().send(UserEvent::OUT_OF_DATE);
    run->play(0.5);
    expectBoth(expected, "with the record");
    buy("1001");
    EXPECT_EQ(after(3), "got 1001 got 1001 ") << "he waited for the first one, too";
    expectBoth(expected.with("1001"), "bought again");
}

TEST_F(ProductsModelTest, what_another_player_of_the_device_has_paid_for_is_his)
{
    newPlayer(IOS);
    const Belongings before = onDevice();
    run->command("network deaf");
    buy("1001");
    after(20);
    const Value users = StorageManager::current().data()["users"], own = StorageManager::current().getUserData();
    users.set("somebody", Value::record({{"purchases", own["purchases"].copy()}}));
    own["purchases"].clear();
    run->command("network on");
    buy("1001");
    run->play(3);
    EXPECT_TRUE(PopUpManager::current().getPanel("serverErrorAlert"));
    EXPECT_EQ(after(1), "failed ");
    EXPECT_EQ(onDevice(), before);
    buy("1001");
    after(3);
    EXPECT_EQ(onDevice(), before.with("1001")) << "the other one may never come back";
    EXPECT_EQ(users["somebody"]["purchases"].size(), 1u) << "he gets it when he is back";
}

/// On iOS the store tells of a failure twice.
TEST_F(ProductsModelTest, a_second_try_that_fails_takes_back_no_order_that_somebody_has_to_agree_to)
{
    newPlayer(IOS);
    const std::string buyer = run->user();
    for (const char* outcome : {"defer", "fail"}) {
        run->command(std::string("purchase ") + outcome);
        buy("1001");
        after(2);
    }
    StorageManager::current().setActiveUser("somebody");
    run->command("purchase ok");
    after(2);
    EXPECT_EQ(StorageManager::current().getUserData(buyer)["purchases"].size(), 1u);
}

TEST_F(ProductsModelTest, refused_receipts_and_unknown_products_give_nothing)
{
    const Belongings before = onDevice();
    buy("no such product");
    EXPECT_EQ(after(1), "failed ");
    UncheckedPurchases::add({.platformId = "kelmara.1001", .transactionId = "x", .orderId = "x", .receipt = "{}"});
    buy("1001");
    EXPECT_EQ(after(3), "failed801 ");
    expectBoth(before, "a made up receipt");
    EXPECT_TRUE(UncheckedPurchases::all().empty());
}

/// He pays just when the server begins to sell something else, and perhaps starts the game before it is reached again.
TEST(WithdrawnProductTest, what_was_once_sold_is_delivered)
{
    for (const bool isStartedAnew : {false, true}) {
        SCOPED_TRACE(isStartedAnew);
        const TestFolder device, database;
        GameServer::Options options = SERVER;
        options.database = database.path() + "/players.db";
        auto server = std::make_unique<GameServer>(options);
        options.port = server->port();
        auto run = std::make_unique<GameRun>(server->address(), device);
        run->play(6);
        const std::string user = run->user();
        run->command("network off");
        ProductsModel::current().purchaseProduct("1001");
        run->play(1);
        if (isStartedAnew)
            run.reset();
        server.reset();
        options.tables = *Json::read(R"({"SERVER_PRODUCTS": {"coinsPanel": {"packages": [
            {"id": "1009", "platformId": "kelmara.1009", "price": "$0.99", "award": {"coins": 1}}]}}})");
        server = std::make_unique<GameServer>(options);
        if (isStartedAnew)
            run = std::make_unique<GameRun>(server->address(), device);
        run->command("network on");
        run->play(10);
        EXPECT_EQ(ProductsModel::current().getProductById("1001") == nullptr, isStartedAnew);
        EXPECT_EQ(UserModel::current().coins(), 1000);
        EXPECT_EQ(server->player(user)["userData"]["coins"].whole(), 1000);
        EXPECT_TRUE(UncheckedPurchases::all().empty());
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << "nothing is on its way any more";
    }
}

TEST(SoldTimeTest, lives_without_end_are_reported_in_the_seconds_that_the_server_gives)
{
    GameServer::Options options = SERVER;
    options.tables = *Json::read(R"({"SERVER_PRODUCTS": {"coinsPanel": {"packages": [
        {"id": "1", "platformId": "kelmara.1", "price": "$1", "award": {"lives": "sec", "interval": 1800}},
        {"id": "2", "platformId": "kelmara.2", "price": "$1", "award": {"lives": "minutes", "interval": 45}},
        {"id": "3", "platformId": "kelmara.3", "price": "$1", "award": {"lives": "hour", "interval": 2}},
        {"id": "4", "platformId": "kelmara.4", "price": "$1", "award": {"lives": "day", "interval": 3}},
        {"id": "5", "platformId": "kelmara.5", "price": "$1", "award": {"lives": "week", "interval": 1}}]}}})");
    const TestFolder device;
    const GameServer server(options);
    GameRun run(server.address(), device);
    run.play(6);
    const KeptReports reports;
    for (const char* id : {"1", "2", "3", "4", "5"}) {
        const auto given = [&] { return server.player(GameRun::user())["lives"]["freeLives"].whole(); };
        const int64_t before = given();
        ProductsModel::current().purchaseProduct(id);
        run.play(2);
        EXPECT_NEAR(static_cast<double>(reports.last("award")["currency_val"].whole()),
                    static_cast<double>(given() - before), 3)
            << id;
    }
}

// ---- the catalogue

TEST(ProductVOTest, prices_are_read_from_the_stores_own_text)
{
    const struct {
        const char* text;
        int cut;
        double price;
        const char *currency, *code, *before;
    } cases[] = {{"$4.00", 50, 4, "$", "USD", "$6"},
                 {"$0.99", 50, 0.99, "$", "USD", "$1.49"},
                 {"1.234,56 €", 10, 1234.56, "€", "EUR", "1358,02€"},
                 {"1.234,56 kr.", 0, 1234.56, "kr", "kr", "1234,56kr"}};
    for (const auto& [text, cut, price, currency, code, before] : cases) {
        const ProductVO product =
            ProductVO::fromPackage(Value::record({{"id", 7}, {"price", text}, {"priceCut", cut}}), "coinsPanel");
        EXPECT_DOUBLE_EQ(product.price, price) << text;
        EXPECT_EQ(product.currency, currency) << text;
        EXPECT_EQ(product.currencyCode, code) << text;
        EXPECT_EQ(product.cutOffPriceDisplay, before) << text;
        EXPECT_EQ(product.locale, "product_7");
        EXPECT_EQ(product.defaultPrice, "0");
    }
}

TEST(ProductVOTest, an_old_price_is_told_in_the_currency_of_the_new_one)
{
    ProductVO product =
        ProductVO::fromPackage(Value::record({{"id", 7}, {"price", "$2"}, {"defaultPrice", "$5.00"}}), "specialOffer");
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
        product.setPrice(price);
        EXPECT_EQ(product.oldPriceDisplay(), old) << price;
    }
}

TEST_F(ProductsModelTest, the_offer_follows_the_last_purchase)
{
    struct : ProductCatalogue {
        using ProductCatalogue::readProducts;
    } store;
    store.readProducts(*Json::read(R"({
        "featuredPanel": {"packages": [{"id": "A", "price": "$1.99"}, {"id": "B", "price": "$4.99"}, {"id": "C", "price": "$9.99"}]},
        "coinsPanel": {"packages": [{"id": "20", "price": "$19.99"}, {"id": "5", "price": "$4.99"}, {"id": "2", "price": "$1.99"},
                                    {"id": "1", "price": "$0.99"}]}})"));
    const struct {
        const char *last, *next;
    } cases[] = {{"", ""}, {"1", "A"}, {"2", "A"}, {"5", "B"}, {"A", "B"}, {"C", "C"}, {"20", "C"}};
    for (const auto& [last, next] : cases) {
        ProfileModel::current().lastuserPurchasePackageId = last;
        const ProductVO* offer = store.getCurrentFeaturedProduct();
        EXPECT_EQ(offer ? offer->id : "", next) << "after " << last;
    }
}

/// Whatever the player has bought before.
TEST_F(ProductsModelTest, no_offer_above_the_packs_makes_their_tags_untrue)
{
    const std::vector<const ProductVO*> packs = ProductsModel::current().coinsProducts();
    const auto value = [](const ProductVO& product) { return product.award.coins / product.price; };
    for (const ProductVO* last : packs) {
        if (const ProductVO* deal = ProductsModel::current().getDealByTrigger(last->id))
            EXPECT_LT(value(*deal), value(*packs.front())) << deal->id << " beside the best value";
        ProfileModel::current().lastuserPurchasePackageId = last->id;
        for (int purchase = 0; purchase < 4; ++purchase) {
            const ProductVO& offer = *ProductsModel::current().getCurrentFeaturedProduct();
            EXPECT_LT(value(offer), value(*packs.front())) << offer.id << " beside the best value";
            for (const ProductVO* pack : packs)
                if (pack->price == offer.price)
                    EXPECT_LT(offer.award.coins, pack->award.coins) << offer.id << " brings lives besides";
            ProfileModel::current().lastuserPurchasePackageId = offer.id;
        }
    }
}

TEST_F(ProductsModelTest, the_device_names_its_own_prices)
{
    EXPECT_EQ(ProductsModel::current().getProductById("1001")->priceDisplay, "$0.99");
    EXPECT_TRUE(ProductsModel::current().hasActiveProducts(ProductsModel::COINS_PANEL_TYPE));
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("price 1.234,56 kr.");
    run->play(6);
    const ProductVO* coins = ProductsModel::current().getProductById("1001");
    EXPECT_EQ(coins->priceDisplay, "1.234,56 kr.");
    EXPECT_EQ(coins->originalCurrency, "$");
    EXPECT_FALSE(ProductsModel::current().getProductById("5002")->active) << "lives are paid with coins";
}

} // namespace
