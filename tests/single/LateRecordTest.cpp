// The server's response with the player's record arrives at once, late, or while the map is open. In the end the player
// has to see the same. Each case contains changes that this device does not know yet, because the player has used
// another one.
#include "codec/Json.h"
#include "managers/StorageManager.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/ProductsModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "ui/Panel.h"

#include <regex>
#include <set>

namespace {

constexpr int WON_LEVELS = 25;
// In seconds, like the server's clock; the device gets it in milliseconds.
constexpr int64_t START_TIME = 1'700'050'000;
constexpr const char* DATABASE_FILE = "/players.db";

// What differs between the record on this device and the one in the server's next response.
struct PlayerCase {
    const char* name;
    const char* responseChanges; // what is different in the server's response, as JSON
    int lastWonLevel = 0;        // last level that was won on the other device; 0 for no more than here
    bool isMember = false;
    bool hasItems = false; // the player has all items of the levels
};
// Keeps package 1001 with a new award, adds 1077 and leaves out the other coin packages, such as
// 1002. Tests below use this to tell the new list from the old one.
constexpr const char* CHANGED_PRODUCTS = R"({"products": {"coinsPanel": {"packages": [
        {"id": "1001", "platformId": "kelmara.1001", "price": "$0.99", "award": {"coins": 77}},
        {"id": "1077", "platformId": "kelmara.1077", "price": "$7.99", "award": {"coins": 7700}}]}},
        "buyLivesPackages": [{"id": "5002", "price": "777", "award": {"lives": "hour", "interval": 1}}]})";
// No case combines lastWonLevel with "userData" in its JSON, since changeStartResponse() would
// replace the latter.
constexpr PlayerCase PLAYER_CASES[] = {
    {"guest_without_coins", R"({"userData": {"coins": 20}})"},
    {"buyer_with_a_deal", R"({"isBuyer": true, "profile": {"specialSale": {"saleId": "8002", "cooldown": 30000}}})"},
    {"subscriber", R"({"isBuyer": true, "subscription": {"expire": 400000, "cooldown": 0, "gifts": 4}})"},
    {"collector", "{}", 0, false, true},
    {"customer_after_a_sale", CHANGED_PRODUCTS},
    {"member", "{}", 0, true},
    {"traveller", "{}", WON_LEVELS + 9},
};

// How and when the response reaches the game. The network applies to the start, or to the moment
// after waking if isSuspended is set.
struct StartCase {
    const char* name;
    const char* network;
    bool isSuspended = false; // the game is suspended on the map while the other device is used
};
// The first entry is the standard with which the others are compared, so it has to stay the
// undisturbed one.
constexpr StartCase START_CASES[] = {
    {"good", "on"}, {"slow", "slow 6"}, {"silent", "silent"}, {"missing", "off"}, {"woken", "on", true}};

struct LateRecordTest : testing::Test {
    // Hold the state that SetUp() and signIn() prepare. Comparisons of several starts work on
    // copies, so that one start cannot influence the next.
    TestFolder device, serverFolder;
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    // Sorted by name, so the order in which panels opened does not matter when two runs are
    // compared.
    std::set<std::string_view> seenPanels; // names of the panels that have opened by themselves

    // Starts a new server and a new game on the given folders. Changed responses belong to the
    // server object, so they are gone after this and have to be set again. The server's time goes
    // back to START_TIME with each start, which keeps remaining times comparable.
    void startGame(const TestFolder& own, const TestFolder& at)
    {
        GameServer::Options options = SERVER_OPTIONS;
        options.databaseFile = at.path() + DATABASE_FILE;
        options.friends = "server/friends.json";
        // The server has to exist first, because the game needs its address.
        server = std::make_unique<GameServer>(options);
        serverTime = START_TIME;
        run = std::make_unique<GameRun>(server->address(), own, Device{.time = START_TIME * 1000});
    }
    void close()
    {
        // The game ends while its server is still there.
        run.reset();
        server.reset();
    }
    /// A guest has won some levels on this device.
    void SetUp() override
    {
        startGame(device, serverFolder);
        run->play(6);
        for (int level = 1; level <= WON_LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1 + level % 3});
        run->play(2);
        close();
        // A second complete start, so that the tests begin with a device that has already loaded
        // the won levels once.
        startGame(device, serverFolder);
        run->play(6);
        close();
    }

    // Turns the guest into a member in the prepared folders. It closes the game again, so the
    // caller has to start it.
    void signIn()
    {
        startGame(device, serverFolder);
        run->play(6);
        CallsMap::current().loginUser();
        run->play(6);
        close();
    }
    // Needs a running server. To affect a start, it has to be called after startGame() and before
    // the first play().
    void changeStartResponse(const PlayerCase& player) const
    {
        // The result is dereferenced without a check, so responseChanges has to be valid JSON;
        // "{}" stands for no change.
        const Value answer = *Json::read(player.responseChanges), levels = Value::list(), stars = Value::list();
        for (int level = 1; level <= player.lastWonLevel; ++level) {
            levels.add(level);
            stars.add(3);
        }
        // The three lists run in parallel, with one entry for each level. The list of stars also
        // serves as the scores, so a level won elsewhere has 3 stars and a score of 3.
        if (player.lastWonLevel > 0)
            answer.set("userData",
                       Value::record({{"levelNums", levels}, {"levelStars", stars}, {"highScores", stars}}));
        if (player.hasItems)
            answer.set("items", allItems());
        server->changeGameStartResponses(answer);
    }
    // Every kind of item, found once in each won level: an amount of 25 and the levels as
    // "1,2,...,25,", with a comma after the last one too.
    static Value allItems()
    {
        constexpr int ITEM_KINDS = 60;
        std::string levels;
        for (int level = 1; level <= WON_LEVELS; ++level)
            levels += std::to_string(level) + ",";
        const Value items = Value::list();
        for (int kind = 1; kind <= ITEM_KINDS; ++kind)
            items.add(
                Value::record({{"name", "item" + std::to_string(kind)}, {"amount", WON_LEVELS}, {"info", levels}}));
        return items;
    }
    // Collects texts and buttons depth first, in the order of the children, so the same view gives
    // the same text. Positions are added only on request.
    static void describe(const DisplayObject& view, std::string& text, bool withPlaces = false)
    {
        // Leaves out the whole branch, because children of an invisible view cannot be seen
        // either.
        if (!view.isVisible() || view.alpha() == 0)
            return;
        // Running clocks differ by the seconds a start took, so "8:20:59" and "8:20:47" both
        // become "a time". Numbers without a colon stay and are compared.
        static const std::regex TIME_PATTERN("[0-9]+:[0-9:]+");
        const Point place = view.bounds(Context::stage()).center();
        // Rounded to whole units, so that tiny differences of a layout or a scroll position do not
        // count.
        const std::string end = withPlaces ? " at " + std::to_string(std::lround(place.x)) + ", " +
                                                 std::to_string(std::lround(place.y)) + "\n"
                                           : "\n";
        if (const auto* words = dynamic_cast<const TextField*>(&view); words && !words->text().empty())
            text += std::regex_replace(words->text(), TIME_PATTERN, "a time") + end;
        // The state is part of the text, so a button that is only disabled in one of two runs
        // makes them differ.
        if (const auto* button = dynamic_cast<const Button*>(&view))
            text += "[" + view.name + (button->isEnabled() ? "]" : ", off]") + end;
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                describe(*child, text, withPlaces);
    }
    /// Texts and buttons of the topmost panel with their positions; "" if none is open.
    static std::string describeTopPanel()
    {
        std::string seen;
        if (const auto* panel = PopUpManager::current().getTopPanel<Panel>())
            describe(*panel, seen, true);
        return seen;
    }
    /// Closes panels until none has opened for some seconds, and remembers their names.
    void closeAll()
    {
        constexpr int QUIET_SECONDS = 8; // seconds without a new panel, after which no more will open
        for (int quiet = 0; quiet < QUIET_SECONDS; ++quiet) {
            run->play(1);
            for (const std::string_view name : EventsMap::panelNames())
                if (EventsMap::isPanelOpen(name)) {
                    // Closes one panel per round and starts counting again, because closing one
                    // may let the next one open.
                    seenPanels.insert(name);
                    // Tries the buttons a player would use first; the second is tapped only if the
                    // first is not found. Panels with neither are closed directly.
                    if (!run->tap("closeButton") && !run->tap("Continue"))
                        EventsMap::close(name);
                    quiet = 0;
                    break;
                }
        }
    }
    /// Starts the game while the server does not respond, after a start in which the device has stored `answer`.
    void startWithoutResponseAfter(const char* answer)
    {
        // This first start ends normally, which leaves the changed record on the device.
        startGame(device, serverFolder);
        changeStartResponse({"", answer});
        run->play(6);
        close();
        // The new server knows nothing of the changes, and as the network falls silent before any
        // time passes, the game has to show the map from the stored record.
        startGame(device, serverFolder);
        run->command("network silent");
        run->play(8);
        run->tap("Just play");
        run->play(6);
    }
    // Plays one start to its end and returns all that the player saw: the panels that opened by
    // themselves, the map, and two tabs of the store. The starts differ in when the record
    // arrives, not in what it says.
    std::string visibleTextsAfter(const StartCase& start, const PlayerCase& player)
    {
        const TestFolder own, at;
        own.copyFrom(device);
        at.copyFrom(serverFolder);
        seenPanels.clear();
        startGame(own, at);
        // Here the game first reaches the map with the old record, so that the change finds it
        // open.
        if (start.isSuspended) {
            run->play(8);
            run->tap("Just play");
            closeAll();
        }
        // Only now, after a suspended game has loaded its old record; for the other starts no time
        // has passed yet, so their first response is already changed.
        changeStartResponse(player);
        if (start.isSuspended)
            run->suspend(660);
        run->command(std::string("network ") + start.network);
        run->play(12);
        run->tap("Just play");
        run->play(6);
        // Whatever the start was like, the network works from here on and leaves 20 seconds for a
        // late record to arrive and be shown.
        run->command("network on");
        run->loadPanelAssets();
        run->play(20);
        closeAll();
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
        // Two runs that got stuck on the same other screen would have equal texts, so the screen
        // is checked as well.
        EXPECT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
        std::string seen;
        for (const std::string_view name : seenPanels)
            seen += std::string(name) + "\n";
        describe(Context::stage(), seen);
        for (const char* tab : {"coins", "lives"}) {
            Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = tab}});
            run->play(3);
            // The panel is dereferenced directly, so the store has to be open after the 3 seconds
            // above.
            describe(*PopUpManager::current().getTopPanel<Panel>(), seen);
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
        close();
        return seen;
    }
};

struct RecordArrivalTest : LateRecordTest, testing::WithParamInterface<PlayerCase> {};

TEST_P(RecordArrivalTest, the_screen_does_not_depend_on_when_the_record_arrives)
{
    // Done in the prepared folders before they are copied, so all the starts compared below are
    // those of a member.
    if (GetParam().isMember)
        signIn();
    // The good start provides the expected text, so no texts are written down here and a change of
    // wording does not break the test.
    const std::string usual = visibleTextsAfter(START_CASES[0], GetParam());
    for (const StartCase& start : std::span(START_CASES).subspan(1))
        EXPECT_EQ(visibleTextsAfter(start, GetParam()), usual) << start.name;
}

INSTANTIATE_TEST_SUITE_P(of, RecordArrivalTest, testing::ValuesIn(PLAYER_CASES),
                         [](const auto& info) { return std::string(info.param.name); });

/// The server has not responded yet, so the game only has the record that is stored on the device.
TEST_F(LateRecordTest, the_map_offers_nothing_that_the_player_already_has)
{
    // The first start stores a buyer with a subscription; the second has nothing else to go by.
    startWithoutResponseAfter(R"({"isBuyer": true, "subscription": {"expire": 400000, "cooldown": 9000, "gifts": 4}})");
    ASSERT_EQ(run->screenName(), ScreensMap::MAP_SCREEN);
    EXPECT_TRUE(run->isOnScreen("subscriptionButton"));
    EXPECT_FALSE(run->isOnScreen("saleButton"));
}

/// The player has bought the offer on another device.
TEST_F(LateRecordTest, an_offer_disappears_after_it_was_bought_elsewhere)
{
    // The device stores the offer, but the server of the second start does not send one. To the
    // game this looks like an offer that was used up elsewhere.
    startWithoutResponseAfter(R"({"profile": {"specialSale": {"saleId": "8002", "cooldown": 30000}}})");
    const char* clock = "txtTimer";
    EXPECT_TRUE(run->isOnScreen(clock));
    EXPECT_FALSE(SetupMap::ASKED_FOR_NOTIFY);
    run->command("network on");
    run->play(30);
    EXPECT_FALSE(run->isOnScreen(clock));
    EXPECT_TRUE(SetupMap::ASKED_FOR_NOTIFY) << "the permission for notifications is requested after the first response";
}

/// Earlier versions stored the prices of boosters and items on the device.
TEST_F(LateRecordTest, stored_prices_are_ignored)
{
    startGame(device, serverFolder);
    run->play(6);
    // The prices of an untouched start, with which those after the manipulated one are compared.
    const int bomb = HelpersModel::current().getHelper("bomb")->cost,
              key = ItemsModel::current().getItem("infinityTime")->cost;
    const auto keep = [](const char* list, const char* name) {
        // Replaces the whole list with one entry. The amount of 3 is to be kept, while the cost of
        // 1 is to be ignored.
        StorageManager::current().getUserData().set(
            list, Value::list({Value::record({{"name", name}, {"amount", 3}, {"cost", 1}, {"realCost", 1}})}));
    };
    keep("helpers", "bomb");
    keep("items", "infinityTime");
    StorageManager::current().flushData();
    run->play(0.1);
    close();
    startGame(device, serverFolder);
    // Without a network the server cannot correct the record, so only the stored lists can have an
    // effect.
    run->command("network off");
    run->play(6);
    // The amounts prove that the stored lists were read at all; otherwise unchanged prices would
    // say nothing.
    EXPECT_EQ(HelpersModel::current().getAmount("bomb"), 3);
    EXPECT_EQ(HelpersModel::current().getHelper("bomb")->cost, bomb);
    EXPECT_EQ(ItemsModel::current().getAmount("infinityTime"), 3);
    EXPECT_EQ(ItemsModel::current().getItem("infinityTime")->cost, key);
}

/// The open panel has to show the products that the player would get.
TEST_F(LateRecordTest, an_open_store_changes_to_new_products)
{
    startGame(device, serverFolder);
    run->play(6);
    run->loadPanelAssets();
    run->tap("Just play");
    closeAll();
    Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::COINS_CURRENCY}});
    run->play(3);
    EXPECT_TRUE(run->isOnScreen("buy1001"));
    // Changed while the panel is open; the game learns of it after it has been suspended.
    changeStartResponse({"", CHANGED_PRODUCTS});
    run->suspend(660);
    run->play(8);
    ASSERT_TRUE(run->isOnScreen("buy1001"));
    // 1002 is missing from CHANGED_PRODUCTS, so its absence shows that the open panel was rebuilt.
    EXPECT_FALSE(run->isOnScreen("buy1002"));
    const int coins = UserModel::current().coins();
    ASSERT_TRUE(run->tap("buy1001"));
    run->play(3);
    // The changed response offers 77 coins for this package, but only the response was changed,
    // not what the server sells: it delivers its own 500.
    EXPECT_EQ(UserModel::current().coins(), coins + 500)
        << "the server decides how much is delivered, and here the sale has already ended";
    EXPECT_EQ(UserModel::current().coins(), server->playerRecord(GameRun::userId())["userData"]["coins"].integer());
}

/// The server no longer returns a gift that was accepted, but the player can still send one back.
TEST_F(LateRecordTest, an_open_inbox_does_not_change)
{
    signIn();
    startGame(device, serverFolder);
    // Puts the gifts from `first` to 12 into the response: 1 gives twelve gifts, and 2 gives
    // eleven without "gift1", as if the server had noted that it was accepted.
    const auto sendGifts = [this](int first) {
        const Value gifts = Value::list();
        for (int number = first; number <= 12; ++number)
            gifts.add(Value::record({{"id", "gift" + std::to_string(number)},
                                     {"from", Value::record({{"id", "jonas"}, {"name", "Jonas"}})},
                                     {"data", Value::record({{"gift", "life"}, {"qty", 1}})}}));
        server->changeGameStartResponses(Value::record({{"fbData", Value::record({{"gifts", gifts}})}}));
    };
    sendGifts(1);
    run->play(6);
    run->loadPanelAssets();
    run->tap("Just play");
    closeAll();
    LivesModel::current().removeLife(1, false, 0, 0);
    Context::dispatcher().send(OpenPanelEvent::GIFTS_PANEL);
    run->play(2);
    const std::string atTop = describeTopPanel();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    // Every gift has an "Accept" button of its own, so the search starts inside "gift1".
    player.tap(*GameRun::find(*GameRun::find(Context::stage(), "gift1"), "Accept"));
    run->play(1);
    const Point middle = Context::stage().bounds(Context::stage()).center();
    Touches::current().begin(1, middle);
    // Drags the list up by 100 units in ten steps of 10. The finger then rests for a second and is
    // lifted at the place of the last step, so the list is not flung.
    for (int step = 1; step <= 10; ++step) {
        run->play(0.05);
        Touches::current().move(1, middle - Point{0, 10.0 * step});
    }
    run->play(1);
    Touches::current().end(1, middle - Point{0, 100});
    run->play(1);
    const std::string seen = describeTopPanel();
    // Accepting and scrolling must have changed the panel, or the comparison at the end would
    // prove little.
    EXPECT_NE(seen, atTop);
    EXPECT_TRUE(run->isOnScreen("Send 1 back"));
    sendGifts(2);
    run->suspend(660);
    run->play(8);
    // The description contains positions, so this also fails if the list jumps back to its top.
    EXPECT_EQ(describeTopPanel(), seen);
}

/// A panel that is open while the player uses another device.
struct OpenView {
    const char* name;
    // A plain function pointer, so only functions and lambdas without captures fit.
    void (*open)();
    const char* changesBeforeOpening = "{}"; // what is different in the server's response before the panel opens
    const char* changesAfterOpening = "{}";  // what is different after the other device was used
    bool closes = false;                     // the panel closes after that, since nothing is left to show
};
void openHousePanel()
{
    Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {LevelsModel::FIRST_POI_LEVEL_NO}});
}
// Amounts decide the cases of the house: one piece of "item1" leaves the panel open with a change,
// while 9 of each of the three items leave nothing to look for, and it closes.
constexpr OpenView PANEL_CASES[] = {
    {"store_of_lives",
     [] { Context::dispatcher().send(OpenPanelEvent::PURCHASE_PANEL, {.initObj = {.tab = UserModel::LIVES}}); },
     CHANGED_PRODUCTS},
    {"daily_bonus_that_was_taken", [] { Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL); }, "{}",
     R"({"sequential_daily_bonus": {"spin": false, "cooldown": 40000, "sequential_spin": 3}})", true},
    {"house_for_which_something_was_found", openHousePanel, "{}",
     R"({"items": [{"name": "item1", "amount": 1, "info": "2,"}]})"},
    {"house_for_which_all_was_found", openHousePanel, "{}",
     R"({"items": [{"name": "item1", "amount": 9, "info": "2,"}, {"name": "item2", "amount": 9, "info": "3,"},
                   {"name": "item3", "amount": 9, "info": "4,"}]})",
     true},
};

struct OpenPanelUpdateTest : LateRecordTest, testing::WithParamInterface<OpenView> {
    // Describes a panel built from the record as it is now. It closes whatever is open, so the
    // open panel has to be described before this is called.
    std::string reopen()
    {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        GetParam().open();
        run->play(3);
        return describeTopPanel();
    }
};

TEST_P(OpenPanelUpdateTest, an_open_panel_shows_the_same_as_a_new_one)
{
    startGame(device, serverFolder);
    changeStartResponse({"", GetParam().changesBeforeOpening});
    run->play(6);
    run->loadPanelAssets();
    run->tap("Just play");
    closeAll();
    const std::string before = reopen();
    changeStartResponse({"", GetParam().changesAfterOpening});
    run->suspend(660);
    run->play(8);
    const std::string after = describeTopPanel();
    // Makes sure that the new record has changed the panel; otherwise one that ignores it would
    // pass as well.
    EXPECT_NE(before, after);
    // A panel that has closed is described as "". Otherwise the updated panel must match a newly
    // opened one in texts, buttons and positions.
    EXPECT_EQ(after, GetParam().closes ? "" : reopen());
}

INSTANTIATE_TEST_SUITE_P(of, OpenPanelUpdateTest, testing::ValuesIn(PANEL_CASES),
                         [](const auto& info) { return std::string(info.param.name); });

} // namespace
