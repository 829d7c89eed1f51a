#include "LevelPlayer.h"
#include "Progress.h"
#include "codec/Json.h"
#include "controller/EventsMap.h"
#include "events/AppUIEvent.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "managers/ScreensManager.h"
#include "model/AdMediationModel.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "single/GameTest.h"
#include "view/alerts/level/BuyHelperAlert.h"
#include "view/screens/StartScreen.h"

namespace {

/// A level in which nothing matches any more, or whose time is over.
struct ContinueOffersTest : GameTest, Owner {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::string ending; // of the level

    void SetUp() override { enterLevel(); }
    void enterLevel()
    {
        start();
        listen(Context::dispatcher(), GameEvent::END_GAME_CALLED, &ContinueOffersTest::onEnd);
        ASSERT_TRUE(player.openLevel(3));
    }
    void onEnd(const GameEvent::End& end) { ending += end.endType; }

    void offerShuffle(const ContinueInit& init = {})
    {
        Context::dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, {.initObj = init});
        run->play(1.1); // a new price takes no quick taps
        EXPECT_TRUE(isOpen());
        EXPECT_TRUE(GamePause::isOn());
    }
    static bool isOpen() { return PopUpManager::current().getPanel<BuyHelperAlert>(); }
    static int price() { return HelpersModel::current().getHelper(HelpersModel::SHUFFLE)->cost; }
    static int owned() { return HelpersModel::current().getAmount(HelpersModel::SHUFFLE); }
    static int coins() { return UserModel::current().coins(); }
    void offerFilm()
    {
        const Value film = *Json::read(
            R"([{"name": "adReShuffle", "adshow": true, "awards": [{"name": "shuffle", "type": "helper", "amount": 1}]}])");
        AdMediationModel::current().load(
            Value::record({{"userData", Value::record({{"ads_profile", Value::record({{"placements", film}})}})}}));
        AdMediationModel::current().init();
        run->play(5);
    }
    void expectToGoOn()
    {
        run->play(5); // the tiles are shuffled
        EXPECT_FALSE(isOpen());
        EXPECT_FALSE(GamePause::isOn());
        EXPECT_EQ(ending, "");
    }
};

TEST_F(ContinueOffersTest, go_on_once_for_each_choice)
{
    const int before = coins(), cost = price();
    offerShuffle();
    EXPECT_TRUE(run->tap("helperButton"));
    run->tap("helperButton");
    run->tap("closeButton");
    expectToGoOn();
    EXPECT_EQ(coins(), before - cost);

    offerShuffle({.isFree = true});
    EXPECT_FALSE(run->sees("giftsNotification")) << "a red 0";
    EXPECT_TRUE(run->tap("useButton"));
    run->tap("useButton");
    run->play(50); // the countdown has ended with the choice
    expectToGoOn();
    Context::dispatcher().send(OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT, {.initObj = {.isFree = true}});
    run->play(0.5);
    EXPECT_TRUE(run->tap("useButton"));
    expectToGoOn();
    EXPECT_EQ(coins(), before - cost);
    EXPECT_EQ(owned(), 0);
}

/// A sign-in may do so. The countdown would end the next level.
TEST_F(ContinueOffersTest, go_with_the_level_out_of_which_the_player_is_led)
{
    Progress::reach(2);
    LevelPlayer::endPairs();
    Context::dispatcher().send(BoardEvent::BOARD_STABLE);
    ASSERT_TRUE(player.playUntil(isOpen));
    dynamic_cast<StartScreen&>(*ScreensManager::current().getScreen(ScreensMap::START_SCREEN)).setCurrentScreen();
    ASSERT_TRUE(player.playUntil([] { return GameRun::screen() == ScreensMap::MAP_SCREEN; }));
    run->play(5);
    EXPECT_FALSE(isOpen());
    ASSERT_TRUE(player.openLevel(2));
    run->play(50);
    EXPECT_EQ(ending, "");
}

/// With what it says of its price or its seconds.
TEST_F(ContinueOffersTest, the_clock_goes_as_soon_as_there_is_time_again)
{
    ASSERT_TRUE(player.openLevel(30001));
    run->play(GameModel::current().timeLeft() - 5);
    EXPECT_TRUE(run->sees("clockButton"));
    HelpersModel::current().awardHelper(HelpersModel::EXTRA_TIME, 1);
    EXPECT_TRUE(HelpersModel::current().useHelper(HelpersModel::EXTRA_TIME));
    run->play(4);
    EXPECT_GT(GameModel::current().timeLeft(), 60);
    EXPECT_FALSE(run->sees("clockButton"));
}

TEST_F(ContinueOffersTest, end_the_level_when_nobody_wants_them)
{
    const auto isSure = [&] {
        run->play(1);
        EXPECT_TRUE(run->tap("exitButton"));
    };
    const std::function<void()> ways[] = {[&] { player.playUntil([&] { return !ending.empty(); }, 60); },
                                          [&] {
                                              EXPECT_TRUE(run->tap("closeButton"));
                                              isSure();
                                          },
                                          [&] {
                                              Context::dispatcher().send(AppUIEvent::PRESS_BACK_BUTTON);
                                              isSure();
                                          }};
    for (const auto& decline : ways) {
        enterLevel();
        offerShuffle();
        decline();
        run->play(1);
        EXPECT_EQ(std::exchange(ending, ""), GameModel::END_TASKS_LOSE);
        EXPECT_FALSE(isOpen());
    }
}

/// It would take a life.
TEST_F(ContinueOffersTest, ask_before_they_end_the_level)
{
    offerShuffle();
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(60);
    EXPECT_EQ(ending, "") << "the seconds wait";
    EXPECT_TRUE(run->tap("resumeButton"));
    run->play(20);
    EXPECT_TRUE(isOpen());
    EXPECT_EQ(ending, "");
    run->play(30);
    EXPECT_EQ(ending, GameModel::END_TASKS_LOSE);
}

TEST_F(ContinueOffersTest, wait_while_the_player_looks_for_coins)
{
    UserModel::current().pay(coins());
    offerShuffle();
    run->tap("helperButton");
    run->play(30);
    EXPECT_EQ(ending, "") << "nothing is counted below another panel";
    ASSERT_EQ(PopUpManager::current().panelsNo(), 2);
    EventsMap::close(OpenAlertEvent::NO_CURRENCY_ALERT.name);
    run->play(1);
    EXPECT_TRUE(run->tap("closeButton")) << "he can choose again";
    run->play(1);
    EXPECT_TRUE(run->tap("exitButton"));
    run->play(1);
    EXPECT_EQ(ending, GameModel::END_TASKS_LOSE);
}

TEST_F(ContinueOffersTest, take_what_a_film_earns)
{
    offerFilm();
    offerShuffle();
    GameRun::command("ad close");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    EXPECT_TRUE(isOpen()) << "the film was left before its end";
    GameRun::command("ad complete");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    expectToGoOn();
    EXPECT_EQ(owned(), 0) << "it was used at once";
}

TEST_F(ContinueOffersTest, say_that_a_film_has_broken_off)
{
    offerFilm();
    offerShuffle();
    GameRun::command("ad fail");
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(30);
    const Panel* word = PopUpManager::current().getPanel(OpenAlertEvent::SERVER_ERROR_ALERT.name);
    ASSERT_TRUE(word);
    EXPECT_EQ(word->initObj.as<ServerErrorInit>().error, "alert_serverError_film");
    EXPECT_EQ(ending, "") << "the seconds wait until he has read it";
    EXPECT_TRUE(run->tap("okButton"));
    GameRun::command("ad complete");
    run->play(1);
    EXPECT_TRUE(run->tap("adsButton"));
    run->play(5);
    expectToGoOn();
}

/// Both thumbs are on it: for the film and for the price.
TEST_F(ContinueOffersTest, take_one_choice_at_a_time)
{
    offerFilm();
    for (const int money : {0, 500}) {
        GameRun::setCoins(money);
        offerShuffle();
        GameRun::command("ad close");
        EXPECT_TRUE(run->tap("adsButton"));
        run->tap("helperButton");
        run->play(5);
        EXPECT_EQ(PopUpManager::current().panelsNo(), 1) << money;
        EXPECT_EQ(coins(), money);
        GameRun::command("ad complete");
        EXPECT_TRUE(run->tap("adsButton")) << "the film was left, and he can choose again";
        run->tap("helperButton");
        run->play(5);
        expectToGoOn();
        EXPECT_EQ(coins(), money);
        EXPECT_EQ(owned(), 0);
    }
}

/// The coins for it have come, and the time is still over.
TEST_F(ContinueOffersTest, are_not_repeated_while_what_was_ordered_is_on_its_way)
{
    run->loadPanels();
    ASSERT_TRUE(player.openLevel(30016));
    GameRun::setCoins(0);
    const int cost = HelpersModel::current().getHelper(HelpersModel::EXTRA_TIME)->cost;
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = -GameModel::current().timeLeft()});
    run->play(1);
    for (const char* button : {"helperButton", "addCurrencyButton", "buy1001"}) {
        EXPECT_TRUE(run->tap(button)) << button;
        run->play(2);
    }
    EXPECT_FALSE(isOpen());
    PopUpManager::current().closeAllPanels(); // a deal follows the purchase
    while (GameModel::current().timeLeft() == 0) {
        run->play(0.05);
        ASSERT_FALSE(isOpen());
    }
    expectToGoOn();
    EXPECT_EQ(coins(), 500 - cost);
}

TEST_F(ContinueOffersTest, give_the_player_of_a_tutorial_all_the_time)
{
    offerShuffle({.isFree = true, .isTutor = true});
    run->play(60);
    EXPECT_TRUE(isOpen());
    EXPECT_TRUE(run->tap("useButton"));
    expectToGoOn();
}

} // namespace
