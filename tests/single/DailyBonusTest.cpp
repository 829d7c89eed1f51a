// The daily bonus in the running game: a slot machine with one free spin a day. The player spins on thirty days, pays
// for more spins, and the game is killed during a spin.
#include "app/Window.h"
#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/PopUpManager.h"
#include "model/DailyBonusModel.h"
#include "model/HelpersModel.h"
#include "net/Http.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "view/bars/CoinsBar.h"
#include "view/components/FlightTarget.h"
#include "view/components/Slots.h"
#include "view/panels/bonus/DailyBonusPanel.h"

namespace {

// Times in this fixture are in seconds, like `now` and `serverTime`; the device's clock takes
// milliseconds, so they are multiplied by 1000 on the way there.
constexpr int64_t HOUR = 3600;

// The award is passed as JSON text and the parse result is dereferenced unchecked, so it must be
// valid JSON. The combination is three coins even if the award is a booster, so a test that
// compares pictures with the prize has to look at the award. A table with one such row makes the
// outcome of a spin certain, which lets the tests name exact amounts.
Value payTableRow(int id, const char* award)
{
    return Value::record({{"id", id},
                          {"combination", Value::list({"coin", "coin", "coin"})},
                          {"award", *Json::read(award)},
                          {"weight", 1}});
}

/// The rewards for each day in a row: coins, and a box on the third day.
const char* REWARDS_JSON = R"({"daysRewards": [10, 20, "box", 40, 50, 60, 70],
                       "box": {"packages": [{"coins": 30, "helpers": [{"name": "bomb", "amount": 2}]}]}})";
// The index is the day in a row, counted from 0, and the values must agree with REWARDS_JSON: the
// 30 at index 2 is the coins inside the box. Runs longer than a week stay at LAST_DAY, so the
// tests clamp the index with std::min.
constexpr int COINS_BY_DAY[] = {10, 20, 30, 40, 50, 60, 70}, LAST_DAY = 6;

// A test first calls one of the two startWith methods, which create the server and then the game;
// the other methods need both. Time passes in two ways: start() replaces the game with a new one,
// and returnAfter() lets the same game go on. The members are destroyed in reverse order, so the
// game goes before the server that it talks to and before the folder that it was given.
struct DailyBonusTest : testing::Test {
    TestFolder folder;
    std::unique_ptr<GameServer> server;
    std::unique_ptr<GameRun> run;
    // The server's time in seconds. It has to follow `serverTime`, which moves while the game
    // plays, so play() copies it back; otherwise the next start() or returnAfter() would count
    // from an old moment.
    int64_t now = 1'700'000'000;

    /// Starts a server with this pay table and price, and the game of a player who has won enough levels for the daily
    /// bonus.
    void startWithPayTable(const Value& payTable, int cost = 0)
    {
        GameServer::Options options = SERVER_OPTIONS;
        // The cooldown of 20 hours is shorter than the 23 hours that the tests usually let pass,
        // so one such absence is enough for a new free spin.
        options.tableChanges = Value::record(
            {{"SERVER_DAILY_BONUS",
              Value::record({{"config", Value::record({{"spinCost", cost}, {"spinCostCurrency", "coins"}})},
                             {"cooldown", 20 * HOUR},
                             {"paytable", payTable}})}});
        startWithOptions(options);
    }
    // The game is started twice. The first start gives the player a record at the server, the
    // saved levels are then sent to it, and the second start loads a record that already contains
    // them. The second of play in between gives the calls time to arrive before the first game is
    // destroyed.
    void startWithOptions(const GameServer::Options& options)
    {
        server = std::make_unique<GameServer>(options);
        const Value days = *Json::read(REWARDS_JSON);
        // Buyers and non-buyers get the same rewards, so the expected amounts do not depend on the
        // group that the player is in. This must come before start(), because it changes the
        // response that a starting game receives.
        server->changeGameStartResponses(Value::record(
            {{"userData",
              Value::record({{"features_profile", Value::record({{"DAILY_BONUS_REWARDS_BUYERS", days},
                                                                 {"DAILY_BONUS_REWARDS_NONBUYERS", days}})}})}}));
        start();
        for (int level = 1; level <= DailyBonusModel::MIN_LEVEL; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
        run->play(1);
        start();
    }
    void start(int64_t hoursLater = 0)
    {
        now += hoursLater * HOUR;
        // The old game must be gone before the next one is built on the same folder. Assigning the
        // new pointer alone would construct the second game while the first still exists.
        run.reset();
        serverTime = now;
        run = std::make_unique<GameRun>(server->address(), folder, Device{.time = now * 1000});
        play(6);
        run->loadPanelAssets();
    }
    /// Lets time pass and loads the player's record again, as after an absence.
    void returnAfterHours(int64_t hoursLater) { returnAfter(hoursLater * HOUR); }
    // The device's clock and the server's time jump by the same amount, so the game sees a real
    // absence and not a changed clock. The two seconds at the end let the response with the record
    // arrive.
    void returnAfter(int64_t seconds)
    {
        now += seconds;
        Clock::current().setUnixTime(now * 1000);
        serverTime = now;
        LoadController::current().loadInitEndpoint();
        play(2);
    }
    void play(double seconds)
    {
        run->play(seconds);
        now = serverTime;
    }
    void openPanel()
    {
        Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL);
        play(1);
    }
    static DailyBonusPanel* panel() { return PopUpManager::current().getPanel<DailyBonusPanel>(); }
    // Reads the record directly from the test server, without the game's models, so that comparing
    // it with coins() shows whether both sides have counted the same.
    int64_t coinsAtServer() const { return server->playerRecord(GameRun::userId())["userData"]["coins"].integer(); }
    static int coins() { return UserModel::current().coins(); }
};

// Most absences last 23 hours. Spins 4, 14 and 24 come after 47 hours, which must not break the
// row, and spins 8, 18 and 28 after 71 hours, which must. The days therefore run 0 to 7, then 0 to
// 9 twice, then 0 and 1. Each fifth spin follows a restart, the others a reload in the same game,
// so both ways of loading the record are covered.
TEST_F(DailyBonusTest, thirty_days_bring_the_right_rewards)
{
    constexpr int SPIN_COST = 5;
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}), SPIN_COST);
    int day = 0; // days in a row, counted from 0
    for (int spin = 0; spin < 30; ++spin) {
        const bool hasMissedTwoDays = spin % 10 == 8;
        const int hours = hasMissedTwoDays ? 71 : spin % 10 == 4 ? 47 : 23;
        if (spin % 5 == 4)
            start(hours);
        else if (spin > 0)
            returnAfterHours(hours);
        if (hasMissedTwoDays)
            day = 0;
        ASSERT_TRUE(DailyBonusModel::current().freeSpin()) << "spin " << spin;
        ASSERT_EQ(DailyBonusModel::current().getSequentialDay(), std::min(day, LAST_DAY)) << "spin " << spin;
        const int before = coins(), bombs = HelpersModel::current().getAmount("bomb");
        openPanel();
        ASSERT_TRUE(run->tap("Free spin"));
        play(16);
        // The box of the third day waits for this tap. The result is not checked, so that days
        // without the button can go through the same lines.
        run->tap("Claim");
        play(1);
        // On spin 2, for example, the day is 2, which gives 25 coins from the reels, 30 from the
        // box and two bombs. On spin 7 the day is 7 and the clamped index still gives 70.
        EXPECT_EQ(coins(), before + 25 + COINS_BY_DAY[std::min(day, LAST_DAY)]) << "spin " << spin;
        EXPECT_EQ(HelpersModel::current().getAmount("bomb"), bombs + (day == 2 ? 2 : 0)) << "spin " << spin;
        EXPECT_EQ(coins(), coinsAtServer()) << "spin " << spin;
        EXPECT_FALSE(run->tap("Free spin")) << "only one free spin a day";
        // This is reached on spins 6, 14 and 24. The free spin is used up by then, so the button
        // is labelled "Spin" and the price is charged: the balance changes by -5 + 25 + 70 = 90.
        // The variable `day` does not move for the paid spin.
        if (day == LAST_DAY) {
            const int all = coins();
            ASSERT_TRUE(run->tap("Spin"));
            play(16);
            run->tap("Claim");
            play(1);
            EXPECT_EQ(coins(), all - SPIN_COST + 25 + COINS_BY_DAY[LAST_DAY]) << "a paid spin on the last day";
        }
        ++day;
    }
}

/// At first the lever and the button are pressed at the same time, which must start only one spin.
TEST_F(DailyBonusTest, the_lever_and_the_button_start_a_spin)
{
    // The price matters for the second pull, since the first one uses up the free spin.
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}), 10);
    openPanel();
    int spins = 0;
    // The lever is a child of the slot machine, so its parent is the object that sends
    // SPIN_STARTED. The search returns a const object, and the cast makes it possible to add a
    // listener.
    Slots& slots =
        *dynamic_cast<Slots*>(const_cast<DisplayObject*>(GameRun::find(Context::stage(), "lever"))->parent());
    slots.addListener<SlotsEvent>(SlotsEvent::SPIN_STARTED, slots, [&spins](const SlotsEvent&) { ++spins; });
    run->tapBoth("lever", "spinButton");
    EXPECT_EQ(spins, 1);
    // The first spin must be over before the lever is pulled again, or the second pull would be
    // ignored like the double tap above.
    play(16);
    run->tap("lever");
    EXPECT_EQ(spins, 2);
}

// This test keeps the server's own pay table instead of a table with one row. The first part
// checks the table itself, the second checks what the reels show after real spins.
TEST_F(DailyBonusTest, the_symbols_match_the_reward)
{
    startWithOptions(SERVER_OPTIONS);
    const std::vector<std::string>& pictures = *Slots::AVAILABLE_SYMBOLS;
    for (const DailyBonusVO::PayTableRow& row : DailyBonusModel::DAILY_BONUS_CONFIG->payTable) {
        const std::string& prize = row.award.helper;
        for (const std::string& picture : row.combination) {
            // A row with a booster must show that booster three times. A row without one must show
            // pictures whose names start with "coin".
            EXPECT_TRUE(picture == prize || (prize.empty() && picture.starts_with("coin"))) << "row " << row.id;
            EXPECT_NE(std::ranges::find(pictures, picture), pictures.end()) << picture << " is on no reel";
        }
    }
    for (int day = 0; day < 4; ++day) {
        returnAfterHours(23);
        openPanel();
        ASSERT_TRUE(run->tap("Free spin"));
        // At this moment the reels have stopped on their result.
        play(4.2);
        const DailyBonusVO::Award award = DailyBonusModel::current().award();
        // The picture depends on the amount: 40 coins or more show "coins", 1 to 39 show "coin",
        // and an award without coins shows its booster. An award of 25 is therefore expected as
        // "coin".
        const std::string prize = award.coins >= 40 ? "coins" : award.coins > 0 ? "coin" : award.helper;
        EXPECT_EQ(panel()->slots().resultSymbol()->texture(), AssetsManager::current().getTexture("slots/" + prize));
        PopUpManager::current().closeAllPanels();
        play(1);
    }
}

// The reels give a booster on all three days, while the day's own reward is coins on days 0 and 1
// and the box on day 2. The box flies away and must vanish from the panel, but the sign for coins
// stays.
TEST_F(DailyBonusTest, a_reward_that_flies_away_disappears_from_the_panel)
{
    constexpr int GIFT_DAY = 2;
    startWithPayTable(Value::list({payTableRow(1, R"({"helper": "lamp"})")}));
    for (int day = 0; day <= GIFT_DAY; ++day) {
        returnAfterHours(23);
        openPanel();
        EXPECT_TRUE(run->isOnScreen("rewardCDB"));
        ASSERT_TRUE(run->tap("Free spin"));
        play(5.2);
        // The flight is looked up in the middle of the spin's sequence. A negative bottom edge
        // means that the flying picture lies completely above the stage.
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* landing = dynamic_cast<const FlightTarget*>(child.get()))
                EXPECT_LT(landing->children().back()->bounds(Context::stage()).bottom(), 0)
                    << "the booster has flown off the screen";
        play(1.2);
        // The reward is expected to be visible on days 0 and 1 and gone on day 2.
        EXPECT_EQ(run->isOnScreen("rewardCDB"), day < GIFT_DAY) << day;
        if (day == GIFT_DAY) {
            play(2);
            EXPECT_EQ(DailyBonusModel::current().getSequentialDay(), GIFT_DAY)
                << "the day is not completed before the gift is claimed";
            EXPECT_TRUE(run->tap("Claim"));
            EXPECT_EQ(DailyBonusModel::current().getSequentialDay(), GIFT_DAY + 1);
        }
        PopUpManager::current().closeAllPanels();
        play(1);
    }
}

/// Earlier servers sent numbers instead of the symbols' names.
TEST_F(DailyBonusTest, a_pay_table_without_symbol_names_shows_the_reward)
{
    const Value numbered = payTableRow(1, R"({"helper": "lamp"})");
    // Numbers name no picture, so the symbol can only be derived from the award.
    numbered.set("combination", Value::list({7, 7, 7}));
    startWithPayTable(Value::list({numbered}));
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(4.2);
    EXPECT_EQ(panel()->slots().resultSymbol()->texture(), AssetsManager::current().getTexture("slots/lamp"));
}

// The free spin is taken through the map's button, which must then refuse to open the panel until
// the cooldown has passed.
TEST_F(DailyBonusTest, the_button_on_the_map_counts_down_to_the_next_free_spin)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    play(6);
    PopUpManager::current().closeAllPanels();
    play(1);
    ASSERT_TRUE(run->tap("dailyBonusButton"));
    play(1);
    ASSERT_TRUE(run->tap("Free spin"));
    play(16);
    PopUpManager::current().closeAllPanels();
    play(1.1);
    // The tap may hit the button or not; what counts is that no panel opens during the cooldown.
    run->tap("dailyBonusButton");
    play(1);
    EXPECT_FALSE(panel());
    const auto* countdown = dynamic_cast<const TextField*>(run->find(Context::stage(), "txtDailyBonusCountdown"));
    ASSERT_TRUE(countdown);
    // The seconds are cut off because they depend on how long the steps above took. About 19
    // seconds have passed since the spin, which leaves 19:59 and some seconds.
    EXPECT_EQ(countdown->text().substr(0, 6), "19:59:") << "the next free spin is due after twenty hours";
    // With the seconds already played, this ends roughly ten seconds before the free spin is due.
    // The cooldown then runs out during play(15), so the button must become active on the open
    // map, without another load of the record.
    returnAfter(20 * HOUR - 30);
    play(15);
    // Closing one panel can make room for the next, so this repeats until none is left.
    while (PopUpManager::current().panelsNo() > 0) { // offers of the new day
        PopUpManager::current().closeAllPanels();
        play(1);
    }
    ASSERT_TRUE(run->tap("dailyBonusButton"));
    play(1);
    EXPECT_TRUE(run->tap("Free spin"));
}

TEST_F(DailyBonusTest, changing_the_devices_clock_gives_no_free_spin)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    openPanel();
    run->tap("Free spin");
    play(10);
    const double left = DailyBonusModel::current().getTimeToNextDailyBonus();
    // Only the device's clock jumps by two days; `serverTime` stays. The wait may therefore shrink
    // by no more than the ten seconds played afterwards, with 1.1 seconds of tolerance.
    Clock::current().setUnixTime((now + 48 * HOUR) * 1000);
    run->application.play(10);
    EXPECT_NEAR(DailyBonusModel::current().getTimeToNextDailyBonus(), left - 10, 1.1);
    EXPECT_FALSE(DailyBonusModel::current().freeSpin());
}

TEST_F(DailyBonusTest, a_paid_spin_right_after_the_free_one_earns_the_next_days_reward)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}), 5);
    // The coins are added at the server and in the game separately. Leaving out one of the two
    // would make the balances differ in the comparison below.
    CallsMap::current().addCoins(100);
    UserModel::current().addCoins(100, true);
    const int before = coins();
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(4.2); // the reels have just stopped
    ASSERT_TRUE(run->tap("Spin"));
    play(20);
    // Two spins give 2 * 25, the second costs 5, and the days give 10 and 20: 75 coins more in
    // all. The paid spin earns the second day's 20 coins, but the day stays at 1 afterwards.
    EXPECT_EQ(coins(), before + 2 * 25 - 5 + 10 + 20);
    EXPECT_EQ(coins(), coinsAtServer());
    EXPECT_EQ(DailyBonusModel::current().getSequentialDay(), 1);
    const int all = coins();
    start();
    EXPECT_EQ(coins(), all) << "the coins are still there after a restart";
}

TEST_F(DailyBonusTest, a_spin_without_enough_coins_is_refused)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}), 1'000'000);
    openPanel();
    // The free spin is taken first, because it would succeed at any price.
    run->tap("Free spin");
    play(16);
    ASSERT_TRUE(run->tap("Spin"));
    play(1);
    EXPECT_NE(PopUpManager::current().getPanel("noCurrencyAlert"), nullptr);
    EXPECT_EQ(coins(), coinsAtServer());
}

/// The moments are before the response, while the reels turn, while the reward flies and while the day's coins fly.
TEST_F(DailyBonusTest, a_reward_is_kept_if_the_panel_closes_or_the_game_ends)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    int day = 0;
    // Five moments, each closed and killed, make ten days in a row. The third pass falls on the
    // day of the box, whose 30 coins must arrive although nobody taps "Claim".
    for (const double moment : {0.0, 1.0, 4.0, 6.5, 8.5})
        for (const bool isKilled : {false, true}) {
            SCOPED_TRACE(std::to_string(moment) + (isKilled ? " s, killed" : " s, closed"));
            const int before = coins();
            openPanel();
            ASSERT_TRUE(run->tap("Free spin"));
            play(moment);
            if (!isKilled) {
                PopUpManager::current().closeAllPanels();
                play(6);
                EXPECT_EQ(coins(), coinsAtServer());
            }
            // start() destroys the game first. In the killed case nothing has run since `moment`,
            // so the reward must come from what the server has recorded.
            start(23);
            EXPECT_EQ(coins(), before + 25 + COINS_BY_DAY[std::min(day++, LAST_DAY)]);
        }
}

// A short absence in the middle of a spin must leave the displayed coins equal to the real ones,
// and a long one must also end the row of days.
TEST_F(DailyBonusTest, the_days_coins_are_counted_after_an_absence)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(3);
    run->suspend(40);
    play(16);
    ASSERT_TRUE(panel());
    EXPECT_EQ(UserModel::current().shownCoins(), coins());
    EXPECT_EQ(DailyBonusModel::current().getSequentialDay(), 1);

    start(23);
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(3);
    run->suspend(71 * HOUR);
    play(16);
    EXPECT_EQ(DailyBonusModel::current().getSequentialDay(), 0) << "missed days reset the days in a row";
}

TEST_F(DailyBonusTest, an_offline_start_has_the_reward_of_the_last_spin)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    const int before = coins();
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(1); // the reels still turn
    EXPECT_EQ(UserModel::current().shownCoins(), before);
    // The address is copied because the server is destroyed next. The new game still gets an
    // address, but nobody answers there, so the reward can only come from what the old game kept
    // in the folder.
    const std::string address = server->address();
    server.reset();
    run.reset();
    run = std::make_unique<GameRun>(address, folder);
    run->play(6);
    EXPECT_EQ(coins(), before + 25 + COINS_BY_DAY[0]);
}

TEST_F(DailyBonusTest, flying_coins_reach_the_coins_bar_after_a_rotation)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    play(6);
    PopUpManager::current().closeAllPanels();
    play(1);
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    play(5);
    // The coins are already flying when the window changes its shape and the coins bar moves. The
    // targets must move with it, or the coins would land beside the icon.
    Window::current().resize(960, 540);
    play(0.5);
    int landings = 0;
    for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
        if (const auto* landing = dynamic_cast<const FlightTarget*>(child.get())) {
            ++landings;
            EXPECT_EQ(landing->position(), CoinsBar::iconPosition());
        }
    // Without this check the loop above would also pass if nothing were flying.
    EXPECT_GT(landings, 0);
    play(15);
    for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
        EXPECT_FALSE(dynamic_cast<const FlightTarget*>(child.get())) << "everything has landed";
}

TEST_F(DailyBonusTest, the_back_key_closes_the_panel_only_after_the_spin)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    openPanel();
    run->tap("Free spin");
    play(1);
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_NE(panel(), nullptr);
    play(10);
    Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_EQ(panel(), nullptr);
}

// Normally the panel stays open during a spin, as the back key's test shows. Without a response it
// must be possible to leave it, by key and by button.
TEST_F(DailyBonusTest, the_panel_can_be_closed_while_the_server_does_not_respond)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    const int before = coins();
    for (const bool isKey : {true, false}) {
        run->command("network silent");
        openPanel();
        ASSERT_TRUE(run->tap("Free spin"));
        play(1);
        if (isKey)
            Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
        else
            EXPECT_TRUE(run->tap("closeButton"));
        play(1);
        EXPECT_EQ(panel(), nullptr);
    }
    run->command("network on");
    play(2);
    // "Free spin" was tapped twice, but both taps stand for the same spin, so one reward of 25 +
    // 10 coins is expected.
    EXPECT_EQ(coins(), before + 25 + COINS_BY_DAY[0]) << "the reward still arrives";
    EXPECT_EQ(coins(), coinsAtServer());
}

TEST_F(DailyBonusTest, a_failed_spin_does_not_use_up_the_free_one)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    openPanel();
    const int before = coins();
    // The server is gone from here on, so the request fails, and coinsAtServer() must not be
    // called any more.
    server.reset();
    run->tap("Free spin");
    play(3);
    EXPECT_NE(PopUpManager::current().getPanel("serverErrorAlert"), nullptr);
    EXPECT_EQ(panel(), nullptr);
    EXPECT_EQ(coins(), before);
    EXPECT_TRUE(DailyBonusModel::current().freeSpin());
}

TEST_F(DailyBonusTest, a_spin_whose_response_was_lost_counts_when_the_network_is_back)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}), 5);
    CallsMap::current().addCoins(100);
    UserModel::current().addCoins(100, true);
    int expected = coins();
    for (const char* spin : {"Free spin", "Spin"}) {
        // This must be read before the spin, which uses up the free one.
        const bool isFree = DailyBonusModel::current().freeSpin();
        openPanel();
        // In this mode the request reaches the server but its answer is lost, so the game must
        // learn of the result later and count it once.
        run->command("network deaf");
        ASSERT_TRUE(run->tap(spin));
        play(3);
        EXPECT_EQ(coins(), expected);
        EventsMap::close(OpenAlertEvent::SERVER_ERROR_ALERT.name);
        run->command("network on");
        play(16);
        // The free spin adds 25 + 10 = 35 coins, the paid one 25 + 20 - 5 = 40.
        expected += isFree ? 25 + COINS_BY_DAY[0] : 25 + COINS_BY_DAY[1] - 5;
        EXPECT_EQ(coins(), expected) << spin;
        EXPECT_EQ(coins(), coinsAtServer()) << spin;
        EXPECT_FALSE(DailyBonusModel::current().freeSpin());
    }
}

/// The player's record is loaded while the response to the spin is still on its way, and already contains the reward.
TEST_F(DailyBonusTest, a_late_response_gives_the_reward_only_once)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    // The delay applies to the spin's endpoint alone, so the record requested afterwards overtakes
    // the response.
    Http::current().setResponseDelay(std::chrono::hours(1), "sequentialDailyBonus");
    const int before = coins();
    openPanel();
    ASSERT_TRUE(run->tap("Free spin"));
    LoadController::current().loadInitEndpoint();
    play(3);
    EXPECT_EQ(coinsAtServer(), before + 25 + COINS_BY_DAY[0]);
    // Now the held response arrives. Its reward is already part of the loaded record and must not
    // be added again.
    Http::current().setResponseDelay({});
    play(3);
    EXPECT_EQ(coins(), before + 25 + COINS_BY_DAY[0]);
}

TEST_F(DailyBonusTest, a_reopened_panel_shows_the_running_spin)
{
    startWithPayTable(Value::list({payTableRow(1, R"({"coins": 25})")}));
    const Owner closed, opened;
    std::string shown;
    // Two owners ask for a spin directly at the model, as a closed panel and its successor would.
    // Each callback appends to one string, so "opened" proves three things at once: the first
    // owner was dropped, the second was called once, and no error was reported.
    for (const auto& [machine, name] : {std::pair(&closed, "closed"), std::pair(&opened, "opened")})
        DailyBonusModel::current().spinSlots(
            *machine, [&shown, name](const DailyBonusVO::PayTableRow&) { shown += name; },
            [&shown] { shown += "error"; });
    play(1);
    EXPECT_EQ(shown, "opened");
    EXPECT_EQ(coins(), coinsAtServer());
}

} // namespace
