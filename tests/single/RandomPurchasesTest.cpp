// A player taps at random in the store, and in levels whose time is over. In the end the player must own exactly what
// was paid for.
#include "LevelPlayer.h"
#include "RandomPlayer.h"
#include "app/Window.h"
#include "codec/Json.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "files/Files.h"
#include "managers/StorageManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "utils/AlignUtil.h"
#include "view/panels/store/PurchasePanel.h"

#include <map>
#include <random>

namespace {

const std::string MEMBER = "100200300";
constexpr int HOUSE = 30016; // a house, which always has a time limit

/// KELMARA_SEED=7 plays with other random numbers, KELMARA_STEPS=5000 plays longer.
struct RandomPurchasesTest : GameTest, Owner {
    std::mt19937 random{static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 1))};
    std::map<std::string, std::string> paid; // product ids by transaction id
    std::string log;                         // the actions, for messages
    int64_t spent = 0;
    int boosters = 0;     // number of boosters that were bought to continue a level
    bool hasLost = false; // the last level was lost

    int randomBelow(size_t limit) { return static_cast<int>(random() % limit); }
    const char* pick(std::initializer_list<const char*> words) { return words.begin()[randomBelow(words.size())]; }

    void play(double seconds)
    {
        run->play(seconds);
        const Value purchases =
            Json::read(Files::current().writableFolder.read("store.json").value_or("[]")).value_or(Value());
        for (const Value& each : purchases.items())
            paid[each["transactionId"].text()] = each["productId"].text();
    }

    static Point centerOf(const DisplayObject& view) { return view.bounds(Context::stage()).center(); }
    void tapAnything()
    {
        if (PopUpManager::current().panelsNo() == 0)
            return PurchasePanel::openStore("coins");
        const std::vector<Button*> buttons = RandomPlayer::tappableButtons();
        if (buttons.empty())
            return tap(AlignUtil::screenCenter(), {}); // some panels wait for a tap anywhere
        const Ref<Button> button = buttons[static_cast<size_t>(randomBelow(buttons.size()))], other = buttons.front();
        if (randomBelow(4) > 0) // usually waits, since a new button ignores taps and may still move
            play(LevelPlayer::secondsUntilTappable(centerOf(*button)));
        if (button->stage() && other->stage())
            tap(centerOf(*button), centerOf(*other));
    }
    void tap(Point place, Point other)
    {
        Touches::current().begin(1, place);
        run->application.play(0.03);
        if (randomBelow(4) == 0) // a second finger presses another button at the same time
            Touches::current().begin(2, other);
        run->application.play(0.03);
        Touches::current().end(1, place);
        Touches::current().end(2, place);
    }
    void begin()
    {
        start();
        run->loadPanelAssets();
        listen(Context::dispatcher(), HelperEvent::ACTIVATE_HELPER, &RandomPurchasesTest::onBooster);
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &RandomPurchasesTest::onLevelLost);
        hasLost = false;
    }
    void onBooster(const HelperEvent& event)
    {
        ++boosters;
        spent += HelpersModel::current().getHelper(event.helper)->cost;
    }
    void onLevelLost() { hasLost = true; }
    /// Opens a level with few coins, and ends its time.
    void playLevel()
    {
        constexpr int FEW_COINS = 180;
        log += "level, ";
        UserModel& user = UserModel::current();
        if (const int tooMany = user.coins() - randomBelow(FEW_COINS + 1); tooMany > 0 && user.pay(tooMany))
            spent += tooMany;
        if (LevelPlayer([this](double seconds) { play(seconds); }).openLevel(HOUSE))
            Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = -GameModel::current().timeLeft()});
        play(1);
    }
    void command(const std::string& line)
    {
        log += line + ", ";
        run->command(line);
    }
    void step()
    {
        const int choice = randomBelow(100);
        if (hasLost)
            begin(); // a restart avoids the map, which could give coins
        else if (choice < 7)
            playLevel();
        else if (choice < 60)
            tapAnything();
        else if (choice < 80)
            play(pick({"", "x"})[0] ? 0.05 : 0.5 * (1 + randomBelow(6)));
        else if (choice < 88)
            command(std::string("purchase ") +
                    pick({"ok", "ok", "ok", "ok", "ok", "cancel", "fail", "defer", "none", "late"}));
        else if (choice < 93)
            command(std::string("network ") + pick({"on", "on", "off", "deaf"}));
        else if (choice < 95)
            Window::current().resize(randomBelow(2) ? 540 : 960, randomBelow(2) ? 540 : 960);
        else if (choice < 96)
            changeDeviceClock(randomBelow(5));
        else if (choice < 97) {
            log += "login, ";
            CallsMap::current().loginUser();
        } else {
            log += "kill, ";
            kill();
            begin();
        }
        play(0.02);
    }
};

TEST_F(RandomPurchasesTest, paid_products_are_delivered_exactly_once)
{
    constexpr size_t MIN_PURCHASES = 6; // purchases for a valid test; with some seeds they take more steps
    const int steps = numberFromEnvironment("KELMARA_STEPS", 500);
    begin();
    for (int i = 0; i < steps || (i < 5 * steps && (paid.size() < MIN_PURCHASES || boosters == 0)); ++i)
        step();
    command("network on");
    command("purchase ok");
    play(10);
    for (int day = 0; day < 2; ++day) { // the store reports some purchases only at the next start
        start();
        play(5);
    }
    CallsMap::current().loginUser();
    play(5);
    start();
    play(5);
    ASSERT_EQ(run->userId(), MEMBER);
    int64_t coins = 500 + Context::config()["MERGE_GUEST_BONUS"].integer() - spent;
    for (const auto& [transaction, product] : paid)
        coins += ProductsModel::current().getProductById(product.substr(product.find('.') + 1))->award.coins;
    EXPECT_GE(paid.size(), MIN_PURCHASES);
    EXPECT_GT(boosters, 0);
    EXPECT_EQ(storedRecord()["server"]["orders"].size(), paid.size()) << log;
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins) << log;
    EXPECT_EQ(UserModel::current().coins(), coins) << log;
    EXPECT_TRUE(UncheckedPurchases::all().empty());
    run->loadPanelAssets();
    PurchasePanel::openStore("coins");
    run->play(2);
    EXPECT_TRUE(run->tap("buy1001")) << "the store must still work";
}

} // namespace
