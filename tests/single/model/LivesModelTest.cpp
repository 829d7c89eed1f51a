#include "model/LivesModel.h"

#include "codec/Json.h"
#include "controller/CallsMap.h"
#include "controller/EventsMap.h"
#include "managers/LangManager.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "native/Notifications.h"
#include "single/GameTest.h"
#include "single/OtherDevice.h"

namespace {

constexpr double MINUTE = 60, HOUR = 60 * MINUTE, ONE = 20 * MINUTE; // one life

/// The server's clock is right, whatever the device's says.
struct LivesModelTest : GameTest {
    /// Somebody who is not led into the first level.
    void SetUp() override
    {
        GameTest::SetUp();
        UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3, .ttf = 60});
    }
    static LivesModel& lives() { return LivesModel::current(); }
    static void load(const char* record) { lives().loadLives(*Json::read(record)); }
    static std::string panel(const EventType<OpenPanel<LevelInit>>& type)
    {
        const Panel* open = PopUpManager::current().getPanel(type.name);
        return open ? std::to_string(open->initObj.as<LevelInit>().levelNo) : "none";
    }
    void pass(double seconds) const
    {
        constexpr double STEP = 5 * MINUTE;
        for (double left = seconds; left > 0; left -= STEP) {
            const double step = std::min(left, STEP);
            run->application.play(step);
            serverTime += static_cast<int64_t>(step);
        }
    }
    /// The player is away, and the program has ended.
    void leave(double seconds, double clockChange = 0)
    {
        const int64_t then = Clock::current().unixTime(), now = serverTime + static_cast<int64_t>(seconds);
        kill();
        run = std::make_unique<GameRun>(server.address(), folder);
        Clock::current().setUnixTime(then + static_cast<int64_t>((seconds + clockChange) * 1000));
        serverTime = now;
        if (isOffline)
            GameRun::command("network off");
        pass(8);
    }
    bool isOffline = false;

    /// On the device; and, when there is a network, at the server.
    void expect(int count, const char* when) const
    {
        EXPECT_EQ(lives().fullLives(), count) << when;
        if (isOffline)
            return;
        pass(1);
        lives().getLives();
        pass(1);
        EXPECT_EQ(lives().fullLives(), count) << when << ", says the server";
    }
    void lose(int attempts) const
    {
        for (int i = 0; i < attempts; ++i)
            lives().removeLife(1, false, 0, 0);
    }
};

TEST_F(LivesModelTest, an_hour_in_a_closed_chest_is_not_seen_to_run)
{
    load(R"({"lives": 2, "lifeSlots": 4})");
    Awards::take({.lives = 1, .unlimitedLives = 3600});
    pass(10);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "it is his";
    EXPECT_FALSE(lives().shownLives().isUnlimited());
    EXPECT_EQ(lives().shownLives().full(), 2);
    Awards::landAll();
    EXPECT_EQ(lives().shownLives().unlimitedSeconds, 3600);
}

/// As the server gives it: from the victory on.
TEST_F(LivesModelTest, an_hour_in_a_chest_begins_when_it_is_claimed_also_after_a_new_start)
{
    for (const double away : {0.0, 20 * MINUTE, 2 * HOUR}) {
        CallsMap::current().universalAward(Value::record({{"lives", 3600}}));
        Awards::take({.unlimitedLives = 3600});
        pass(10 * MINUTE);
        if (away > 0)
            leave(away);
        EXPECT_FALSE(lives().shownLives().isUnlimited()) << away;
        Awards::landAll();
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3600, 1) << away;
        pass(1);
        lives().getLives();
        pass(1);
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3598, 2) << "says the server";
        Awards::landAll();
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3598, 2) << "once";
        pass(2 * HOUR);
    }
}

TEST_F(LivesModelTest, lives_go_and_come_back_over_the_days)
{
    expect(4, "new");
    lose(2);
    expect(2, "two lost");
    pass(ONE);
    expect(3, "one is back");
    leave(30 * HOUR);
    expect(4, "a day later all are back, and no more");

    lives().removeLife(1, false, 0, 0);
    pass(ONE + 5);
    lives().addLife();
    expect(5, "won, while another one has grown");
    leave(1);
    expect(5, "what was won stays");

    lose(5);
    lose(3);
    expect(0, "never less than none");
    UserModel::current().addCoins(1000);
    HelpersModel::current().useHelper(HelpersModel::REFILL_LIVES);
    expect(4, "all bought at once");

    lives().buyLives("5002");
    pass(2);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    lose(10);
    EXPECT_EQ(lives().fullLives(), 1);
    pass(HOUR + MINUTE);
    expect(4, "an hour without end of them cost none");
}

TEST_F(LivesModelTest, a_wrong_clock_takes_nothing_and_gives_nothing_for_long)
{
    lose(3);
    pass(2);
    isOffline = true;
    leave(MINUTE, -40 * HOUR);
    expect(1, "the clock was set back");
    pass(ONE);
    expect(2, "and lives still grow");
    leave(MINUTE, 400 * HOUR);
    expect(4, "set forward, it fills the slots, and no more");
    lose(1);
    pass(1);
    isOffline = false;
    leave(MINUTE, -360 * HOUR);
    expect(1, "the server knows better");
}

/// An attempt costs a life when it is played, not when the server hears of it.
TEST_F(LivesModelTest, lives_that_grow_back_without_a_network_stay)
{
    for (const bool isAway : {false, true}) {
        SCOPED_TRACE(isAway ? "the game is closed meanwhile" : "the game is open all the time");
        isOffline = true;
        GameRun::command("network off");
        lose(4);
        pass(1);
        expect(0, "all lost");
        if (isAway)
            leave(85 * MINUTE);
        else
            pass(85 * MINUTE);
        expect(4, "all are back");
        isOffline = false;
        leave(1);
        expect(4, "with a network again");
    }
}

TEST_F(LivesModelTest, any_record_is_understood)
{
    const std::string now = std::to_string(Clock::current().unixTime());
    const std::string hourAgo = std::to_string(Clock::current().unixTime() - 3'600'000);
    const std::string later = std::to_string(Clock::current().unixTime() + 90'000'000);
    const struct {
        std::string record;
        int lives, toNext;
    } cases[] = {{"null", 4, 1200},
                 {R"({"lives": 0.5, "lifeSlots": 5, "timeStamp": )" + hourAgo + "}", 3, 600},
                 {R"({"lives": 7, "lifeSlots": 5, "timeStamp": )" + now + "}", 7, 1200},
                 {R"({"lives": 7, "lifeSlots": 5})", 7, 1200},
                 {R"({"lives": 5, "lifeSlots": 5, "timeStamp": )" + later + "}", 5, 1200},
                 {R"({"lives": 0, "lifeSlots": 5, "freeLives": 60})", 1, 1200},
                 {R"({"lives": -3, "lifeSlots": "x", "freeLives": -1, "timeStamp": "y"})", 0, 1200},
                 {R"({"lives": 1e300, "lifeSlots": 1e300, "freeLives": 1e300})", 1, 1200}};
    for (const auto& each : cases) {
        load(each.record.c_str());
        EXPECT_EQ(lives().fullLives(), each.lives) << each.record;
        EXPECT_NEAR(lives().timeToNextLife(), each.toNext, 1) << each.record;
    }
    const Value config = Context::config().copy();
    config.remove("FREE_LIFE_TIME");
    Context::registerConfig(config);
    load(R"({"lives": 2.5, "lifeSlots": 5, "timeStamp": 1})");
    run->play(5);
    EXPECT_EQ(lives().fullLives(), 2) << "none comes by itself";
    EXPECT_EQ(lives().timeToNextLife(), 0);
}

TEST_F(LivesModelTest, a_level_waits_for_a_life_as_long_as_the_player_does)
{
    run->loadPanels();
    const auto want = [this](const EventType<OpenPanel<LevelInit>>& panel, int levelNo) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        load(R"({"lives": 0, "lifeSlots": 4})");
        lives().openLevel(panel, levelNo);
        run->play(1);
        EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::NO_LIVES_ALERT.name));
    };
    const auto getOne = [this] {
        lives().awardOfflineLives(1);
        run->play(2);
    };
    want(OpenPanelEvent::LEVEL_START_PANEL, 3);
    getOne();
    EXPECT_EQ(panel(OpenPanelEvent::LEVEL_START_PANEL), "3");

    want(OpenPanelEvent::POI_START_PANEL, 30004);
    getOne();
    EXPECT_EQ(panel(OpenPanelEvent::POI_START_PANEL), "30004");

    want(OpenPanelEvent::EGL_LEVEL_START_PANEL, 0);
    run->tap("cancelButton");
    getOne();
    EXPECT_EQ(panel(OpenPanelEvent::EGL_LEVEL_START_PANEL), "none") << "the player has changed his mind";
}

TEST_F(LivesModelTest, each_purchase_costs_once_and_gives_once)
{
    UserModel& user = UserModel::current();
    user.addCoins(2000);
    pass(2);
    const int coins = user.coins();
    const auto agree = [&](int hours) {
        pass(2);
        EXPECT_EQ(user.coins(), coins - 300 * hours);
        EXPECT_EQ(stored()["userData"]["coins"].whole(), user.coins());
        EXPECT_NEAR(StorageManager::current().getUserData()["lives"]["freeLives"].number(), hours * HOUR, 10);
    };
    GameRun::command("network deaf");
    lives().buyLives("5002");
    pass(1);
    GameRun::command("network on");
    pass(4); // he hears of it by himself
    agree(1);
    lives().buyLives("5002");
    agree(2);
}

/// The device goes on with what it knows of him, where the purchase is missing.
TEST_F(LivesModelTest, who_signs_in_while_he_buys_pays_and_gets_his_lives)
{
    CallsMap::current().loginUser();
    pass(5);
    UserModel::current().addCoins(2000);
    pass(2);
    const int coins = UserModel::current().coins();
    GameRun::command("network slow 3");
    lives().buyLives("5002");
    pass(1);
    CallsMap::current().loginUser();
    pass(3);
    EXPECT_EQ(UserModel::current().coins(), coins - 300);
    GameRun::command("network on");
    pass(10);
    EXPECT_EQ(UserModel::current().coins(), coins - 300);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins - 300);
    EXPECT_TRUE(lives().hasUnlimitedLives());
}

/// The server has taken the price before, of which the player has heard nothing.
TEST_F(LivesModelTest, coins_that_were_spent_elsewhere_meanwhile_are_gone)
{
    UserModel& user = UserModel::current();
    GameRun::setCoins(350);
    pass(2);
    GameRun::command("network deaf");
    lives().buyLives("5002");
    pass(1);
    EXPECT_TRUE(user.pay(100));
    user.addCoins(20);
    GameRun::command("network on");
    pass(20);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    EXPECT_EQ(user.coins(), stored()["userData"]["coins"].whole());
    EXPECT_EQ(user.coins(), 20);
}

TEST_F(LivesModelTest, whoever_is_refused_learns_what_he_has_and_what_it_costs)
{
    const ProductsModel& store = ProductsModel::current();
    const double price = store.getProductById("5002")->price;
    GameRun::setCoins(1000);
    pass(2);
    ProductsModel::current().loadCatalogue(
        Value::record({{"buyLivesPackages", Value::list({Value::record({{"id", "5002"}, {"price", "200"}})})}}));
    lives().buyLives("5002");
    pass(2);
    EXPECT_EQ(UserModel::current().coins(), 1000) << "he has read another price";
    EXPECT_EQ(store.getProductById("5002")->price, price);
    OtherDevice{server}.spend(900);
    lives().buyLives("5002");
    pass(2);
    EXPECT_EQ(UserModel::current().coins(), 100);
}

TEST_F(LivesModelTest, the_device_tells_when_all_are_back)
{
    std::string told;
    LocalNotifications::current().addListener<Notifications::Event>(
        Notifications::Event::RECEIVED, UserModel::current(),
        [&](const Notifications::Event& event) { told += event.payload["title"].text() + "\n"; });
    const auto title = [] { return LangManager::current().getLang("full_lives_notification_title") + "\n"; };
    load(R"({"lives": 3.25, "lifeSlots": 4})");
    run->play(14 * MINUTE);
    EXPECT_EQ(told, "");
    run->play(2 * MINUTE);
    EXPECT_EQ(told, title());

    load(R"({"lives": 3, "lifeSlots": 4, "freeLives": 3600})");
    run->play(MINUTE);
    told.clear();
    UserModel::current().setLocale("de");
    run->play(HOUR + 18 * MINUTE);
    EXPECT_EQ(told, "") << "none grows while there is no end of them";
    run->play(2 * MINUTE);
    EXPECT_EQ(told, title()) << "in the language that was chosen meanwhile";
}

/// A phone that sleeps runs no timer of ours.
TEST_F(LivesModelTest, the_device_tells_it_also_to_who_leaves_at_once)
{
    int told = 0;
    LocalNotifications::current().addListener<Notifications::Event>(
        Notifications::Event::RECEIVED, UserModel::current(), [&told](const auto&) { ++told; });
    load(R"({"lives": 3, "lifeSlots": 4})");
    run->play(0.1);
    run->freeze(2 * static_cast<int64_t>(HOUR));
    run->play(1);
    EXPECT_EQ(told, 1);
}

/// The device still has what the last run has planned. The game has read nothing yet that could tell better.
TEST_F(LivesModelTest, a_look_at_the_game_while_it_loads_takes_no_notification_away)
{
    lose(1);
    kill();
    run = std::make_unique<GameRun>(server.address(), folder);
    int told = 0;
    LocalNotifications& device = LocalNotifications::current();
    device.schedule({.id = 111, .delay = static_cast<int64_t>(ONE)});
    device.addListener<Notifications::Event>(Notifications::Event::RECEIVED, run->game,
                                             [&told](const auto&) { ++told; });
    run->play(0.1);
    run->freeze(2 * static_cast<int64_t>(HOUR));
    run->play(1);
    EXPECT_EQ(told, 1);
}

TEST_F(LivesModelTest, a_duration_is_written_in_its_largest_unit)
{
    const struct {
        double seconds;
        const char* text;
    } cases[] = {{24 * HOUR, "1 d"},  {37 * HOUR, "37 h"}, {90 * MINUTE, "1 h"}, {5 * HOUR, "5 h"},
                 {HOUR - 1, "59:59"}, {72 * HOUR, "3 d"},  {0, "0:00"}};
    for (const auto& each : cases)
        EXPECT_EQ(LivesModel::getTimeForLives(static_cast<int>(each.seconds)), each.text);
}

TEST_F(LivesModelTest, what_was_just_bought_shows_whole)
{
    const struct {
        double seconds;
        const char* text;
    } cases[] = {{3 * HOUR - 1, "2:59:59"}, {24 * HOUR, "1 d"}, {36 * HOUR - 1, "36 h"}, {7 * 24 * HOUR - 1, "7 d"}};
    for (const auto& each : cases)
        EXPECT_EQ(LivesModel::getTimeLeft(static_cast<int64_t>(each.seconds)), each.text);
}

} // namespace
