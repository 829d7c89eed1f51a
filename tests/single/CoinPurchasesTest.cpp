// Everything that is sold for coins, in levels and elsewhere. The player has just enough coins or lacks one, and then
// cancels, buys coins or watches an ad.
#include "LevelPlayer.h"
#include "app/Window.h"
#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "managers/StorageManager.h"
#include "model/AdMediationModel.h"
#include "model/EndGameLoopModel.h"
#include "model/EnergyModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/panels/boosters/ConfirmBuyHelperPanel.h"
#include "view/panels/map/PoiExamples.h"
#include "view/panels/store/PurchasePanel.h"
#include "view/screens/GameScreen.h"

#include <cmath>
#include <map>

namespace {

constexpr int LEVEL = 41, OTHER_LEVEL = 42, HOUSE = 30016;

/// A server on which endless levels and events always use level 42, and an item is sold for coins.
GameServer::Options serverOptions()
{
    GameServer::Options options = SERVER_OPTIONS;
    options.event = "training";
    options.tableChanges =
        *Json::read(R"({"ITEMS": [["infinityTime", 80, "coins"], ["item1", 70, "coins"], ["chest", 0, "coins"]],
                                     "LEVEL_POOL": {"SUPER RELIEF": [42], "RELIEF": [42], "MEDIUM": [42],
                                                    "CHALLENGE": [42], "SUPER CHALLENGE": [42]}})");
    return options;
}

// ---- places where things are sold

/// Opens the levels and panels where things are sold. The player has won 40 levels.
struct ShopTest : GameTest, Owner {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::map<std::string, int> usedBoosters; // boosters that were used or are selected, by name
    int chestLevel = 11;                     // last level whose chests were opened

    ShopTest() : GameTest(serverOptions()) {}
    void SetUp() override
    {
        GameTest::SetUp();
        Random::current().seed(1);
        run->loadPanelAssets();
        for (int level = 1; level < LEVEL; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        const auto count = [this](EventType<HelperEvent> type, int number) {
            Context::dispatcher().addListener<HelperEvent>(
                type, *this, [this, number](const HelperEvent& event) { usedBoosters[event.helper] += number; });
        };
        count(HelperEvent::ACTIVATE_HELPER, 1);
        count(HelperEvent::HELPER_REFUSED, -1);
    }
    /// Loads the first ad, so that no test has to wait for it.
    void loadAd()
    {
        AdMediationModel::current().init();
        run->play(2);
    }
    void TearDown() override { removeCallbacks(); }

    // ---- levels

    /// Starts a level of which `chests` chests were opened before. From the second chest on there is a time limit.
    void startLevel(int level, int chests = 0)
    {
        const auto& items = LevelsModel::current().getLevel(level)->items;
        for (int chest = ItemsModel::current().collectedAmountForLevel(level); chest < chests; ++chest)
            ItemsModel::current().addItem(items.at(static_cast<size_t>(chest)).at(0).text(), 1, std::to_string(level));
        leaveLevel();
        ASSERT_TRUE(player.openLevel(level));
        waitForLevel();
    }
    void startEndlessLevel()
    {
        leaveLevel();
        EndGameLoopModel::current().loadData(Value::record({{"seed", 1'234'561}, {"active", true}}));
        EndGameLoopModel::current().run();
        waitForLevel();
    }
    void startEventLevel()
    {
        leaveLevel();
        LiveOpsModel& events = LiveOpsModel::current();
        events.openEvent(events.getOpsByType(LiveOpVO::TYPE_TRAINING).at(0)->event_id);
        run->play(5);
        PopUpManager::current().closeAllPanels(); // the panel with the event's story
        ASSERT_TRUE(events.generateCurrentLevel());
        events.runEvent();
        waitForLevel();
    }
    static void leaveLevel()
    {
        GameModel::current().setMapStarted(true);
        GameModel::current().tasks.clear();
    }
    void waitForLevel()
    {
        ASSERT_TRUE(player.playUntil([] {
            return GameModel::current().gameStarted() && LevelPlayer::gameScreen().isGameActive() &&
                   LevelPlayer::gameScreen().playground().isTouchable();
        }));
        ASSERT_TRUE(player.takePair());
        run->play(1.5);
        for (const HelperVO* boosterProduct : HelpersModel::current().inGameHelpers())
            removeBoosters(boosterProduct->name);
        run->play(1); // until the last booster's price can be tapped
    }
    /// Removes all boosters of this kind. One that was selected but not used was returned to the player, so it no
    /// longer counts as used.
    void removeBoosters(const std::string& booster)
    {
        for (; HelpersModel::current().getAmount(booster) > 0; --usedBoosters[booster]) {
            HelpersModel::current().awardHelper(booster, -1);
            CallsMap::current().useHelper(booster);
        }
    }
    void setTimeLeft(int left = 0)
    {
        Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = left - GameModel::current().timeLeft()});
        run->play(1);
    }
    /// Opens the offer of the clock, which appears when little time is left.
    void openClockOffer()
    {
        setTimeLeft(20);
        tapBooster(HelpersModel::CLOCK);
        run->play(1);
    }
    void tapBooster(const std::string& name)
    {
        player.tap(LevelPlayer::gameScreen().getHelperAsTutorialBubble(name).bounds.center());
    }
    void leaveNoFreePair()
    {
        ASSERT_TRUE(LevelPlayer::board());
        LevelPlayer::leaveNoFreePair();
        Context::dispatcher().send(BoardEvent::BOARD_STABLE);
        run->play(1);
    }

    // ---- panels

    /// Opens the chests of a level that was just won, with the free chest already open. If `paid` is 1, another one was
    /// already bought.
    void openChests(int paid)
    {
        const int level = ++chestLevel;
        const std::string item = LevelsModel::current().getLevel(level)->itemNames().at(1);
        ItemsModel::current().addItem(item, 1, std::to_string(level));
        GameModel::current().lastResult.chestItem.name = item;
        open(OpenPanelEvent::CHESTS_PANEL, GameEndVO{.levelNo = level, .completed = true});
        run->tap("chest1");
        run->play(7);
        if (paid == 0)
            return;
        GameRun::setCoins(1000);
        run->tap("chest3");
        run->play(7);
    }
    void openLivesStore()
    {
        LivesModel::current().loadLives(Value::record({{"lives", 2}, {"lifeSlots", 4}}));
        PurchasePanel::openStore(UserModel::LIVES);
        run->play(2);
    }
    void openLevelWithoutLives()
    {
        LivesModel::current().loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        run->play(1);
        run->tap("addLivesButton");
        run->play(2);
    }
    void openLevelWithoutEnergy()
    {
        LiveOpsModel& events = LiveOpsModel::current();
        if (!events.currentOpVO()) {
            events.openEvent(events.getOpsByType(LiveOpVO::TYPE_TRAINING).at(0)->event_id);
            run->play(5);
            PopUpManager::current().closeAllPanels(); // the panel with the event's story
            run->play(1);
        }
        ASSERT_TRUE(events.generateCurrentLevel());
        EnergyModel::current().loadEnergy(events.currentOpVO()->event_id, Value::list({0, 5, 0, 0}));
        EnergyModel::current().openLevelStartPanel(1);
        run->play(1);
        run->tap("addEnergyButton");
        run->play(1);
    }
    void openHouse()
    {
        PoiExamples::giveRequiredItems(PoiExamples::THIRD_HOUSE);
        PoiExamples::setUnlimitedTimeOwned(false);
        open(OpenPanelEvent::POI_START_PANEL, LevelInit{PoiExamples::THIRD_HOUSE});
        run->tap("buyTimeButton");
        run->play(1);
    }
    void openMissingItem()
    {
        open(OpenPanelEvent::FIND_POI_ITEM_PANEL,
             FindItemInit{.item = "item1", .amount = ItemsModel::current().getAmount("item1") + 1});
    }
    void openRefill(const char* booster)
    {
        LivesModel::current().removeLife(1, false, 0, 0);
        EnergyModel::current().loadEnergy(1, Value::list({0, 5, 0, 0}));
        ConfirmBuyHelperPanel::offerHelper(booster);
        run->play(1);
    }
    template <class Init>
    void open(EventType<OpenPanel<Init>> panel, const Init& init)
    {
        Context::dispatcher().send(panel, {.initObj = init});
        run->play(1);
    }
};

// ---- things that are sold

struct Product {
    std::function<int()> price;
    std::function<int64_t(ShopTest&)> receivedCount; // number that the player has received so far
};

Product booster(const char* name)
{
    return {[=] { return HelpersModel::current().getHelper(name)->cost; },
            [=](ShopTest& shop) { return HelpersModel::current().getAmount(name) + shop.usedBoosters[name]; }};
}
Product item(const char* name)
{
    return {[=] { return ItemsModel::current().getItem(name)->cost; },
            [=](ShopTest&) { return ItemsModel::current().getAmount(name); }};
}
Product chest(size_t paid)
{
    return {[=] { return static_cast<int>(Context::config()["UNLOCK_CHEST_COST"][paid].integer()); },
            [](ShopTest& shop) { return ItemsModel::current().collectedAmountForLevel(shop.chestLevel); }};
}
Product livesProduct(const char* product)
{
    return {[=] { return static_cast<int>(ProductsModel::current().getProductById(product)->price); },
            [](ShopTest& shop) { return std::lround(shop.storedRecord()["lives"]["freeLives"].number() / 3600); }};
}

// ---- cases

struct SaleCase {
    const char* name;
    Product product;
    const char* button; // buys the thing: a button's name, or a booster in the bar
    std::function<void(ShopTest&)> open;
    std::string_view level = {}; // panel of the level that opens after the purchase

    friend void PrintTo(const SaleCase& place, std::ostream* out) { *out << place.name; }
};
using Boosters = HelpersModel;
constexpr const char *PRICE_BUTTON = "helperButton", *CONFIRM_BUTTON = "purchaseButton";
const SaleCase SALE_CASES[] = {
    {"time_over", booster(Boosters::EXTRA_TIME), PRICE_BUTTON,
     [](ShopTest& at) { at.startLevel(LEVEL, 1), at.setTimeLeft(); }},
    {"time_over_in_a_house", booster(Boosters::EXTRA_TIME), PRICE_BUTTON,
     [](ShopTest& at) { at.startLevel(HOUSE), at.setTimeLeft(); }},
    {"no_pair", booster(Boosters::SHUFFLE), PRICE_BUTTON,
     [](ShopTest& at) { at.startLevel(OTHER_LEVEL), at.leaveNoFreePair(); }},
    {"no_pair_in_time", booster(Boosters::EXTRA_TIME_RESHUFFLE), PRICE_BUTTON,
     [](ShopTest& at) { at.startLevel(LEVEL, 1), at.leaveNoFreePair(); }},
    {"no_pair_in_the_loop", booster(Boosters::SHUFFLE), PRICE_BUTTON,
     [](ShopTest& at) { at.startEndlessLevel(), at.leaveNoFreePair(); }},
    {"no_pair_in_an_event", booster(Boosters::SHUFFLE), PRICE_BUTTON,
     [](ShopTest& at) { at.startEventLevel(), at.leaveNoFreePair(); }},
    {"magnifying_glass", booster(Boosters::MAG_GLASS), Boosters::MAG_GLASS, [](ShopTest& at) { at.startLevel(LEVEL); }},
    {"lamp", booster(Boosters::LAMP), Boosters::LAMP, [](ShopTest& at) { at.startLevel(LEVEL); }},
    {"bomb", booster(Boosters::BOMB), Boosters::BOMB, [](ShopTest& at) { at.startLevel(HOUSE); }},
    {"shuffle", booster(Boosters::SHUFFLE), Boosters::SHUFFLE, [](ShopTest& at) { at.startLevel(LEVEL, 1); }},
    {"undo", booster(Boosters::UNDO), Boosters::UNDO, [](ShopTest& at) { at.startLevel(LEVEL); }},
    {"clock", booster(Boosters::CLOCK), CONFIRM_BUTTON,
     [](ShopTest& at) { at.startLevel(LEVEL, 1), at.openClockOffer(); }},
    {"second_chest", chest(1), "chest2", [](ShopTest& at) { at.openChests(0); }},
    {"third_chest", chest(2), "chest2", [](ShopTest& at) { at.openChests(1); }},
    {"lives", booster(Boosters::REFILL_LIVES), CONFIRM_BUTTON,
     [](ShopTest& at) { at.openRefill(Boosters::REFILL_LIVES); }},
    {"energy", booster(Boosters::REFILL_ENERGY), CONFIRM_BUTTON,
     [](ShopTest& at) { at.openRefill(Boosters::REFILL_ENERGY); }},
    {"an_hour_of_lives", livesProduct("5002"), "buy5002", &ShopTest::openLivesStore},
    {"a_level_without_lives", livesProduct("5002"), "buy5002", &ShopTest::openLevelWithoutLives,
     OpenPanelEvent::LEVEL_START_PANEL.name},
    {"a_level_without_energy", booster(Boosters::REFILL_ENERGY), CONFIRM_BUTTON, &ShopTest::openLevelWithoutEnergy,
     OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name},
    {"time_for_a_house", item(ItemsModel::INFINITY_TIME), CONFIRM_BUTTON, &ShopTest::openHouse},
    {"a_missing_item", item("item1"), CONFIRM_BUTTON, &ShopTest::openMissingItem},
};

/// What the player does when coins are missing: buttons to tap, debug commands, and events of the device.
struct Reaction {
    const char* name;
    std::vector<const char*> steps;
    int addedCoins; // coins that the player gets by these steps
    bool isSold;
    int missingCoins = 1;
    bool isHasty = false; // every button is tapped twice
};
constexpr const char *STORE_BUTTON = "addCurrencyButton", *BUY_COINS_BUTTON = "buy1001", *WATCH_AD_BUTTON = "ads1Btn";
const Reaction REACTIONS[] = {
    {"cancel", {"cancelButton"}, 0, false},
    {"purchase", {STORE_BUTTON, BUY_COINS_BUTTON}, 500, true},
    {"slow purchase", {STORE_BUTTON, "purchase defer", BUY_COINS_BUTTON, "wait", "purchase ok"}, 500, true},
    {"ad", {STORE_BUTTON, "ad complete", WATCH_AD_BUTTON}, 30, true},
    {"an ad with too few coins, then a purchase",
     {STORE_BUTTON, "ad complete", WATCH_AD_BUTTON, BUY_COINS_BUTTON},
     530,
     true,
     40},
    {"ad that is closed early", {STORE_BUTTON, "ad close", WATCH_AD_BUTTON, "closeButton"}, 0, false},
    {"double taps", {STORE_BUTTON, BUY_COINS_BUTTON}, 500, true, 1, true},
    {"back key", {STORE_BUTTON, "back"}, 0, false},
    {"back key twice", {STORE_BUTTON, "back"}, 0, false, 1, true},
    {"turn", {"turn", STORE_BUTTON, "turn", BUY_COINS_BUTTON, "turn"}, 500, true},
    {"call", {"call", STORE_BUTTON, "call", BUY_COINS_BUTTON, "call"}, 500, true},
};

struct CoinPurchasesTest : ShopTest, testing::WithParamInterface<SaleCase> {
    static constexpr int GIFT_COINS = 1000; // given after each case: the purchase must not take them later

    const SaleCase& saleCase = GetParam();
    int price = 0, panels = 0;
    bool isHasty = false;
    int64_t coins = 0, receivedBefore = 0; // before the purchase

    void pressBack()
    {
        for (int presses = isHasty ? 2 : 1; presses > 0; --presses, run->play(0.1))
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    }
    void perform(const std::string& step)
    {
        if (step == "turn")
            Window::current().resize(Window::current().height(), Window::current().width());
        else if (step == "call") {
            run->command("leave");
            run->play(10);
            run->command("return");
        } else if (step == "back")
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        else if (step == "wait")
            run->play(20);
        else if (step.find(' ') != std::string::npos)
            run->command(step);
        else if (HelpersModel::current().getHelper(step))
            tapBooster(step);
        else {
            EXPECT_TRUE(run->tap(step)) << step;
            if (isHasty)
                run->tapImmediately(step);
        }
        run->play(5);
        if (Panel* deal = PopUpManager::current().getPanel(OpenPanelEvent::DEALS_PANEL.name)) {
            deal->close(); // an offer that may open after a purchase
            run->play(3);
        }
    }
    /// Opens the level or panel where the product is sold, and sets the coins so that `missing` are missing for the
    /// price.
    void openWithMissingCoins(int missing)
    {
        AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
            {"name": "adCoins", "adshow": true, "awards": [{"name": "coins", "amount": 30}]},
            {"name": "adReShuffle", "adshow": true, "awards": [{"name": "shuffle", "type": "helper", "amount": 1}]},
            {"name": "adExtraTime", "adshow": true, "awards": [{"name": "extraTime", "type": "helper", "amount": 1}]},
            {"name": "adRefillEnergy", "adshow": true,
             "awards": [{"name": "refillEnergy", "type": "helper", "amount": 1}]}]}}})"));
        run->command("purchase ok");
        ASSERT_NO_FATAL_FAILURE(saleCase.open(*this));
        price = saleCase.product.price();
        GameRun::setCoins(price - missing);
        coins = UserModel::current().coins();
        receivedBefore = saleCase.product.receivedCount(*this);
        panels = PopUpManager::current().panelsNo();
    }
    /// Checks what was received, and the coins: those before, plus bought ones, minus the price of what was received.
    /// The game, the device's file and the server must agree, and nothing may still be running.
    void checkResult(int number, int bought, const char* when)
    {
        const int64_t all = coins + bought - price * number;
        const std::vector<int64_t> found{saleCase.product.receivedCount(*this) - receivedBefore,
                                         UserModel::current().coins(),
                                         StorageManager::current().getUserData()["userData"]["coins"].integer(),
                                         storedRecord()["userData"]["coins"].integer()};
        EXPECT_EQ(found, (std::vector<int64_t>{number, all, all, all}))
            << when << ": received; coins on the screen, on the device, at the server";
        EXPECT_FALSE(HelpersModel::current().isHelperPending()) << when;
        EXPECT_FALSE(AdMediationModel::current().adsShowing()) << when;
        EXPECT_LE(PopUpManager::current().panelsNo(), panels) << when;
        if (!saleCase.level.empty())
            EXPECT_EQ(EventsMap::isPanelOpen(saleCase.level), number > 0)
                << when << ": the level must open if the purchase succeeds";
    }
    /// Checks the result. If nothing was bought, the purchase must still be possible.
    void checkAndFinish(bool isSold, int bought)
    {
        if (auto* store = PopUpManager::current().getTopPanel<PurchasePanel>();
            store && !isSold &&
            GameRun::isOnScreen(BUY_COINS_BUTTON)) { // the store is still open, since the player could try again
            store->close();
            run->play(1);
        }
        checkResult(isSold, bought, "afterwards");
        UserModel::current().addCoins(GIFT_COINS);
        run->play(2);
        checkResult(isSold, bought + GIFT_COINS, "with coins from elsewhere");
        if (!isSold) {
            if (!GameRun::isOnScreen(saleCase.button))
                saleCase.open(*this);
            perform(saleCase.button);
            checkResult(1, bought + GIFT_COINS, "bought after all");
        }
        PopUpManager::current().closeAllPanels();
        if (GameRun::isOnScreen("exitButton")) // an interruption has paused the level
            run->tap("settingsButton");
        run->play(1);
        EventsMap::close(OpenPanelEvent::DEALS_PANEL.name); // the offer opens after the other panels are closed
        run->play(1);
        EXPECT_FALSE(GamePause::isOn());
    }
};

TEST_P(CoinPurchasesTest, a_purchase_is_paid_and_received_once)
{
    loadAd();
    for (const Reaction& way : REACTIONS) {
        SCOPED_TRACE(way.name);
        ASSERT_NO_FATAL_FAILURE(openWithMissingCoins(way.missingCoins));
        if (price < way.missingCoins) // the price is lower than the coins that should be missing
            continue;
        isHasty = way.isHasty;
        perform(saleCase.button);
        for (const char* step : way.steps)
            perform(step);
        isHasty = false;
        checkAndFinish(way.isSold, way.addedCoins);
    }
    for (const std::string_view step : {"wait", "turn", "call", "back"}) {
        if (step == "back" && !saleCase.level.empty())
            continue; // the back key would leave the level that has opened
        SCOPED_TRACE("enough coins, " + std::string(step));
        ASSERT_NO_FATAL_FAILURE(openWithMissingCoins(0));
        perform(saleCase.button);
        perform(std::string(step));
        checkAndFinish(true, 0);
    }
}

/// While the ad is loading, a second tap must do nothing.
TEST_P(CoinPurchasesTest, an_ad_gives_it_for_free)
{
    loadAd();
    for (const int missing : {0, 1})
        for (const bool isSeen : {false, true}) {
            SCOPED_TRACE(std::string(missing ? "one coin short" : "enough coins") + (isSeen ? ", seen" : ", left"));
            ASSERT_NO_FATAL_FAILURE(openWithMissingCoins(missing));
            if (!GameRun::isOnScreen("adsButton"))
                return;
            run->command(isSeen ? "ad complete" : "ad close");
            EXPECT_TRUE(run->tap("adsButton"));
            EXPECT_FALSE(run->tap("adsButton") || run->tap(saleCase.button));
            run->play(4);
            checkAndFinish(isSeen, isSeen ? price : 0);
        }
}

/// The first ad of this run is offered in the panel itself or in the store. It is slow, missing or fails.
TEST_P(CoinPurchasesTest, the_player_gets_the_ad_or_can_go_on_without_it)
{
    const struct {
        const char* trouble;
        double seconds; // until the player stops waiting
        bool comes;
    } cases[] = {{"ad slow", 14, true},
                 {"ad none", 3, false},
                 {"ad mute", 6, false},
                 {"consent fail", 2, false},
                 {"consent silent", 5, false}};
    for (const auto& [trouble, seconds, comes] : cases) {
        SCOPED_TRACE(trouble);
        SetUp();
        ASSERT_NO_FATAL_FAILURE(openWithMissingCoins(1));
        const bool isHere = GameRun::isOnScreen("adsButton");
        if (!isHere) {
            perform(saleCase.button);
            perform(STORE_BUTTON);
        }
        run->play(1); // sends the calls about the coins
        run->command(trouble);
        const char* ad = isHere ? "adsButton" : WATCH_AD_BUTTON;
        ASSERT_TRUE(run->tap(ad));
        EXPECT_FALSE(run->tap(ad));
        run->play(seconds);
        run->tap("okButton");
        if (EventsMap::isPanelOpen(OpenPanelEvent::REWARDED_AD_PANEL.name)) {
            EXPECT_FALSE(comes);
            run->tap("closeButton");
            if (EventsMap::isPanelOpen(
                    OpenPanelEvent::REWARDED_AD_PANEL.name)) // the ad has ended without reporting a result
                player.tap(AlignUtil::screenCenter());
        }
        run->command("consent none");
        run->command("ad complete");
        run->play(1);
        checkAndFinish(comes, comes ? isHere ? price : 30 : 0);
        run->play(40);
        EXPECT_TRUE(AdMediationModel::current().isReady(AdMediationModel::AD_COINS)) << "the next ad must be ready";
    }
}

INSTANTIATE_TEST_SUITE_P(All, CoinPurchasesTest, testing::ValuesIn(SALE_CASES),
                         [](const auto& place) { return std::string(place.param.name); });

} // namespace
