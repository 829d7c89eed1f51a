/*
 * Follows the player's lives through loss, regrowth, rewards, purchases and notifications, on the
 * device and on the server. The device computes lives from its own clock and the server from its
 * own, so the fixture moves both and can make them differ. Server calls need some game time to be
 * sent and answered, which is why short advances stand between an action and its check. Other
 * tests cut the network, lose an answer or restart the game, and then compare both sides once they
 * are in contact again.
 */
#include "model/LivesModel.h"

#include "codec/Json.h"
#include "managers/LangManager.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/HelpersModel.h"
#include "model/ProductsModel.h"
#include "native/Notifications.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/OtherDevice.h"

namespace {

// All in seconds, as doubles. Functions that take whole seconds therefore need a cast.
constexpr double MINUTE = 60, HOUR = 60 * MINUTE, TIME_PER_LIFE = 20 * MINUTE;

/// In these tests, the server's clock is always right, and the clock of the device can be wrong.
struct LivesModelTest : GameTest {
    /// The player has won the first level, so the game doesn't open it at launch.
    void SetUp() override
    {
        GameTest::SetUp();
        UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3, .ttf = 60});
    }
    static LivesModel& lives() { return LivesModel::current(); }
    static void load(const char* record) { lives().loadLives(*Json::read(record)); }
    // Returns text, so that a closed panel can be told apart from level 0, which some panels are
    // opened with.
    static std::string openedLevel(const EventType<OpenPanel<LevelInit>>& type)
    {
        const Panel* open = PopUpManager::current().getPanel(type.name);
        return open ? std::to_string(open->initObj.as<LevelInit>().levelNo) : "none";
    }
    // Moves the game and the server's clock in turn, in steps of at most 5 minutes, so 20 minutes
    // take 4 steps. In one big step, calls that the game sends on the way would reach a server
    // whose clock is still at the beginning.
    void advance(double seconds) const
    {
        constexpr double STEP_SECONDS = 5 * MINUTE;
        for (double left = seconds; left > 0; left -= STEP_SECONDS) {
            const double step = std::min(left, STEP_SECONDS);
            run->application.play(step);
            serverTime += static_cast<int64_t>(step);
        }
    }
    /// Kills the game and starts it again after some time. `clockChange`: seconds by which the player changes the
    /// device's clock meanwhile.
    void restartAfter(double seconds, double clockChange = 0)
    {
        // Both times are read before the game is killed. The device counts in milliseconds and the
        // server in seconds, hence the factor 1000 below. Only the device gets `clockChange`: with
        // 60 seconds and -40 hours, the server moves on by one minute while the device goes back
        // by almost 40 hours.
        const int64_t then = Clock::current().unixTime(), now = serverTime + static_cast<int64_t>(seconds);
        kill();
        run = std::make_unique<GameRun>(server.address(), folder);
        Clock::current().setUnixTime(then + static_cast<int64_t>((seconds + clockChange) * 1000));
        serverTime = now;
        // The new run has to be told again that there is no network.
        if (isOffline)
            GameRun::command("network off");
        // Gives the game time to load. Both clocks move on by these 8 seconds as well, so the
        // absence is slightly longer than `seconds`.
        advance(8);
    }
    bool isOffline = false;

    /// Checks the number of lives on the device and, if there is a network, on the server.
    void expectLives(int expected, const char* when) const
    {
        EXPECT_EQ(lives().fullLives(), expected) << when;
        if (isOffline)
            return;
        // The first second lets waiting calls reach the server, the next one lets its answer
        // arrive. A check with a network thus takes 2 seconds of game time, which tests with exact
        // times must consider.
        advance(1);
        lives().getLives();
        advance(1);
        EXPECT_EQ(lives().fullLives(), expected) << when << ", on the server";
    }
    void loseLives(int attempts) const
    {
        // Each attempt is reported by itself, as in a real game, instead of one call for several
        // lives.
        for (int i = 0; i < attempts; ++i)
            lives().removeLife(1, false, 0, 0);
    }
};

TEST_F(LivesModelTest, unlimited_lives_in_a_closed_chest_are_not_shown_yet)
{
    load(R"({"lives": 2, "lifeSlots": 4})");
    Awards::giveReward({.lives = 1, .unlimitedLives = 3600});
    advance(10);
    EXPECT_TRUE(lives().hasUnlimitedLives()) << "the player already has the reward";
    EXPECT_FALSE(lives().shownLives().isUnlimited());
    // The single life from the chest isn't shown yet either, otherwise this would be 3.
    EXPECT_EQ(lives().shownLives().usableLives(), 2);
    Awards::landAllCoinsAndLives();
    EXPECT_EQ(lives().shownLives().unlimitedSeconds, 3600);
}

/// The server counts the time from the victory on.
TEST_F(LivesModelTest, unlimited_lives_in_a_chest_begin_when_it_is_opened_even_after_a_restart)
{
    for (const double absence : {0.0, 20 * MINUTE, 2 * HOUR}) {
        // Tells the server about the reward, while the next line gives it to the device. Both
        // happen at the victory, before the chest is opened.
        CallsMap::current().universalAward(Value::record({{"lives", 3600}}));
        Awards::giveReward({.unlimitedLives = 3600});
        advance(10 * MINUTE);
        if (absence > 0)
            restartAfter(absence);
        EXPECT_FALSE(lives().shownLives().isUnlimited()) << absence;
        Awards::landAllCoinsAndLives();
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3600, 1) << absence;
        advance(1);
        lives().getLives();
        advance(1);
        // Without news about the opened chest, the server would have less time left: after 10
        // minutes of play and 20 minutes of absence, only about half an hour. The 2 seconds that
        // are missing from 3600 are those since the opening.
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3598, 2) << "on the server";
        Awards::landAllCoinsAndLives();
        EXPECT_NEAR(static_cast<double>(lives().shownLives().unlimitedSeconds), 3598, 2)
            << "opening the chest again changes nothing";
        // Lets the unlimited hour run out, so that the next round starts without it.
        advance(2 * HOUR);
    }
}

TEST_F(LivesModelTest, lives_are_lost_won_bought_and_grow_back)
{
    expectLives(4, "a new player");
    loseLives(2);
    expectLives(2, "two lost");
    advance(TIME_PER_LIFE);
    expectLives(3, "one has grown back");
    restartAfter(30 * HOUR);
    expectLives(4, "after a day, all slots are full");

    lives().removeLife(1, false, 0, 0);
    // One of 4 lives is lost and grows back within 20 minutes, so the added life is the fifth and
    // lies above the 4 slots.
    advance(TIME_PER_LIFE + 5);
    lives().addLife();
    expectLives(5, "one was won while another one has grown");
    restartAfter(1);
    expectLives(5, "lives above the slots stay after a restart");

    loseLives(5);
    loseLives(3);
    expectLives(0, "the number of lives is never negative");
    UserModel::current().addCoins(1000);
    HelpersModel::current().useHelper(HelpersModel::REFILL_LIVES);
    expectLives(4, "all bought at once");

    // This package costs 300 coins and gives one hour of unlimited lives.
    lives().buyLives("5002");
    advance(2);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    loseLives(10);
    // While lives are unlimited, the number of full lives is reported as 1, whatever is stored.
    EXPECT_EQ(lives().fullLives(), 1);
    // One minute more than the hour, so the stored lives count again. There are still 4, since the
    // ten attempts took none.
    advance(HOUR + MINUTE);
    expectLives(4, "attempts with unlimited lives cost none");
}

TEST_F(LivesModelTest, a_wrong_clock_takes_no_lives_and_gives_some_only_until_the_game_is_online)
{
    loseLives(3);
    advance(2);
    isOffline = true;
    restartAfter(MINUTE, -40 * HOUR);
    expectLives(1, "the clock was set back");
    advance(TIME_PER_LIFE);
    expectLives(2, "lives still grow");
    // The device is now 360 hours ahead, after 40 hours back and 400 forward. The last restart
    // takes off these 360 hours, and its clock is right again.
    restartAfter(MINUTE, 400 * HOUR);
    expectLives(4, "the clock was set forward, which only fills the slots");
    loseLives(1);
    advance(1);
    isOffline = false;
    restartAfter(MINUTE, -360 * HOUR);
    // The server knew of 1 life after the first three losses. In about 23 minutes of real time one
    // has grown, and the attempt made offline costs one: 1 + 1 - 1 = 1.
    expectLives(1, "the server corrects the number");
}

/// The server must count a lost life from the time of the attempt, not from the time when the server call arrives.
TEST_F(LivesModelTest, lives_that_grew_back_offline_are_kept_by_the_server)
{
    for (const bool isClosed : {false, true}) {
        SCOPED_TRACE(isClosed ? "the game is closed meanwhile" : "the game is open all the time");
        // The flag must agree with the network command, because expectLives and restartAfter only
        // look at the flag.
        isOffline = true;
        GameRun::command("network off");
        loseLives(4);
        advance(1);
        expectLives(0, "all lost");
        if (isClosed)
            restartAfter(85 * MINUTE);
        else
            advance(85 * MINUTE);
        expectLives(4, "all are back");
        isOffline = false;
        restartAfter(1);
        expectLives(4, "with a network again");
    }
}

TEST_F(LivesModelTest, reads_incomplete_and_invalid_records)
{
    const std::string now = std::to_string(Clock::current().unixTime());
    const std::string hourAgo = std::to_string(Clock::current().unixTime() - 3'600'000);
    // 25 hours ahead of the device's clock, in milliseconds.
    const std::string later = std::to_string(Clock::current().unixTime() + 90'000'000);
    // In the second case, an hour brings 3 lives at 20 minutes each. Together with the stored half
    // that is 3.5, so 3 are full and the next one needs 600 seconds. Lives above the slots are
    // kept but don't grow, and a time in the future adds nothing. Negative numbers count as 0, and
    // a missing record gives the 4 lives of a new player.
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
    for (const auto& test : cases) {
        load(test.record.c_str());
        EXPECT_EQ(lives().fullLives(), test.lives) << test.record;
        EXPECT_NEAR(lives().timeToNextLife(), test.toNext, 1) << test.record;
    }
    // Works on a copy, so the setting disappears only from the configuration that is registered
    // next.
    const Value config = Context::config().copy();
    config.remove("FREE_LIFE_TIME");
    Context::registerConfig(config);
    // The time is far in the past. If lives still grew, all 5 slots would be full.
    load(R"({"lives": 2.5, "lifeSlots": 5, "timeStamp": 1})");
    run->play(5);
    EXPECT_EQ(lives().fullLives(), 2) << "without the setting `FREE_LIFE_TIME`, lives don't grow";
    EXPECT_EQ(lives().timeToNextLife(), 0);
}

TEST_F(LivesModelTest, a_level_opens_when_the_player_gets_a_life_unless_he_has_cancelled)
{
    run->loadPanelAssets();
    // Asks for a level without having a life, so the alert opens in its place and the model has to
    // remember the level and its kind of panel. Panels of the case before are closed first, since
    // they could be mistaken for the result.
    const auto openWithoutLives = [this](const EventType<OpenPanel<LevelInit>>& panel, int levelNo) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        load(R"({"lives": 0, "lifeSlots": 4})");
        lives().openLevelStartPanel(panel, levelNo);
        run->play(1);
        EXPECT_TRUE(PopUpManager::current().getPanel(OpenAlertEvent::NO_LIVES_ALERT.name));
    };
    const auto addLife = [this] {
        lives().awardOfflineLives(1);
        run->play(2);
    };
    openWithoutLives(OpenPanelEvent::LEVEL_START_PANEL, 3);
    addLife();
    EXPECT_EQ(openedLevel(OpenPanelEvent::LEVEL_START_PANEL), "3");

    openWithoutLives(OpenPanelEvent::POI_START_PANEL, 30004);
    addLife();
    EXPECT_EQ(openedLevel(OpenPanelEvent::POI_START_PANEL), "30004");

    openWithoutLives(OpenPanelEvent::EGL_LEVEL_START_PANEL, 0);
    // Cancelling the alert must also forget the level that was waiting for a life.
    run->tap("cancelButton");
    addLife();
    EXPECT_EQ(openedLevel(OpenPanelEvent::EGL_LEVEL_START_PANEL), "none") << "the player has cancelled";
}

TEST_F(LivesModelTest, a_purchase_is_paid_and_delivered_once)
{
    UserModel& user = UserModel::current();
    user.addCoins(2000);
    advance(2);
    const int coins = user.coins();
    // Each purchase costs 300 coins and adds an hour, so `hours` is also the number of purchases.
    // Checks the coins on the device, the coins in the server's record and the time that is stored
    // on the device.
    const auto expectPurchases = [&](int hours) {
        advance(2);
        EXPECT_EQ(user.coins(), coins - 300 * hours);
        EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), user.coins());
        EXPECT_NEAR(StorageManager::current().getUserData()["lives"]["freeLives"].number(), hours * HOUR, 10);
    };
    // The server receives the call and carries it out, but its answer is lost. The game has to
    // repeat the call, and the server must recognize it instead of taking 300 coins again.
    GameRun::command("network deaf");
    lives().buyLives("5002");
    advance(1);
    GameRun::command("network on");
    advance(4); // the game repeats the server call by itself
    expectPurchases(1);
    // The same package once more is a new purchase and must not be taken for another repetition.
    lives().buyLives("5002");
    expectPurchases(2);
}

/// After signing in, the game first uses the player's stored record, in which the purchase is missing.
TEST_F(LivesModelTest, signing_in_during_a_purchase_loses_neither_lives_nor_coins)
{
    CallsMap::current().loginUser();
    advance(5);
    UserModel::current().addCoins(2000);
    advance(2);
    const int coins = UserModel::current().coins();
    // Delays the answers, so that the player signs in while the purchase is still under way.
    GameRun::command("network slow 3");
    lives().buyLives("5002");
    advance(1);
    CallsMap::current().loginUser();
    advance(3);
    EXPECT_EQ(UserModel::current().coins(), coins - 300);
    GameRun::command("network on");
    advance(10);
    EXPECT_EQ(UserModel::current().coins(), coins - 300);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins - 300);
    EXPECT_TRUE(lives().hasUnlimitedLives());
}

/// The server has already subtracted the price of the lives, but its answer was lost. Meanwhile the player spends coins
/// that he no longer has.
TEST_F(LivesModelTest, coins_never_differ_from_the_server_after_a_lost_answer)
{
    UserModel& user = UserModel::current();
    GameRun::setCoins(350);
    advance(2);
    GameRun::command("network deaf");
    lives().buyLives("5002");
    advance(1);
    // Succeeds because the device doesn't know yet that the purchase went through. On the server,
    // only 350 - 300 = 50 coins are left.
    EXPECT_TRUE(user.pay(100));
    user.addCoins(20);
    GameRun::command("network on");
    advance(20);
    EXPECT_TRUE(lives().hasUnlimitedLives());
    EXPECT_EQ(user.coins(), storedRecord()["userData"]["coins"].integer());
    // The 50 coins on the server don't cover the payment of 100, which leaves 0. Then the 20 new
    // coins are added.
    EXPECT_EQ(user.coins(), 20);
}

TEST_F(LivesModelTest, after_a_refused_purchase_the_game_shows_the_right_price_and_coins)
{
    const ProductsModel& store = ProductsModel::current();
    const double price = store.getProductById("5002")->price;
    GameRun::setCoins(1000);
    advance(2);
    // Only the catalogue on the device gets the wrong price. The server still has the real one.
    ProductsModel::current().loadCatalogue(
        Value::record({{"buyLivesPackages", Value::list({Value::record({{"id", "5002"}, {"price", "200"}})})}}));
    lives().buyLives("5002");
    advance(2);
    EXPECT_EQ(UserModel::current().coins(), 1000) << "the purchase was refused because the device showed another price";
    EXPECT_EQ(store.getProductById("5002")->price, price);
    // The device still believes in 1000 coins while the server has 100. The refusal of the
    // purchase must bring the right number.
    OtherDevice{server}.spendCoins(900);
    lives().buyLives("5002");
    advance(2);
    EXPECT_EQ(UserModel::current().coins(), 100);
}

TEST_F(LivesModelTest, a_notification_appears_when_all_lives_are_back)
{
    std::string notifications;
    LocalNotifications::current().addListener<Notifications::Event>(
        Notifications::Event::NOTIFICATION_RECEIVED, UserModel::current(),
        [&](const Notifications::Event& event) { notifications += event.payload["title"].text() + "\n"; });
    // Reads the title at each call, so after the change of language it returns the new text.
    const auto title = [] { return LangManager::current().getLang("full_lives_notification_title") + "\n"; };
    // The missing 0.75 of a life takes 15 minutes, so nothing may appear after 14 minutes, but the
    // notification must be there after 16.
    load(R"({"lives": 3.25, "lifeSlots": 4})");
    run->play(14 * MINUTE);
    EXPECT_EQ(notifications, "");
    run->play(2 * MINUTE);
    EXPECT_EQ(notifications, title());

    load(R"({"lives": 3, "lifeSlots": 4, "freeLives": 3600})");
    run->play(MINUTE);
    notifications.clear();
    UserModel::current().setLocale("de");
    // The unlimited hour and then 20 minutes for the fourth life make 80 minutes. Up to here 79
    // have passed, and the next 2 go beyond the end.
    run->play(HOUR + 18 * MINUTE);
    EXPECT_EQ(notifications, "") << "lives don't grow while they are unlimited";
    run->play(2 * MINUTE);
    EXPECT_EQ(notifications, title()) << "in the language that the player chose in the meantime";
}

/// The game can't run timers while the phone sleeps, so it must schedule the notification before.
TEST_F(LivesModelTest, the_notification_also_appears_if_the_player_leaves_the_game_immediately)
{
    int notifications = 0;
    LocalNotifications::current().addListener<Notifications::Event>(Notifications::Event::NOTIFICATION_RECEIVED,
                                                                    UserModel::current(),
                                                                    [&notifications](const auto&) { ++notifications; });
    load(R"({"lives": 3, "lifeSlots": 4})");
    // Just long enough for the game to react to the new record. The 20 minutes for the missing
    // life then pass during the sleep of 2 hours.
    run->play(0.1);
    run->suspend(2 * static_cast<int64_t>(HOUR));
    run->play(1);
    EXPECT_EQ(notifications, 1);
}

/// The device still has the notification from the last run. While the game is loading, it doesn't know the number of
/// lives yet.
TEST_F(LivesModelTest, the_notification_stays_if_the_player_leaves_while_the_game_is_loading)
{
    loseLives(1);
    kill();
    run = std::make_unique<GameRun>(server.address(), folder);
    int notifications = 0;
    LocalNotifications& device = LocalNotifications::current();
    // Stands for the notification that the last run has left on the device. The new run must
    // neither cancel it nor add a second one while it loads, so exactly one is expected.
    device.schedule({.id = 111, .delay = static_cast<int64_t>(TIME_PER_LIFE)});
    device.addListener<Notifications::Event>(Notifications::Event::NOTIFICATION_RECEIVED, run->game,
                                             [&notifications](const auto&) { ++notifications; });
    run->play(0.1);
    run->suspend(2 * static_cast<int64_t>(HOUR));
    run->play(1);
    EXPECT_EQ(notifications, 1);
}

TEST_F(LivesModelTest, getTimeForLives_shows_days_hours_or_minutes)
{
    // Parts of an hour are cut off, so 90 minutes are "1 h". 24 and 72 hours are shown as days,
    // but 37 hours stay hours. Below one hour, minutes and seconds are shown.
    const struct {
        double seconds;
        const char* text;
    } cases[] = {{24 * HOUR, "1 d"},  {37 * HOUR, "37 h"}, {90 * MINUTE, "1 h"}, {5 * HOUR, "5 h"},
                 {HOUR - 1, "59:59"}, {72 * HOUR, "3 d"},  {0, "0:00"}};
    for (const auto& test : cases)
        EXPECT_EQ(LivesModel::getTimeForLives(static_cast<int>(test.seconds)), test.text);
}

TEST_F(LivesModelTest, getTimeLeft_shows_whole_days_and_hours_just_after_a_purchase)
{
    // Long times are rounded up: one second less than 36 hours is still "36 h", and one less than
    // 7 days is "7 d". Just under 3 hours, the exact time is shown instead.
    const struct {
        double seconds;
        const char* text;
    } cases[] = {{3 * HOUR - 1, "2:59:59"}, {24 * HOUR, "1 d"}, {36 * HOUR - 1, "36 h"}, {7 * 24 * HOUR - 1, "7 d"}};
    for (const auto& test : cases)
        EXPECT_EQ(LivesModel::formatTimeLeft(static_cast<int64_t>(test.seconds)), test.text);
}

} // namespace
