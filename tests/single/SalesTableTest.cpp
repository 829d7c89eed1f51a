// Everything that is sold for coins, in levels and outside of them, to players who have just enough of them or lack
// one, and whatever they do then.
#include "LevelPlayer.h"
#include "app/Window.h"
#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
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

// Plays every place where something is sold against a series of ways to come by the missing coins,
// all on a running game and its test server. A Place opens the spot and names the button, its Good
// tells the price and how much has been received, and a Way lists the steps that follow. The order
// is fixed: come() opens the place, sets the coins and notes the starting values, take() carries
// out the steps, and end() compares the result through expect(). The ways of one test share one
// game, so end() also has to tidy up for the next. Shop holds the routes to the places, and its
// count of used boosters feeds into what counts as received.
constexpr int LEVEL = 41, OTHER_LEVEL = 42, HOUSE = 30016;

/// The loop and the events play one level, and an item has a price.
GameServer::Options market()
{
    // All five pools hold just level 42, so whichever one a loop or an event draws from, the same
    // level comes up.
    GameServer::Options options = SERVER;
    options.event = "training";
    options.tables =
        *Json::read(R"({"ITEMS": [["infinityTime", 80, "coins"], ["item1", 70, "coins"], ["chest", 0, "coins"]],
                                     "LEVEL_POOL": {"SUPER RELIEF": [42], "RELIEF": [42], "MEDIUM": [42],
                                                    "CHALLENGE": [42], "SUPER CHALLENGE": [42]}})");
    return options;
}

// ---- where things are sold

/// A player who has come far goes there.
struct Shop : GameTest, Owner {
    // The lambda looks up run at each call and keeps no pointer to the game, so the player still
    // works after SetUp() has been called again in the middle of a test.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    // booster() adds this to the amount that is owned. A lamp that is bought and lit at once
    // leaves an amount of 0 and a count of 1, so it is still seen as one received.
    std::map<std::string, int> used; // boosters that he has used, or holds in his hand
    // openChests() raises it before use, so the first call plays level 12 and later calls find
    // levels whose chests are still closed. chest() counts the items of this same level.
    int chestLevel = 11;             // that was won last

    Shop() : GameTest(market()) {}
    void SetUp() override
    {
        GameTest::SetUp();
        Random::current().seed(1);
        run->loadPanels();
        for (int level = 1; level < LEVEL; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        // A refusal takes back what the activation had counted, so a booster that could not be
        // used is not taken for a received one.
        const auto count = [this](EventType<HelperEvent> type, int number) {
            Context::dispatcher().addListener<HelperEvent>(
                type, *this, [this, number](const HelperEvent& event) { used[event.helper] += number; });
        };
        count(HelperEvent::ACTIVATE_HELPER, 1);
        count(HelperEvent::HELPER_REFUSED, -1);
    }
    /// Until then whoever wants the first one waits for it.
    void loadFilm()
    {
        AdMediationModel::current().init();
        run->play(2);
    }
    // The listeners from SetUp() capture this object and name it as their owner, so the ownership
    // ends before the object is gone.
    void TearDown() override { endOwnership(); }

    // In levels.

    /// So many of its chests are open: a clock runs for the second one.
    void enter(int level, int chests = 0)
    {
        const auto& items = LevelsModel::current().getLevel(level)->items;
        // The loop starts from what is already collected. The first entry with chests = 1 adds one
        // item, and when a later way enters the level again nothing is added, so the level is in
        // the same state each time.
        for (int chest = ItemsModel::current().collectedAmountForLevel(level); chest < chests; ++chest)
            ItemsModel::current().addItem(items.at(static_cast<size_t>(chest)).at(0).text(), 1, std::to_string(level));
        leave();
        ASSERT_TRUE(player.openLevel(level));
        begin();
    }
    void enterLoop()
    {
        leave();
        // The loop gets a fixed seed instead of one that depends on what was played before.
        EndGameLoopModel::current().loadData(Value::record({{"seed", 1'234'561}, {"active", true}}));
        EndGameLoopModel::current().run();
        begin();
    }
    void enterEvent()
    {
        // The event is opened again for each way. Its story has to be closed before the level is
        // generated and run, or the panel would still cover the board when begin() waits for it.
        leave();
        LiveOpsModel& events = LiveOpsModel::current();
        events.openEvent(events.getOpsByType(LiveOpVO::TYPE_TRAINING).at(0)->event_id);
        run->play(5);
        PopUpManager::current().closeAllPanels(); // its story
        ASSERT_TRUE(events.generateCurrentLevel());
        events.runEvent();
        begin();
    }
    // The ways of a test enter one level after another in the same game. Tasks that an earlier
    // level has left behind are dropped here, before the next one opens, so that they cannot run
    // into it.
    static void leave()
    {
        GameModel::current().setMapStarted(true);
        GameModel::current().tasks.clear();
    }
    // All three routes into a level end here. It waits until the board takes touches, takes one
    // pair, which also gives the undo booster a move to take back, and then empties the stock of
    // boosters: with one left in stock, a tap on the bar would use it and buy nothing.
    void begin()
    {
        ASSERT_TRUE(player.playUntil([] {
            return GameModel::current().gameStarted() && LevelPlayer::screen().isGameActive() &&
                   LevelPlayer::screen().playground().isTouchable();
        }));
        ASSERT_TRUE(player.takePair());
        run->play(1.5);
        for (const HelperVO* booster : HelpersModel::current().inGameHelpers())
            sellAll(booster->name);
        run->play(1); // until the last one's price takes taps
    }
    /// A bomb that was not thrown was his again.
    void sellAll(const std::string& booster)
    {
        // Amount and count sink together, because a bomb that came back is in stock again and must
        // not stay counted as used. The count may fall below zero, which does no harm: come()
        // notes its starting value after the place is open, and just the difference matters.
        for (; HelpersModel::current().getAmount(booster) > 0; --used[booster]) {
            HelpersModel::current().awardHelper(booster, -1);
            // The amount in the game was lowered above; this call reports the use, so that the
            // server's record does not keep a booster that the game no longer has.
            CallsMap::current().useHelper(booster);
        }
    }
    void endTime(int left = 0)
    {
        // The event carries a change, not a new time. With 95 seconds on the clock and left = 20
        // it sends -75; with left = 0 it takes away all that remains.
        Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = left - GameModel::current().timeLeft()});
        run->play(1);
    }
    /// It comes when time runs short.
    void openClock()
    {
        endTime(20);
        tapBooster(HelpersModel::CLOCK);
        run->play(1);
    }
    // Boosters on the bar are tapped by position, at the middle of the place that the screen
    // reports for them, and not by a button's name. That is why take() tells the two apart.
    void tapBooster(const std::string& name)
    {
        player.tap(LevelPlayer::screen().getHelperAsTutorialBubble(name).place.center());
    }
    void endPairs()
    {
        ASSERT_TRUE(LevelPlayer::board());
        // The class name is needed: a plain endPairs() would call this method again without end.
        // The board is then declared stable by hand, so that the game looks at it anew and notices
        // that no pair is left.
        LevelPlayer::endPairs();
        Context::dispatcher().send(BoardEvent::BOARD_STABLE);
        run->play(1);
    }

    // Outside of them.

    /// A level was won, its first chest stands open, and perhaps one more.
    void openChests(int paid)
    {
        // With paid = 0 he has opened the first chest and stands before the price at index 1. With
        // paid = 1 he also buys chest3, so the next price is the one at index 2. Either way chest2
        // is still closed, which is why both rows of the table tap it.
        const int level = ++chestLevel;
        const std::string item = LevelsModel::current().getLevel(level)->itemNames().at(1);
        ItemsModel::current().addItem(item, 1, std::to_string(level));
        GameModel::current().lastEnd.chestItem.name = item;
        open(OpenPanelEvent::CHESTS_PANEL, GameEndVO{.levelNo = level, .completed = true});
        run->tap("chest1");
        run->play(7);
        if (paid == 0)
            return;
        // Enough for the chest that is bought on the way. What remains does not matter, as come()
        // sets the coins after the place has been opened.
        GameRun::setCoins(1000);
        run->tap("chest3");
        run->play(7);
    }
    void openLives()
    {
        LivesModel::current().loadLives(Value::record({{"lives", 2}, {"lifeSlots", 4}}));
        PurchasePanel::offer(UserModel::LIVES);
        run->play(2);
    }
    void openLevelWithoutLives()
    {
        // Without a life the level's panel does not open but waits, and the button leads on to the
        // store. The row in the table names that panel, so expect() can check that it opens once
        // lives have been bought.
        LivesModel::current().loadLives(Value::record({{"lives", 0}, {"lifeSlots", 4}}));
        LivesModel::current().openLevel(OpenPanelEvent::LEVEL_START_PANEL, 3);
        run->play(1);
        run->tap("addLivesButton");
        run->play(2);
    }
    void openLevelWithoutEnergy()
    {
        LiveOpsModel& events = LiveOpsModel::current();
        // Only the first way has to open the event. Later ways find it already current and go
        // straight on to the next level.
        if (!events.currentOpVO()) {
            events.openEvent(events.getOpsByType(LiveOpVO::TYPE_TRAINING).at(0)->event_id);
            run->play(5);
            PopUpManager::current().closeAllPanels(); // its story
            run->play(1);
        }
        ASSERT_TRUE(events.generateCurrentLevel());
        EnergyModel::current().loadEnergy(events.currentOpVO()->event_id, Value::list({0, 5, 0, 0}));
        EnergyModel::current().openLevel(1);
        run->play(1);
        run->tap("addEnergyButton");
        run->play(1);
    }
    void openHouse()
    {
        PoiExamples::gather(PoiExamples::THIRD);
        // An earlier way may have bought the time already, so it is taken away before the panel
        // opens and there is something to sell again.
        PoiExamples::ownTime(false);
        open(OpenPanelEvent::POI_START_PANEL, LevelInit{PoiExamples::THIRD});
        run->tap("buyTimeButton");
        run->play(1);
    }
    void openItem()
    {
        // Asks for one more than he owns, so that just one is missing however many the earlier
        // ways have bought: with 3 in stock the panel wants 4.
        open(OpenPanelEvent::FIND_POI_ITEM_PANEL,
             FindItemInit{.item = "item1", .amount = ItemsModel::current().getAmount("item1") + 1});
    }
    void openRefill(const char* booster)
    {
        // Takes a life and lowers the energy, whichever booster is offered, so that either refill
        // has something to fill up.
        LivesModel::current().removeLife(1, false, 0, 0);
        EnergyModel::current().loadEnergy(1, Value::list({0, 5, 0, 0}));
        ConfirmBuyHelperPanel::offer(booster);
        run->play(1);
    }
    template <class Init>
    void open(EventType<OpenPanel<Init>> panel, const Init& init)
    {
        Context::dispatcher().send(panel, {.initObj = init});
        run->play(1);
    }
};

// ---- what is sold

struct Good {
    // Price and stock are functions because the table is built before any game runs. They are
    // called from come() and expect(), when the models are loaded.
    std::function<int()> price;
    std::function<int64_t(Shop&)> received; // so far
};

Good booster(const char* name)
{
    return {[=] { return HelpersModel::current().getHelper(name)->cost; },
            [=](Shop& shop) { return HelpersModel::current().getAmount(name) + shop.used[name]; }};
}
Good item(const char* name)
{
    return {[=] { return ItemsModel::current().getItem(name)->cost; },
            [=](Shop&) { return ItemsModel::current().getAmount(name); }};
}
Good chest(size_t paid)
{
    // The parameter is the number of chests that are open already besides the free one, plus one
    // for that one, and serves as index into the list of costs.
    return {[=] { return static_cast<int>(Context::config()["UNLOCK_CHEST_COST"][paid].whole()); },
            [](Shop& shop) { return ItemsModel::current().collectedAmountForLevel(shop.chestLevel); }};
}
Good hourOfLives(const char* product)
{
    // The server keeps free lives in seconds, and rounding turns them into whole hours: 7190
    // seconds count as 2, so a few seconds more or less do not spoil the comparison.
    return {[=] { return static_cast<int>(ProductsModel::current().getProductById(product)->price); },
            [](Shop& shop) { return std::lround(shop.stored()["lives"]["freeLives"].number() / 3600); }};
}

// ---- the table

struct Place {
    const char* name;
    Good good;
    const char* button; // that buys it: a name, or a booster of the bar
    std::function<void(Shop&)> open;
    std::string_view level = {}; // the panel of the one that waits for it

    // GoogleTest finds this function by the type of the parameter and prints the name in its
    // messages instead of the bytes of the struct.
    friend void PrintTo(const Place& place, std::ostream* out) { *out << place.name; }
};
using Boosters = HelpersModel;
constexpr const char *PRICE = "helperButton", *CONFIRM = "purchaseButton";
// Several rows sell the same good but reach it by another route, since each route has its own
// panel or level to return to. A button that is a booster's name is tapped on the bar, the others
// are looked up by name.
const Place PLACES[] = {
    {"time_over", booster(Boosters::EXTRA_TIME), PRICE, [](Shop& at) { at.enter(LEVEL, 1), at.endTime(); }},
    {"time_over_in_a_house", booster(Boosters::EXTRA_TIME), PRICE, [](Shop& at) { at.enter(HOUSE), at.endTime(); }},
    {"no_pair", booster(Boosters::SHUFFLE), PRICE, [](Shop& at) { at.enter(OTHER_LEVEL), at.endPairs(); }},
    {"no_pair_in_time", booster(Boosters::EXTRA_TIME_RESHUFFLE), PRICE,
     [](Shop& at) { at.enter(LEVEL, 1), at.endPairs(); }},
    {"no_pair_in_the_loop", booster(Boosters::SHUFFLE), PRICE, [](Shop& at) { at.enterLoop(), at.endPairs(); }},
    {"no_pair_in_an_event", booster(Boosters::SHUFFLE), PRICE, [](Shop& at) { at.enterEvent(), at.endPairs(); }},
    {"magnifying_glass", booster(Boosters::MAG_GLASS), Boosters::MAG_GLASS, [](Shop& at) { at.enter(LEVEL); }},
    {"lamp", booster(Boosters::LAMP), Boosters::LAMP, [](Shop& at) { at.enter(LEVEL); }},
    {"bomb", booster(Boosters::BOMB), Boosters::BOMB, [](Shop& at) { at.enter(HOUSE); }},
    {"shuffle", booster(Boosters::SHUFFLE), Boosters::SHUFFLE, [](Shop& at) { at.enter(LEVEL, 1); }},
    {"undo", booster(Boosters::UNDO), Boosters::UNDO, [](Shop& at) { at.enter(LEVEL); }},
    {"clock", booster(Boosters::CLOCK), CONFIRM, [](Shop& at) { at.enter(LEVEL, 1), at.openClock(); }},
    {"second_chest", chest(1), "chest2", [](Shop& at) { at.openChests(0); }},
    {"third_chest", chest(2), "chest2", [](Shop& at) { at.openChests(1); }},
    {"lives", booster(Boosters::REFILL_LIVES), CONFIRM, [](Shop& at) { at.openRefill(Boosters::REFILL_LIVES); }},
    {"energy", booster(Boosters::REFILL_ENERGY), CONFIRM, [](Shop& at) { at.openRefill(Boosters::REFILL_ENERGY); }},
    {"an_hour_of_lives", hourOfLives("5002"), "buy5002", &Shop::openLives},
    {"a_level_without_lives", hourOfLives("5002"), "buy5002", &Shop::openLevelWithoutLives,
     OpenPanelEvent::LEVEL_START_PANEL.name},
    {"a_level_without_energy", booster(Boosters::REFILL_ENERGY), CONFIRM, &Shop::openLevelWithoutEnergy,
     OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL.name},
    {"time_for_a_house", item(ItemsModel::INFINITY_TIME), CONFIRM, &Shop::openHouse},
    {"a_missing_item", item("item1"), CONFIRM, &Shop::openItem},
};

/// What follows when there are too few coins: buttons that are tapped, commands, and what happens to the device.
struct Way {
    const char* name;
    std::vector<const char*> steps;
    // The sum of all that the steps bring in, before the price is paid. expect() relies on it, so
    // it has to change together with the steps.
    int bought; // coins
    bool isSold;
    int missing = 1;
    bool isHasty = false; // all is tapped twice
};
constexpr const char *TO_STORE = "addCurrencyButton", *COINS = "buy1001", *FILM = "ads1Btn";
// A purchase brings 500 coins and a film the 30 that come() has set up. In the row with 40
// missing, a price of 70 leaves him 30 at the start; the film makes it 60, which is too little,
// the purchase 560, and the sale leaves 490, which is 30 + 530 - 70. No way taps the price again
// after getting coins: the sale has to follow by itself.
const Way WAYS[] = {
    {"cancel", {"cancelButton"}, 0, false},
    {"purchase", {TO_STORE, COINS}, 500, true},
    {"slow purchase", {TO_STORE, "purchase defer", COINS, "wait", "purchase ok"}, 500, true},
    {"film", {TO_STORE, "ad complete", FILM}, 30, true},
    {"too little of a film, then a purchase", {TO_STORE, "ad complete", FILM, COINS}, 530, true, 40},
    {"film left", {TO_STORE, "ad close", FILM, "closeButton"}, 0, false},
    {"double taps", {TO_STORE, COINS}, 500, true, 1, true},
    {"back key", {TO_STORE, "back"}, 0, false},
    {"back key twice", {TO_STORE, "back"}, 0, false, 1, true},
    {"turn", {"turn", TO_STORE, "turn", COINS, "turn"}, 500, true},
    {"call", {"call", TO_STORE, "call", COINS, "call"}, 500, true},
};

struct SalesTableTest : Shop, testing::WithParamInterface<Place> {
    static constexpr int GIFT = 1000; // coins that come from elsewhere

    const Place& place = GetParam();
    // Both are noted by come(). The number of open panels is the limit for later: a sale may close
    // some, but none may be left on top.
    int price = 0, panels = 0;
    bool isHasty = false;
    int64_t coins = 0, received = 0; // before

    void pressBack()
    {
        for (int presses = isHasty ? 2 : 1; presses > 0; --presses, run->play(0.1))
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    }
    // Tells the steps apart by their form: fixed words first, then whatever contains a space as a
    // command for the test run, then the boosters of the bar, and the rest as names of buttons. A
    // button whose name contained a space would be taken for a command.
    void take(const std::string& step)
    {
        // Width and height change places, so a second turn restores the first position.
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
            // The result of the second tap is not checked, since the first may have taken the
            // button away. What counts is that expect() finds no second sale.
            if (isHasty)
                run->tapAtOnce(step);
        }
        run->play(5);
        // This panel can turn up by itself after a step. Left open, it would cover the next button
        // and raise the number of open panels.
        if (Panel* deal = PopUpManager::current().getPanel(OpenPanelEvent::DEALS_PANEL.name)) {
            deal->close(); // nobody wants that
            run->play(3);
        }
    }
    /// The player stands before the price.
    void come(int missing)
    {
        AdMediationModel::current().load(*Json::read(R"({"userData": {"ads_profile": {"placements": [
            {"name": "adCoins", "adshow": true, "awards": [{"name": "coins", "amount": 30}]},
            {"name": "adReShuffle", "adshow": true, "awards": [{"name": "shuffle", "type": "helper", "amount": 1}]},
            {"name": "adExtraTime", "adshow": true, "awards": [{"name": "extraTime", "type": "helper", "amount": 1}]},
            {"name": "adRefillEnergy", "adshow": true,
             "awards": [{"name": "refillEnergy", "type": "helper", "amount": 1}]}]}}})"));
        run->command("purchase ok");
        // A fatal assertion leaves only the function it stands in, so each caller has to check for
        // one, or the test would go on at a place that never opened.
        ASSERT_NO_FATAL_FAILURE(place.open(*this));
        price = place.good.price();
        // The order matters: opening a place can itself cost coins, as with the third chest, so
        // coins are set afterwards, and the starting values are read last.
        GameRun::setCoins(price - missing);
        coins = UserModel::current().coins();
        received = place.good.received(*this);
        panels = PopUpManager::current().panelsNo();
    }
    /// Coins = before + bought - price x received, wherever they are counted, and nothing more is under way.
    void expect(int number, int bought, const char* when)
    {
        // With a price of 70 and one coin missing he starts with 69. After a purchase of 500 and
        // one sale, 69 + 500 - 70 = 499 has to be found in the game, in the device's storage and
        // in the server's record.
        const int64_t all = coins + bought - price * number;
        const std::vector<int64_t> found{place.good.received(*this) - received, UserModel::current().coins(),
                                         StorageManager::current().getUserData()["userData"]["coins"].whole(),
                                         stored()["userData"]["coins"].whole()};
        EXPECT_EQ(found, (std::vector<int64_t>{number, all, all, all}))
            << when << ": received; coins on the screen, on the device, at the server";
        EXPECT_FALSE(HelpersModel::current().isOnOrder()) << when;
        EXPECT_FALSE(AdMediationModel::current().adsShowing()) << when;
        EXPECT_LE(PopUpManager::current().panelsNo(), panels) << when;
        if (!place.level.empty())
            EXPECT_EQ(EventsMap::isOpen(place.level), number > 0)
                << when << ": the level opens with what it waited for";
    }
    /// Who has got nothing yet can still buy it, wherever he has come to.
    void end(bool isSold, int bought)
    {
        // An open store may still hold his wish. Closing it gives the wish up, so that the gift
        // below does not complete a sale that this way has ended.
        if (auto* store = PopUpManager::current().getTopPanel<PurchasePanel>();
            store && !isSold && GameRun::sees(COINS)) { // for another try
            store->close();
            run->play(1);
        }
        expect(isSold, bought, "afterwards");
        // Coins from elsewhere must neither complete a purchase that was given up nor repeat one
        // that is done.
        UserModel::current().addCoins(GIFT);
        run->play(2);
        expect(isSold, bought + GIFT, "with coins from elsewhere");
        if (!isSold) {
            if (!GameRun::sees(place.button))
                place.open(*this);
            take(place.button);
            expect(1, bought + GIFT, "bought after all");
        }
        // The next way starts in this same game, so panels are closed and a paused level is
        // resumed. A pause that outlived this would stop the levels that follow.
        PopUpManager::current().closeAllPanels();
        if (GameRun::sees("exitButton")) // a call has paused the level
            run->tap("settingsButton");
        run->play(1);
        EventsMap::close(OpenPanelEvent::DEALS_PANEL.name); // it has waited for that
        run->play(1);
        EXPECT_FALSE(GamePause::isOn());
    }
};

TEST_P(SalesTableTest, what_is_paid_for_is_received_once)
{
    loadFilm();
    for (const Way& way : WAYS) {
        SCOPED_TRACE(way.name);
        ASSERT_NO_FATAL_FAILURE(come(way.missing));
        // With a price of 30 and 40 missing he would have to start below zero, so the way is left
        // out for cheap goods.
        if (price < way.missing) // the film alone pays for it
            continue;
        isHasty = way.isHasty;
        take(place.button);
        for (const char* step : way.steps)
            take(step);
        // Switched off before end(), whose own purchase is made with a single tap.
        isHasty = false;
        end(way.isSold, way.bought);
    }
    for (const std::string_view step : {"wait", "turn", "call", "back"}) {
        if (step == "back" && !place.level.empty())
            continue; // it leaves the level that has opened
        SCOPED_TRACE("enough coins, " + std::string(step));
        // He has exactly the price, so he must end with 0 coins, and an interruption right after
        // the tap must neither lose the good nor charge twice.
        ASSERT_NO_FATAL_FAILURE(come(0));
        take(place.button);
        take(std::string(step));
        end(true, 0);
    }
}

/// While it is on its way, nothing else can be had by a second tap.
TEST_P(SalesTableTest, a_film_that_brings_it_costs_nothing)
{
    loadFilm();
    for (const int missing : {0, 1})
        for (const bool isSeen : {false, true}) {
            SCOPED_TRACE(std::string(missing ? "one coin short" : "enough coins") + (isSeen ? ", seen" : ", left"));
            ASSERT_NO_FATAL_FAILURE(come(missing));
            // Places that offer no film of their own end the test here.
            if (!GameRun::sees("adsButton"))
                return;
            run->command(isSeen ? "ad complete" : "ad close");
            EXPECT_TRUE(run->tap("adsButton"));
            EXPECT_FALSE(run->tap("adsButton") || run->tap(place.button));
            run->play(4);
            // Passing the price as coins gained cancels it out in the sum of expect(): 69 + 70 -
            // 70 = 69, so he has one more of the good and as many coins as before.
            end(isSeen, isSeen ? price : 0);
        }
}

/// The player's first film in this run, at the place itself or in the store.
TEST_P(SalesTableTest, who_waits_for_a_film_gets_it_or_goes_on)
{
    const struct {
        const char* trouble;
        double seconds; // that he waits; then he leaves
        bool comes;
    } cases[] = {{"ad slow", 14, true},
                 {"ad none", 3, false},
                 {"ad mute", 6, false},
                 {"consent fail", 2, false},
                 {"consent silent", 5, false}};
    for (const auto& [trouble, seconds, comes] : cases) {
        SCOPED_TRACE(trouble);
        // A new game for each trouble, so that it is the first film each time. loadFilm() is left
        // out on purpose, as the waiting is what is tested.
        SetUp();
        ASSERT_NO_FATAL_FAILURE(come(1));
        // Some places offer the film themselves, and it brings the good. At the others he goes on
        // to the store, where it brings coins.
        const bool isHere = GameRun::sees("adsButton");
        if (!isHere) {
            take(place.button);
            take(TO_STORE);
        }
        run->play(1); // the server hears of his coins
        run->command(trouble);
        const char* film = isHere ? "adsButton" : FILM;
        ASSERT_TRUE(run->tap(film));
        EXPECT_FALSE(run->tap(film));
        run->play(seconds);
        // The result is not checked, so cases without this button simply go on.
        run->tap("okButton");
        if (EventsMap::isOpen(OpenPanelEvent::FILM_PANEL.name)) {
            EXPECT_FALSE(comes);
            run->tap("closeButton");
            if (EventsMap::isOpen(OpenPanelEvent::FILM_PANEL.name)) // the film has ended without a word
                player.tap(AlignUtil::screenCenter());
        }
        run->command("consent none");
        run->command("ad complete");
        run->play(1);
        // A film at the place replaces the price, one in the store brings 30 coins, of which one
        // was missing, and a film that does not come brings nothing.
        end(comes, comes ? isHere ? price : 30 : 0);
        run->play(40);
        EXPECT_TRUE(AdMediationModel::current().isReady(AdMediationModel::AD_COINS)) << "the next one can be had";
    }
}

// The names of the places become part of the test names, so they have to be unique and made of
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, SalesTableTest, testing::ValuesIn(PLACES),
                         [](const auto& place) { return std::string(place.param.name); });

} // namespace
