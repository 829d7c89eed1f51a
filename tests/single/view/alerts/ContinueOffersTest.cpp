/*
 * Plays levels up to the point where the game offers a shuffle or more time, and checks which
 * choices continue the level and which end it. The fixture enters level 3, collects the level's
 * end in `ending` and opens the offer with an event or through the state of the game. The tests
 * tap buttons by name, let game time pass and compare coins, stock, open panels and `ending`. Much
 * depends on the countdown of the offer: it ends the level if the player does nothing, but must
 * stop below another panel.
 */
#include "LevelPlayer.h"
#include "Progress.h"
#include "codec/Json.h"
#include "events/AppUIEvent.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "managers/ScreensManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/screens/StartScreen.h"

namespace {

/// Tests the offers to continue a level if no pair is left or the time is over.
struct ContinueOffersTest : GameTest, Owner {
    // Reads `run` through `this` at each call, so it also works with a run that was created later.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending; // kind of the level's end, or "" while it is running

    void SetUp() override { enterLevel(); }
    // Separate from SetUp() so that a test can begin again with a fresh level. The listener is
    // added after start() and before the level opens, so no end is missed.
    void enterLevel()
    {
        start();
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &ContinueOffersTest::onEnd);
        ASSERT_TRUE(player.openLevel(3));
    }
    // Appends instead of assigning: a level that ended twice would give a doubled text, and the
    // comparison with a single kind would fail.
    void onEnd(const GameEvent::AttemptEnd& end) { ending += end.endType; }

    // Opens the offer directly by its event, so the board may still have pairs. With the default
    // `init`, the shuffle has its normal price.
    void offerShuffle(const ContinueInit& init = {})
    {
        Context::dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, {.initObj = init});
        run->play(1.1); // a button with a new price ignores taps in the first second
        EXPECT_TRUE(isOpen());
        EXPECT_TRUE(GamePause::isOn());
    }
    static bool isOpen() { return PopUpManager::current().getPanel<BuyHelperAlert>(); }
    static int price() { return HelpersModel::current().getHelper(HelpersModel::SHUFFLE)->cost; }
    static int stock() { return HelpersModel::current().getAmount(HelpersModel::SHUFFLE); }
    static int coins() { return UserModel::current().coins(); }
    // Loads a placement whose award is one shuffle and gives the ads five seconds to get ready.
    // The tests call this before offerShuffle(), so the offer finds an ad when it opens.
    void offerAd()
    {
        const Value placements = *Json::read(
            R"([{"name": "adReShuffle", "adshow": true, "awards": [{"name": "shuffle", "type": "helper", "amount": 1}]}])");
        AdMediationModel::current().load(Value::record(
            {{"userData", Value::record({{"ads_profile", Value::record({{"placements", placements}})}})}}));
        AdMediationModel::current().init();
        run->play(5);
    }
    void expectLevelContinues()
    {
        run->play(5); // waits until the tiles are shuffled
        EXPECT_FALSE(isOpen());
        EXPECT_FALSE(GamePause::isOn());
        EXPECT_EQ(ending, "");
    }
};

TEST_F(ContinueOffersTest, each_choice_continues_the_level_once)
{
    const int before = coins(), cost = price();
    offerShuffle();
    EXPECT_TRUE(run->tap("helperButton"));
    // The results of these two taps are not checked because the buttons may already be gone. What
    // counts is that the price is paid once and the level goes on.
    run->tap("helperButton");
    run->tap("closeButton");
    expectLevelContinues();
    EXPECT_EQ(coins(), before - cost);

    offerShuffle({.isFree = true});
    EXPECT_FALSE(run->isOnScreen("giftsNotification")) << "a stock of 0 must not be shown";
    EXPECT_TRUE(run->tap("useButton"));
    run->tap("useButton");
    run->play(50); // the countdown must not continue after the choice
    expectLevelContinues();
    Context::dispatcher().send(OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, {.initObj = {.isFree = true}});
    run->play(0.5);
    EXPECT_TRUE(run->tap("useButton"));
    expectLevelContinues();
    // The price was paid once, for the first offer. The two free offers took no coins, and a stock
    // of 0 shows that no shuffle was left over.
    EXPECT_EQ(coins(), before - cost);
    EXPECT_EQ(stock(), 0);
}

/// Signing in can open the map during a level. If the countdown of the offer continued, it would end the next level.
TEST_F(ContinueOffersTest, the_offer_closes_if_another_screen_opens)
{
    Progress::winLevelsUpTo(2);
    // Here the game itself has to notice that no pair is left: the offer follows from the state of
    // the board and not from the event that offerShuffle() sends.
    LevelPlayer::leaveNoFreePair();
    Context::dispatcher().send(BoardEvent::BOARD_STABLE);
    ASSERT_TRUE(player.playUntil(isOpen));
    dynamic_cast<StartScreen&>(*ScreensManager::current().getScreen(ScreensMap::START_SCREEN)).setCurrentScreen();
    ASSERT_TRUE(player.playUntil([] { return GameRun::screenName() == ScreensMap::MAP_SCREEN; }));
    run->play(5);
    EXPECT_FALSE(isOpen());
    ASSERT_TRUE(player.openLevel(2));
    // Long enough for a countdown that survived the first offer to run out and end this level.
    run->play(50);
    EXPECT_EQ(ending, "");
}

/// The button also shows the price and the seconds, which must disappear with it.
TEST_F(ContinueOffersTest, the_clock_button_disappears_when_the_player_gets_time)
{
    ASSERT_TRUE(player.openLevel(30001));
    run->play(GameModel::current().timeLeft() - 5);
    EXPECT_TRUE(run->isOnScreen("clockButton"));
    HelpersModel::current().awardHelper(HelpersModel::EXTRA_TIME, 1);
    EXPECT_TRUE(HelpersModel::current().useHelper(HelpersModel::EXTRA_TIME));
    // Five seconds were left before the extra time. Without it, about one second would remain now,
    // so a value above 60 shows that it was added.
    run->play(4);
    EXPECT_GT(GameModel::current().timeLeft(), 60);
    EXPECT_FALSE(run->isOnScreen("clockButton"));
}

TEST_F(ContinueOffersTest, declining_the_offer_ends_the_level)
{
    const auto confirmExit = [&] {
        run->play(1);
        EXPECT_TRUE(run->tap("exitButton"));
    };
    // Three ways to decline: let the countdown run out, close the offer, or press the back button.
    // The last two ask for a confirmation, so they also tap the exit button.
    const std::function<void()> declineActions[] = {[&] { player.playUntil([&] { return !ending.empty(); }, 60); },
                                                    [&] {
                                                        EXPECT_TRUE(run->tap("closeButton"));
                                                        confirmExit();
                                                    },
                                                    [&] {
                                                        Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
                                                        confirmExit();
                                                    }};
    for (const auto& decline : declineActions) {
        enterLevel();
        offerShuffle();
        decline();
        run->play(1);
        // Takes the end and clears it for the next round, because enterLevel() doesn't reset
        // `ending`.
        EXPECT_EQ(std::exchange(ending, ""), GameModel::END_TASKS_LOSE);
        EXPECT_FALSE(isOpen());
    }
}

/// Declining the offer costs a life, so the player has to confirm it.
TEST_F(ContinueOffersTest, the_player_has_to_confirm_that_he_declines_the_offer)
{
    offerShuffle();
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(60);
    EXPECT_EQ(ending, "") << "the countdown stops while the alert is open";
    EXPECT_TRUE(run->tap("resumeButton"));
    // Before the confirmation opened, 1.1 seconds of the countdown had passed. With these 20 it is
    // still running, and with 30 more it is over. The 60 seconds in between would have ended the
    // level if they had counted.
    run->play(20);
    EXPECT_TRUE(isOpen());
    EXPECT_EQ(ending, "");
    run->play(30);
    EXPECT_EQ(ending, GameModel::END_TASKS_LOSE);
}

TEST_F(ContinueOffersTest, the_countdown_stops_while_the_player_gets_coins)
{
    // Leaves the player with 0 coins, so the tap on the price opens the panel for missing currency
    // above the offer. These are the two panels counted below.
    UserModel::current().pay(coins());
    offerShuffle();
    run->tap("helperButton");
    run->play(30);
    EXPECT_EQ(ending, "") << "the countdown stops below another panel";
    ASSERT_EQ(PopUpManager::current().panelsNo(), 2);
    EventsMap::close(OpenAlertEvent::NO_CURRENCY_ALERT.name);
    run->play(1);
    EXPECT_TRUE(run->tap("closeButton")) << "the player can choose again";
    run->play(1);
    EXPECT_TRUE(run->tap("exitButton"));
    run->play(1);
    EXPECT_EQ(ending, GameModel::END_TASKS_LOSE);
}

TEST_F(ContinueOffersTest, an_ad_continues_the_level)
{
    offerAd();
    offerShuffle();
    // Sets how the next ad ends. An ad that is closed early gives no shuffle, so the offer stays
    // open and its button can be tapped again.
    GameRun::command("ad close");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    EXPECT_TRUE(isOpen()) << "the ad was closed before its end";
    GameRun::command("ad complete");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    expectLevelContinues();
    EXPECT_EQ(stock(), 0) << "the shuffle was used immediately";
}

TEST_F(ContinueOffersTest, a_message_appears_if_an_ad_fails)
{
    offerAd();
    offerShuffle();
    GameRun::command("ad fail");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(30);
    const Panel* message = PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name);
    ASSERT_TRUE(message);
    EXPECT_EQ(message->initObj.as<ServerErrorInit>().error, "alert_serverError_film");
    EXPECT_EQ(ending, "") << "the countdown stops while the message is open";
    // Closing the message leads back to the offer. The next ad is set to complete, so the same
    // button now continues the level.
    EXPECT_TRUE(run->tap("okButton"));
    GameRun::command("ad complete");
    run->play(1);
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    expectLevelContinues();
}

/// The player taps two buttons almost at the same time: for an ad and for the price.
TEST_F(ContinueOffersTest, two_quick_taps_make_only_one_choice)
{
    offerAd();
    // Each amount would reveal a second choice in its own way: with 0 coins, the tap on the price
    // would open another panel, and with 500 coins it would cost coins.
    for (const int coinsBefore : {0, 500}) {
        GameRun::setCoins(coinsBefore);
        offerShuffle();
        GameRun::command("ad close");
        EXPECT_TRUE(run->tap("adsButton"));
        run->tap("helperButton");
        run->play(5);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << coinsBefore;
        EXPECT_EQ(coins(), coinsBefore);
        GameRun::command("ad complete");
        EXPECT_TRUE(run->tap("adsButton")) << "the ad was closed, so the player can choose again";
        run->tap("helperButton");
        run->play(5);
        expectLevelContinues();
        EXPECT_EQ(coins(), coinsBefore);
        EXPECT_EQ(stock(), 0);
    }
}

/// The player has bought the missing coins, but the extra time hasn't been added yet.
TEST_F(ContinueOffersTest, the_offer_does_not_open_again_while_the_extra_time_is_being_added)
{
    run->loadPanelAssets();
    ASSERT_TRUE(player.openLevel(30016));
    GameRun::setCoins(0);
    const int cost = HelpersModel::current().getHelper(HelpersModel::EXTRA_TIME)->cost;
    // Takes away exactly the time that is left: with 90 seconds on the clock, it sends -90. The
    // time is then over, and the offer opens.
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = -GameModel::current().timeLeft()});
    run->play(1);
    // The way to the purchase: the price can't be paid with 0 coins, the next panel leads to the
    // store, and there the player buys coins.
    for (const char* button : {"helperButton", "addCurrencyButton", "buy1001"}) {
        EXPECT_TRUE(run->tap(button)) << button;
        run->play(2);
    }
    EXPECT_FALSE(isOpen());
    PopUpManager::current().closeAllPanels(); // closes the offer that follows the purchase
    // Steps of 0.05 seconds, so that an offer that opens just briefly before the time is added
    // would be noticed.
    while (GameModel::current().timeLeft() == 0) {
        run->play(0.05);
        ASSERT_FALSE(isOpen());
    }
    expectLevelContinues();
    // The player had 0 coins and bought 500. The price of the extra time must have been taken from
    // them exactly once.
    EXPECT_EQ(coins(), 500 - cost);
}

TEST_F(ContinueOffersTest, during_a_tutorial_there_is_no_countdown)
{
    offerShuffle({.isFree = true, .isTutor = true});
    // Longer than the countdown of a normal offer, which ends the level in less than 52 seconds in
    // the test of the confirmation.
    run->play(60);
    EXPECT_TRUE(isOpen());
    EXPECT_TRUE(run->tap("useButton"));
    expectLevelContinues();
}

} // namespace
