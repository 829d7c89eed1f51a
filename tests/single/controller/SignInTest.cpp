/*
 * Plays signing in, cancelling, failing and signing out against a test server, and checks that id,
 * coins, progress and screens fit together afterwards. Most tests start as a guest, call
 * loginUser, and then steer the outcome with commands such as `login cancel` or `network slow 8`
 * and with the seconds they let pass. The server merges the guest into the account on its side,
 * and the game learns of it only from the answer, so much depends on when the network changes. New
 * players start with 500 coins, and the first login of a guest adds a bonus of 200.
 */
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "model/CustomDataModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "services/CallsMap.h"
#include "services/FunnelController.h"
#include "services/StatsController.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"
#include "view/screens/WorldsScreen.h"

namespace {

// The account that the simulated social network signs in unless `login as` has named another.
constexpr const char* MEMBER_ID = "100200300";

// Collects login events and opened screens as text, so that a test can compare the whole sequence
// at once. It is an Owner because its listeners are registered under it and removed through it.
struct SignInTest : NewPhoneTest, Owner {
    std::string loginEvents;
    std::vector<std::string> screens; // names of the screens that were opened since `watchScreens`

    SignInTest() : NewPhoneTest(withNames()) {}
    // Static, because the constructor of the base class needs the options before the members of
    // this object exist.
    static GameServer::Options withNames()
    {
        GameServer::Options options = SERVER_OPTIONS;
        options.friends = "server/friends.json";
        return options;
    }
    void SetUp() override
    {
        GameTest::SetUp();
        // The names are joined in the order in which the events arrive. A repeated, additional or
        // swapped event therefore fails a comparison, for example with `userLogin userLogout `.
        for (const auto type : {UserEvent::USER_LOGIN, UserEvent::USER_LOGIN_FAILED, UserEvent::USER_LOGOUT})
            Context::dispatcher().addListener<UserEvent>(
                type, *this, [this, type](const UserEvent&) { loginEvents += std::string(type.name) + " "; });
    }
    // The listeners hold a pointer to this object, so they must be gone before it is destroyed.
    void TearDown() override { removeCallbacks(); }
    // Forgets the screens seen so far. Call it when the screen from which a test starts is already
    // open, so that the list holds only what comes later.
    void watchScreens()
    {
        screens.clear();
        Context::dispatcher().addListener<ScreenEvent>(
            ScreenEvent::CHANGE_SCREEN, *this,
            [this](const ScreenEvent& event) { screens.push_back(event.screenName); });
    }
    /// Opens the map for a guest who has won the first level.
    void openMap()
    {
        UserModel::current().saveUserScore("endSuccess",
                                           {.levelNo = 1, .score = 900, .stars = 3}); // otherwise the story opens
        SetupMap::FIRST_RUN = false;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(8);
        run->loadPanelAssets();
        PopUpManager::current().closeAllPanels();
        // Comes last, so the map that was opened here is not in `screens`.
        watchScreens();
    }
    /// The player gets the daily gift of a subscription. A panel is open, so the animation of the gift has to wait.
    void receiveGift()
    {
        Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {30001}});
        run->play(1);
        SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
        run->play(1);
        ASSERT_TRUE(SubscriptionModel::current().showAwarding);
        // The gift is already part of the coins but not yet of the coins on display. This gap is
        // what the callers need: it must close later without the gift being lost or shown to
        // somebody else.
        ASSERT_LT(UserModel::current().shownCoins(), UserModel::current().coins());
    }
    // Nothing is pending any more: the display shows all coins, and no lives wait for their
    // animation.
    static void expectAllLanded()
    {
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().hasLivesToLand());
    }
    /// Closes the panels that open by themselves, then opens the worlds screen.
    void openWorlds()
    {
        // Closing one panel can let the next one open, so one pass is not enough before the button
        // can be tapped.
        for (int panels = 0; panels < 4; ++panels) {
            run->play(1);
            PopUpManager::current().closeAllPanels();
        }
        run->play(0.5);
        ASSERT_TRUE(run->tap("worldsButton"));
        run->play(1);
    }
};

TEST_F(SignInTest, a_guest_keeps_his_coins_when_he_signs_in)
{
    const std::string guest = run->userId();
    UserModel::current().addCoins(40);
    run->play(1);
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(loginEvents, "userLogin ");
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
    // 500 coins at the start, 40 won and 200 for signing in make 740.
    EXPECT_EQ(UserModel::current().coins(), 740) << "the coins of the guest and the bonus for signing in";
    EXPECT_TRUE(server.playerRecord(guest).isNone());

    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_EQ(loginEvents, "userLogin userLogout ");
    EXPECT_FALSE(Context::isFBConnected());
    // Signing out ends the connection but keeps the id of the member. The player doesn't become a
    // guest again.
    EXPECT_EQ(run->userId(), "100200300");
}

TEST_F(SignInTest, the_alert_about_the_bonus_opens_once)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    const auto isBonusShown = [] { return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name); };
    CallsMap::current().loginUser();
    int times = 0;
    // Looks for the alert a hundred times, 0.2 seconds apart, and closes it whenever it is there.
    // If it opened again after OK, `times` would be 2.
    for (int moment = 0; moment < 100; ++moment) {
        run->play(0.2);
        if (!isBonusShown())
            continue;
        ++times;
        run->play(2.5);
        EXPECT_TRUE(run->tap("OK"));
        run->play(1);
    }
    EXPECT_EQ(times, 1);
}

/// The account has won as many levels as the guest, so neither new coins nor another map show the gift as a side
/// effect.
TEST_F(SignInTest, the_daily_gift_is_shown_even_if_the_player_signs_in_first)
{
    signInAndWinLevels(1);
    switchToNewPhone();
    openMap();
    receiveGift();
    CallsMap::current().loginUser();
    run->play(8);
    ASSERT_EQ(run->userId(), MEMBER_ID);
    // The animation of the gift waits for a moment without panels, so whatever opens is closed
    // again, ten times.
    for (int moment = 0; moment < 10; ++moment) {
        PopUpManager::current().closeAllPanels();
        run->play(2);
    }
    EXPECT_FALSE(SubscriptionModel::current().showAwarding);
    expectAllLanded();
}

/// The player signs in and gets a bonus, but opens another panel before the alert about the bonus.
struct DelayedBonusTest : SignInTest {
    static bool isBonusShown() { return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name); }
    /// Opens a panel as soon as the player is signed in.
    void SetUp() override
    {
        SignInTest::SetUp();
        openMap();
        const PopUpManager& panels = PopUpManager::current();
        CallsMap::current().loginUser();
        // Advances in steps of 0.01 seconds to catch the short moment in which the player is
        // signed in, the waiting panel is gone and the alert is not open yet. After 400 steps, or
        // four seconds, it gives up.
        for (int moment = 0; moment < 400 && (panels.panelsNo() > 0 || !Context::isFBConnected()); ++moment)
            run->play(0.01);
        ASSERT_FALSE(isBonusShown());
        Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {30001}});
        // Eight seconds would be plenty for the alert. That it is still absent shows that it waits
        // for the other panel.
        run->play(8);
        ASSERT_FALSE(isBonusShown());
    }
};

TEST_F(DelayedBonusTest, the_alert_opens_when_no_other_panel_is_open_and_then_the_coins_appear)
{
    const UserModel& user = UserModel::current();
    // The bonus of 200 is already in coins(), so this is the amount that the display has to keep
    // until the player has seen the alert.
    const int before = user.coins() - 200;
    // when this panel closes, it shows all pending coins, but must not show the bonus
    Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL);
    run->play(2);
    PopUpManager::current().closeAllPanels();
    run->play(3);
    ASSERT_TRUE(isBonusShown());
    EXPECT_EQ(user.shownCoins(), before);
    EXPECT_TRUE(run->tap("OK"));
    run->play(5);
    expectAllLanded();
}

TEST_F(DelayedBonusTest, the_alert_does_not_open_for_another_player)
{
    CallsMap::current().logoutUser();
    run->play(1);
    run->command("login as ada");
    CallsMap::current().loginUser();
    run->play(8);
    // Makes sure that the other player is really signed in; otherwise the missing alert would mean
    // nothing.
    ASSERT_EQ(run->userId(), "ada");
    for (int moment = 0; moment < 10; ++moment) {
        PopUpManager::current().closeAllPanels();
        run->play(2);
        EXPECT_FALSE(isBonusShown());
    }
}

/// The next player can be new on this device or not.
TEST_F(DelayedBonusTest, the_daily_gift_is_not_shown_to_another_player)
{
    // The first `ada` is new on this device. The member and the second `ada` have records on it by
    // then, so both ways of changing the player are covered.
    for (const char* next : {"ada", "100200300", "ada"}) {
        // Each round leaves a gift that hasn't been shown yet, which the sign-out right after it
        // must clear.
        receiveGift();
        CallsMap::current().logoutUser();
        run->play(1);
        run->command(std::string("login as ") + next);
        CallsMap::current().loginUser();
        run->play(8);
        ASSERT_EQ(run->userId(), next);
        EXPECT_FALSE(SubscriptionModel::current().showAwarding);
        expectAllLanded();
    }
}

TEST_F(SignInTest, a_guest_stays_a_guest_if_the_login_is_cancelled_or_fails)
{
    const std::string guest = run->userId();
    for (const char* outcome : {"cancel", "fail"}) {
        // The text grows with each event, so it is emptied to compare only the events of this
        // round.
        loginEvents.clear();
        run->command(std::string("login ") + outcome);
        CallsMap::current().loginUser();
        run->play(2);
        EXPECT_EQ(loginEvents, "userLoginFailed userLogout ") << outcome;
        EXPECT_EQ(run->userId(), guest);
        const bool isPanelOpen = PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name);
        EXPECT_EQ(isPanelOpen, outcome == std::string("fail")) << "a player who has cancelled needs no message";
    }
}

/// The record of the guest arrives while the login dialog of the social network is open.
TEST_F(SignInTest, a_player_record_that_arrives_during_the_login_does_not_close_the_waiting_panel)
{
    const auto isWaiting = [] { return PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name); };
    LoadController::current().loadInitEndpoint();
    CallsMap::current().loginUser();
    run->play(0.4);
    // The network becomes slow only after 0.4 seconds, when the first requests are already on
    // their way. The waiting panel has to survive what arrives in the meantime and close only with
    // the login itself.
    run->command("network slow 2");
    run->play(1.4);
    EXPECT_TRUE(isWaiting());
    run->play(10);
    EXPECT_FALSE(isWaiting());
    EXPECT_EQ(run->userId(), "100200300");
}

/// Two members share a device. The second one has never played on it, so signing in needs an answer from the server.
TEST_F(SignInTest, a_player_who_is_new_on_the_device_waits_for_the_server)
{
    UserModel::current().saveUserScore("endSuccess",
                                       {.levelNo = 1, .score = 900, .stars = 3}); // otherwise the story opens
    CallsMap::current().loginUser();
    run->play(4);
    ASSERT_EQ(run->userId(), "100200300");
    const int coins = UserModel::current().coins();
    // Serves as a mark in the data of the first member. Further down, the second player must see 0
    // here and the first one 33 again, so the two records are not mixed.
    CustomDataModel::current().updatePoiTime({.levelId = 2, .time = 33});
    CallsMap::current().logoutUser();
    run->play(1);

    run->command("login as ada");
    run->command("network deaf");
    loginEvents.clear();
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(loginEvents, "userLoginFailed userLogout ") << "the waiting panel shows the failure";
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_EQ(UserModel::current().coins(), coins);

    EXPECT_TRUE(run->tap("OK"));
    run->play(1);
    run->command("network on");
    loginEvents.clear();
    // With `deaf` the login failed within four seconds. With `silent` neither success nor failure
    // is reported, so after seven seconds there is still no event and the player has to be able to
    // leave.
    run->command("network silent");
    CallsMap::current().loginUser();
    run->play(7);
    EXPECT_EQ(loginEvents, "");
    EXPECT_FALSE(run->isOnScreen("OK")) << "an OK button would be misunderstood: it would cancel the login";
    EXPECT_TRUE(run->tap("closeButton")) << "after some seconds, the player can cancel";
    run->command("network on");
    // The network works again and could still deliver the login. It must not count any more: the
    // only event is the sign-out.
    run->play(2);
    EXPECT_EQ(loginEvents, "userLogout ");
    EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name));
    EXPECT_EQ(run->userId(), "100200300");
    kill();
    start();
    EXPECT_EQ(run->userId(), "100200300") << "a cancelled login doesn't continue after a restart";
    EXPECT_EQ(UserModel::current().coins(), coins);

    run->command("login as ada");
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->userId(), "ada");
    // The new account starts with 500 coins. It gets nothing from the member who was signed in
    // before, and no bonus, as no guest was merged.
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_EQ(CustomDataModel::current().getPoiTime(2).time, 0);

    run->command("network off"); // the device has the records of both players now
    run->command("login as 100200300");
    CallsMap::current().logoutUser();
    run->play(1);
    // Without a network this login can succeed only from the record on the device. Coins and the
    // time of 33 must be those from before the change of players.
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_EQ(UserModel::current().coins(), coins);
    EXPECT_EQ(CustomDataModel::current().getPoiTime(2).time, 33);
}

/// The login fails in one case and is cancelled in the other.
TEST_F(SignInTest, a_failed_or_cancelled_login_does_not_continue_after_a_restart)
{
    CallsMap::current().loginUser();
    run->play(4);
    ASSERT_EQ(run->userId(), "100200300");
    // With `deaf` the login has failed by the time of the tap, so the button closes a message;
    // with `silent` it cancels a login that is still waiting.
    for (const char* network : {"deaf", "silent"}) {
        CallsMap::current().logoutUser();
        run->play(1);
        run->command("login as ada");
        run->command(std::string("network ") + network);
        CallsMap::current().loginUser();
        run->play(7);
        EXPECT_TRUE(run->tap("closeButton")) << network;
        run->play(1);
        // The login must be forgotten before the restart. If it were still stored, the next start
        // would sign in as the other player.
        EXPECT_FALSE(CallsMap::isFacebookAuthenticated()) << network;
        start();
        EXPECT_EQ(run->userId(), "100200300") << network;
    }
}

/// The dialog of the social network reports a login after the player has cancelled the waiting panel.
TEST_F(SignInTest, a_login_is_ignored_if_the_player_has_cancelled_it)
{
    CallsMap::current().loginUser();
    run->play(0.1);
    // The event is sent directly, because the waiting panel offers its close button only after
    // some seconds.
    Context::dispatcher().send(UserEvent::LOGIN_WAIT_CANCELLED);
    run->play(4);
    EXPECT_TRUE(run->userId().starts_with("GUEST"));
    EXPECT_FALSE(CallsMap::isFacebookAuthenticated());
    // The late login causes no `userLogin`; the only trace is the sign-out from cancelling.
    EXPECT_EQ(loginEvents, "userLogout ");
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->userId(), "100200300") << "the player can sign in again";
}

TEST_F(SignInTest, a_cancelled_login_does_not_end_the_next_one)
{
    CallsMap::current().loginUser();
    run->play(0.1);
    Context::dispatcher().send(UserEvent::LOGIN_WAIT_CANCELLED);
    // Follows the cancellation without a frame in between, so the answer to the first dialog can
    // arrive while the second login is running. It must neither end that login nor be taken for a
    // failure.
    CallsMap::current().loginUser();
    run->play(8);
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
}

/// A limited login has no access token. The social network either remembers the login or asks the player, and can
/// report the same login twice.
TEST_F(SignInTest, a_limited_login_is_accepted)
{
    for (const char* before : {"login known", "login ok"}) {
        switchToNewPhone();
        run->command("login limited");
        run->command(before);
        CallsMap::current().loginUser();
        run->play(4);
        EXPECT_EQ(run->userId(), MEMBER_ID) << before;
        // Repeats the login with the same profile. The player must stay connected and signed in as
        // if nothing had happened.
        SocialLogin::current().send(SocialLogin::Event::LOGIN, {.profile = SocialLogin::current().profile()});
        run->play(4);
        EXPECT_TRUE(Context::isFBConnected()) << before;
        EXPECT_TRUE(CallsMap::isFacebookAuthenticated()) << before;
    }
}

/// The server merged the guest into the account and gave the bonus, but the player had already cancelled.
TEST_F(SignInTest, the_bonus_is_shown_even_if_the_first_login_was_cancelled)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    run->command("network slow 8");
    CallsMap::current().loginUser();
    // Seven seconds are enough for the close button to appear, but less than the eight seconds of
    // the slow network, so the player cancels before the answer.
    run->play(7);
    EXPECT_TRUE(run->tap("closeButton"));
    run->command("network on");
    // Leaves time for the late answers. They must not sign the player in, since he has cancelled.
    run->play(25);
    ASSERT_TRUE(run->userId().starts_with("GUEST"));
    PopUpManager::current().closeAllPanels();
    // Read before the second login, so the 200 coins expected below are those the server gave
    // during the cancelled one.
    const int coins = UserModel::current().coins();
    CallsMap::current().loginUser();
    bool isBonusShown = false;
    for (int moment = 0; moment < 50; ++moment) {
        run->play(0.2);
        isBonusShown = isBonusShown || PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name);
    }
    EXPECT_EQ(UserModel::current().coins(), coins + 200);
    EXPECT_TRUE(isBonusShown);
}

/// The player cancels before the server gets the request (`silent`), or after the server has merged the guest into the
/// account (`slow 8`).
TEST_F(SignInTest, a_guest_who_cancels_the_login_stays_a_guest_with_all_coins)
{
    UserModel::current().addCoins(40);
    run->play(1);
    for (const char* network : {"silent", "slow 8"}) {
        run->command(std::string("network ") + network);
        UserModel::current().addCoins(5); // the game has to send this before it can sign in
        const int coins = UserModel::current().coins();
        CallsMap::current().loginUser();
        // After 7 seconds the silent network has delivered nothing. After 15 seconds with `slow
        // 8`, the server has had time for the merge, although the guest still waits.
        run->play(network == std::string("silent") ? 7 : 15);
        EXPECT_TRUE(run->tap("closeButton")) << network;
        run->command("network on");
        run->play(5);
        EXPECT_TRUE(run->userId().starts_with("GUEST")) << network;
        EXPECT_FALSE(CallsMap::isFacebookAuthenticated()) << network;
        // Coins won after cancelling must reach the server as well, even if it has merged the old
        // id in the meantime. Both the stored record and the restarted game have to show them.
        UserModel::current().addCoins(5);
        run->play(2);
        EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins + 5) << network;
        start();
        EXPECT_TRUE(run->userId().starts_with("GUEST")) << network;
        EXPECT_EQ(UserModel::current().coins(), coins + 5) << network;
    }
}

/// The server had already merged the guest into the account when the player cancelled. It gives the guest a new id
/// while the player signs in again.
TEST_F(SignInTest, no_coins_are_lost_if_a_guest_cancels_and_signs_in_again)
{
    const int coins = UserModel::current().coins();
    const std::string guest = run->userId();
    // Answers take 20 seconds. The player cancels after 18, so the answer to the merge comes when
    // nobody waits for it, and he signs in again at 23.
    run->command("network slow 20");
    CallsMap::current().loginUser();
    run->play(18);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(5);
    CallsMap::current().loginUser();
    run->play(1);
    // These 7 coins are won while the game holds an id that the server is replacing. They must be
    // part of the final sum exactly once.
    UserModel::current().addCoins(7);
    run->play(20);
    EXPECT_NE(run->userId(), guest);
    // In between, the player is a guest again, registered under a new id, and the second login
    // still has to finish.
    EXPECT_TRUE(Context::isRegisteredGuest());
    run->play(150); // enough time for four slow answers
    EXPECT_EQ(run->userId(), MEMBER_ID);
    // The bonus of 200 is counted once, although two logins were started.
    EXPECT_EQ(UserModel::current().coins(), coins + 200 + 7);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins + 200 + 7);
}

/// The server has already merged the guest into the account, so it doesn't know the guest's id any more.
TEST_F(SignInTest, if_the_answer_to_a_merge_is_lost_the_game_asks_again_on_the_map)
{
    run->command("network off"); // the next start leads to the map
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    run->command("network on");
    start();
    run->tap("Just play");
    run->play(6);
    const int coins = UserModel::current().coins();
    const std::string guest = run->userId();
    CallsMap::current().loginUser();
    // After 0.4 seconds the merge is on its way to the server; from then on the answers are lost.
    // The two assertions below confirm this state: the game still uses the guest's id, but the
    // server has no record for it.
    run->play(0.4);
    run->command("network deaf");
    run->play(3);
    ASSERT_EQ(run->userId(), guest);
    ASSERT_TRUE(server.playerRecord(guest).isNone());
    run->tap("OK");
    run->command("network on");
    // Nobody calls loginUser again. The game itself has to find out that the guest was merged and
    // finish the login.
    run->play(20);
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
    EXPECT_EQ(UserModel::current().coins(), coins + 200);
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), coins + 200);
}

/// The player wins coins while the server merges the guest into the account.
TEST_F(SignInTest, no_coins_are_lost_while_a_guest_signs_in)
{
    const std::string guest = run->userId();
    UserModel::current().addCoins(1);
    CallsMap::current().loginUser();
    // Spreads 60 coins over three seconds, so that some are won before, some during and some after
    // the merge. The total is 500 + 1 + 60 + 200 = 761, and a coin that is lost or counted twice
    // changes it.
    for (int i = 0; i < 60; ++i) {
        UserModel::current().addCoins(1);
        run->play(0.05);
    }
    run->play(4);
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), 761);
    EXPECT_EQ(UserModel::current().coins(), 761);
}

TEST_F(SignInTest, if_the_answer_to_a_merge_is_lost_the_game_asks_again_at_the_next_start)
{
    const std::string guest = run->userId();
    UserModel::current().addCoins(40);
    run->play(1);
    CallsMap::current().loginUser();
    run->play(0.4);
    run->command("network deaf");
    run->play(3);
    EXPECT_TRUE(server.playerRecord(guest).isNone()) << "the server has merged the guest into the account";
    EXPECT_EQ(run->userId(), guest) << "the game doesn't know it yet";
    run->command("network on");
    // Won after the merge, while the game still uses the id that the server has given up. The
    // account must get them at the next start: 500 + 40 + 30 + 200 = 770.
    UserModel::current().addCoins(30);
    run->play(3);
    kill();

    start();
    EXPECT_EQ(run->userId(), "100200300");
    EXPECT_EQ(storedRecord()["userData"]["coins"].integer(), 770);
    EXPECT_EQ(UserModel::current().coins(), 770);
}

TEST_F(SignInTest, no_coins_are_lost_if_the_game_is_killed_during_the_login)
{
    // The moments lie at different stages of the login, and the game goes on from the state that
    // the previous kill has left. After each restart, device and server must agree.
    for (const double moment : {0.51, 0.53, 0.6, 2.}) {
        UserModel::current().addCoins(10);
        CallsMap::current().loginUser();
        run->play(moment);
        kill();
        start();
        EXPECT_EQ(UserModel::current().coins(), storedRecord()["userData"]["coins"].integer()) << moment;
    }
    EXPECT_EQ(run->userId(), "100200300");
    // 500 coins, four times 10 and one bonus of 200. Although loginUser was called four times, the
    // bonus is given once.
    EXPECT_EQ(UserModel::current().coins(), 740);
}

TEST_F(SignInTest, signing_in_without_a_network_changes_nothing)
{
    const std::string guest = run->userId();
    run->command("network off");
    CallsMap::current().loginUser();
    run->play(3);
    EXPECT_EQ(run->userId(), guest);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_FALSE(server.playerRecord(guest).isNone());
}

/// The story is about to open for a new player. Then the record of a player arrives who has seen it already, so it must
/// not open.
TEST_F(SignInTest, the_screen_is_not_locked_if_a_login_ends_the_first_run)
{
    ASSERT_TRUE(SetupMap::FIRST_RUN);
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL);
    run->play(0.1);
    // Stands in for the arriving record: the flag changes while the story is already about to
    // open.
    SetupMap::FIRST_RUN = false;
    run->play(3);
    PopUpManager::current().closeAllPanels();
    run->play(2);
    // A lock left behind by the abandoned story would make the game ignore all further taps.
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

/// The player has already reached the second world on another device.
TEST_F(SignInTest, the_map_has_its_background_if_the_player_signs_in_while_it_opens)
{
    signInAndWinLevels(130);
    ASSERT_EQ(UserModel::current().maxMap(), 2);
    // The login starts this many seconds after the tap on the start button, so its answer meets
    // the opening map at different stages.
    for (const double seconds : {0., 0.1, 0.2, 0.3, 0.4}) {
        switchToNewPhone();
        UserModel::current().saveUserScore("endSuccess",
                                           {.levelNo = 1, .score = 900, .stars = 3}); // otherwise the story opens
        run->play(1);
        ASSERT_TRUE(run->tap("Just play"));
        run->play(seconds);
        CallsMap::current().loginUser();
        run->play(8);
        EXPECT_EQ(UserModel::current().maxMap(), 2);
        const Map* map = MapScreen::shownMap();
        ASSERT_TRUE(map);
        // Asks for the first tile of the map that is really shown: for map 2 this is `map2-00`. A
        // map that changed its number while loading could otherwise stand there without a picture.
        EXPECT_TRUE(AssetsManager::current().hasTexture("map" + std::to_string(map->mapNo()) + "-00")) << seconds;
    }
}

/// The player taps the start button as soon as possible.
TEST_F(SignInTest, the_game_continues_with_the_progress_from_another_device_even_if_the_network_is_slow)
{
    constexpr int LEVELS_WON = 46;
    signInAndWinLevels(LEVELS_WON);
    for (const char* network : {"on", "slow 2", "slow 5", "slow 8"}) {
        SCOPED_TRACE(network);
        switchToNewPhone();
        watchScreens();
        run->command(std::string("network ") + network);
        CallsMap::current().loginUser();
        // Waits up to 40 seconds for the first change of screens and taps the start button
        // whenever the waiting panel is closed, as an impatient player would.
        for (int moment = 0; moment < 100 && screens.empty(); ++moment) {
            run->play(0.4);
            if (!PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name))
                run->tapImmediately("startGameButton");
        }
        run->play(3);
        EXPECT_EQ(run->userId(), MEMBER_ID);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), LEVELS_WON);
        // Exactly one change, and directly to the map. If the game started before the progress
        // arrived, the story or a second map would appear here.
        EXPECT_EQ(screens, std::vector<std::string>{ScreensMap::MAP_SCREEN});
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name));
    }
}

TEST_F(SignInTest, the_progress_is_stored_as_soon_as_the_player_is_signed_in)
{
    constexpr double FRAME_SECONDS = 0.01;
    signInAndWinLevels(46);
    for (int frames = 1; frames < 5; ++frames) {
        SCOPED_TRACE(frames);
        switchToNewPhone();
        CallsMap::current().loginUser();
        // Goes on frame by frame until the id changes, so that the kill below comes one to four
        // frames after the login and not some seconds later.
        while (run->userId() != MEMBER_ID)
            run->play(FRAME_SECONDS);
        run->play(frames * FRAME_SECONDS);
        kill();
        // Creates the game directly instead of calling start(), so that the network can be
        // silenced before any time passes. The 46 levels can then come only from the device.
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network silent");
        run->play(8);
        EXPECT_EQ(run->userId(), MEMBER_ID);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), 46);
    }
}

TEST_F(SignInTest, signing_in_does_not_replace_the_map_and_the_coins_are_there_before_the_alert)
{
    // A different member for each speed, because an account that already got the bonus would not
    // show the alert a second time.
    const std::pair<const char*, const char*> members[] = {{"jonas", "on"}, {"sofia", "slow 2"}, {"anna", "slow 6"}};
    for (const auto& [member, network] : members) {
        SCOPED_TRACE(network);
        switchToNewPhone();
        openMap();
        const int coins = UserModel::current().coins();
        run->command(std::string("network ") + network);
        run->command(std::string("login as ") + member);
        CallsMap::current().loginUser();
        const auto isBonusShown = [] {
            return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name);
        };
        for (int moment = 0; moment < 500 && !isBonusShown(); ++moment)
            run->play(0.1);
        ASSERT_TRUE(isBonusShown());
        // Checked while the alert is still open: the bonus must be in the account before the
        // player confirms it.
        EXPECT_EQ(UserModel::current().coins(), coins + 200);
        run->play(2.5);
        EXPECT_TRUE(run->tap("OK"));
        run->play(30);
        // Even half a minute later the map has not been opened anew. Both players have the same
        // progress, so there is no reason for it.
        EXPECT_EQ(screens, std::vector<std::string>());
    }
}

/// The server has sent the player record before it got the coins that the player won meanwhile, so the game requests it
/// again.
TEST_F(SignInTest, coins_won_during_the_login_are_added_to_the_account)
{
    signInAndWinLevels(130);
    // The coins of the account before the guest comes; the final sum is built on them.
    const auto coins = static_cast<int>(storedRecord()["userData"]["coins"].integer());
    switchToNewPhone();
    openMap();
    const int coinsWon = UserModel::current().coins() - 500 + 5; // without the coins that every new player has
    run->command("network slow 6");
    CallsMap::current().loginUser();
    run->play(8);
    UserModel::current().addCoins(5);
    // The waiting panel closes when the login is complete, which takes longer here because of the
    // second request for the record.
    for (int moment = 0; moment < 200 && PopUpManager::current().panelsNo() > 0; ++moment)
        run->play(0.1);
    EXPECT_EQ(run->userId(), MEMBER_ID);
    run->play(0.5);
    EXPECT_EQ(UserModel::current().maxMap(), 2);
    openWorlds();
    run->play(30);
    // The map opens once more because the account is already in the second world. After that only
    // the worlds screen may follow, even though answers still arrive for 30 seconds.
    EXPECT_EQ(screens, (std::vector<std::string>{ScreensMap::MAP_SCREEN, ScreensMap::WORLDS_SCREEN}));
    EXPECT_EQ(UserModel::current().coins(), coins + coinsWon);
}

/// The server sends the account's record before it knows what the guest has paid during the login.
TEST_F(SignInTest, coins_paid_during_the_login_do_not_come_back)
{
    signInAndWinLevels(12);
    switchToNewPhone();
    openMap();
    run->command("network slow 6");
    CallsMap::current().loginUser();
    run->play(8);
    // Paid eight seconds into the login, when the account's record may already be on its way with
    // a sum that lacks this payment.
    UserModel::current().pay(3);
    for (int moment = 0; moment < 200 && run->userId() != MEMBER_ID; ++moment)
        run->play(0.1);
    run->play(0.5);
    // Taken half a second after the login. If the game first showed the old sum and corrected it
    // later, this value would differ from the one after 30 seconds.
    const int coinsAfterLogin = UserModel::current().coins();
    run->play(30);
    EXPECT_EQ(coinsAfterLogin, UserModel::current().coins());
    EXPECT_EQ(coinsAfterLogin, storedRecord()["userData"]["coins"].integer());
}

/// Meanwhile the player has reached the second world on another device.
TEST_F(SignInTest, the_worlds_screen_shows_a_new_world_without_opening_again)
{
    signInAndWinLevels(12);
    const TestFolder phone;
    // Keeps the state of the device with 12 won levels. The progress up to level 130 is then made
    // in the other folder, so the copy knows nothing about it until the server answers.
    phone.copyFrom(folder);
    signInAndWinLevels(130);
    // The old game must be gone first. In a plain assignment, the new one would be constructed
    // before the old one is destroyed.
    run.reset();
    run = std::make_unique<GameRun>(server.address(), phone);
    run->command("network slow 8");
    run->play(6);
    openWorlds();
    watchScreens();
    const auto currentWorldPosition = [] {
        return WorldsScreen::getCurrentMapAsTutorialBubble().front().bounds.center();
    };
    const Point first = currentWorldPosition();
    // The record from the server arrives in this time. The mark of the current world has to move
    // on the screen that is already open, without a change of screens.
    run->play(30);
    EXPECT_NE(currentWorldPosition(), first);
    EXPECT_EQ(screens, std::vector<std::string>());
    Map::openWorld(1);
    run->play(10);
    // The progress is in the second world, but the choice of the player counts more.
    EXPECT_EQ(LevelsModel::SELECTED_MAP, 1) << "the world that the player has chosen";
    EXPECT_EQ(screens, (std::vector<std::string>{ScreensMap::MAP_SCREEN}));
}

/// The login expires after two months, or when the player changes his password.
TEST_F(SignInTest, an_expired_login_only_requires_signing_in_again)
{
    signInAndWinLevels(12);
    for (const bool isRevoked : {false, true}) {
        SCOPED_TRACE(isRevoked);
        // The second round relies on the new login that the first one has stored.
        ASSERT_TRUE(Context::isFBConnected());
        if (isRevoked)
            run->command("login revoked");
        else
            serverTime = serverTime + 61 * 86'400;
        start();
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
        EXPECT_EQ(run->userId(), MEMBER_ID);
        // Losing the login must not cost any progress: the record is still loaded, only the
        // connection is gone.
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), 12);
        EXPECT_FALSE(Context::isFBConnected()) << "otherwise the game wouldn't offer to sign in";
        CallsMap::current().loginUser();
        run->play(4);
        EXPECT_TRUE(Context::isFBConnected());
        start();
        EXPECT_TRUE(Context::isFBConnected()) << "the new login is stored";
    }
}

/// The server rejects the old login while the player signs in again, or after that.
TEST_F(SignInTest, an_expired_login_does_not_end_the_new_one)
{
    signInAndWinLevels(12);
    // Answers take three seconds, so these moments place the new login before, around and after
    // the rejection of the old one.
    for (const double moment : {5., 7.1, 7.4}) {
        SCOPED_TRACE(moment);
        run->command("login revoked");
        run.reset();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network slow 3");
        run->play(moment);
        CallsMap::current().loginUser();
        run->play(20);
        EXPECT_TRUE(Context::isFBConnected());
        // The restart shows whether the late rejection has deleted the stored login, which would
        // not be visible in the running game.
        start();
        EXPECT_TRUE(Context::isFBConnected());
    }
}

/// Answers take three seconds, and the level that was won on the tablet is missing on this device.
TEST_F(SignInTest, the_map_opens_with_the_progress_from_another_device)
{
    signInAndWinLevels(12);
    OtherDevice{server}.winLevel(13);
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("network slow 3");
    // Stops at the first moment in which the map is the current screen. The level from the tablet
    // must be known by then, not only some time later.
    do
        run->play(0.1);
    while (run->screenName() != ScreensMap::MAP_SCREEN);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 13);
}

TEST_F(SignInTest, funnel_steps_are_reported_once)
{
    StatsController::current().initStats(server.statisticsAddress() + "/getToken/a",
                                         server.statisticsAddress() + "/postStat/a");
    // Returns true when the step is new and false when it was reported before.
    EXPECT_TRUE(FunnelController::funnel("level5Won"));
    EXPECT_FALSE(FunnelController::funnel("level5Won"));
    run->command("network off");
    FunnelController::funnel("level6Won");
    run->command("network on");
    run->play(1);
    // Only the report about level 5 has arrived. The one about level 6 was made offline and stays
    // on the device, even though the network is back.
    ASSERT_EQ(server.receivedReports().size(), 1u);
    FunnelController::funnel("level7Won");
    run->play(1);
    // Two reports for three steps: the second one carries level 6 and level 7 together.
    ASSERT_EQ(server.receivedReports().size(), 2u) << "the stored report is sent with the new one";
    EXPECT_NE(server.receivedReports()[1].find("level6Won"), std::string::npos);
}

} // namespace
