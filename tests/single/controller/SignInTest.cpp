#include "controller/CallsMap.h"
#include "controller/FunnelController.h"
#include "controller/StatsController.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "events/UserEvent.h"
#include "model/CustomDataModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/SubscriptionModel.h"
#include "single/NewPhoneTest.h"
#include "single/OtherDevice.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"
#include "view/screens/WorldsScreen.h"

namespace {

constexpr const char* MARA = "100200300";

struct SignInTest : NewPhoneTest, Owner {
    std::string heard;
    std::vector<std::string> screens; // that have come

    SignInTest() : NewPhoneTest(withNames()) {}
    static GameServer::Options withNames()
    {
        GameServer::Options options = SERVER;
        options.friends = "server/friends.json";
        return options;
    }
    void SetUp() override
    {
        GameTest::SetUp();
        for (const auto type : {UserEvent::USER_LOGIN, UserEvent::USER_LOGIN_FAILED, UserEvent::USER_LOGOUT})
            Context::dispatcher().addListener<UserEvent>(
                type, *this, [this, type](const UserEvent&) { heard += std::string(type.name) + " "; });
    }
    void TearDown() override { endOwnership(); }
    void watchScreens()
    {
        screens.clear();
        Context::dispatcher().addListener<ScreenEvent>(
            ScreenEvent::CHANGE_SCREEN, *this,
            [this](const ScreenEvent& event) { screens.push_back(event.screenName); });
    }
    /// A guest who knows the first level.
    void toMap()
    {
        UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3}); // or a story comes
        SetupMap::FIRST_RUN = false;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(8);
        run->loadPanels();
        PopUpManager::current().closeAllPanels();
        watchScreens();
    }
    /// His subscription's, which falls onto the map once he looks at it.
    void receiveGift()
    {
        Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {30001}});
        run->play(1);
        SubscriptionModel::current().setActive(Value::record({{"expire", 500'000}, {"cooldown", 0}, {"gifts", 2}}));
        run->play(1);
        ASSERT_TRUE(SubscriptionModel::current().showAwarding);
        ASSERT_LT(UserModel::current().shownCoins(), UserModel::current().coins());
    }
    static void expectAllLanded()
    {
        EXPECT_EQ(UserModel::current().shownCoins(), UserModel::current().coins());
        EXPECT_FALSE(LivesModel::current().areLivesUnderWay());
    }
    /// Whatever greets him first.
    void openWorlds()
    {
        for (int greetings = 0; greetings < 4; ++greetings) {
            run->play(1);
            PopUpManager::current().closeAllPanels();
        }
        run->play(0.5);
        ASSERT_TRUE(run->tap("worldsButton"));
        run->play(1);
    }
};

TEST_F(SignInTest, a_guest_takes_the_progress_along)
{
    const std::string guest = run->user();
    UserModel::current().addCoins(40);
    run->play(1);
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(heard, "userLogin ");
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
    EXPECT_EQ(UserModel::current().coins(), 740) << "the guest's, and a bonus for the account";
    EXPECT_TRUE(server.player(guest).isNone());

    CallsMap::current().logoutUser();
    run->play(2);
    EXPECT_EQ(heard, "userLogin userLogout ");
    EXPECT_FALSE(Context::isFBConnected());
    EXPECT_EQ(run->user(), "100200300");
}

TEST_F(SignInTest, a_guest_on_the_map_hears_of_his_bonus_once)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    const auto isTold = [] { return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name); };
    CallsMap::current().loginUser();
    int times = 0;
    for (int moment = 0; moment < 100; ++moment) {
        run->play(0.2);
        if (!isTold())
            continue;
        ++times;
        run->play(2.5);
        EXPECT_TRUE(run->tap("OK"));
        run->play(1);
    }
    EXPECT_EQ(times, 1);
}

/// To an account that has come as far: it brings no coins and no other map, with which all would land.
TEST_F(SignInTest, the_gift_of_a_subscription_falls_also_for_somebody_who_signs_in_first)
{
    playElsewhere(1);
    takeNewPhone();
    toMap();
    receiveGift();
    CallsMap::current().loginUser();
    run->play(8);
    ASSERT_EQ(run->user(), MARA);
    for (int moment = 0; moment < 10; ++moment) {
        PopUpManager::current().closeAllPanels();
        run->play(2);
    }
    EXPECT_FALSE(SubscriptionModel::current().showAwarding);
    expectAllLanded();
}

/// Before he can read of his bonus.
struct BusyPlayerTest : SignInTest {
    static bool isTold() { return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name); }
    /// He looks at something else as soon as he can.
    void SetUp() override
    {
        SignInTest::SetUp();
        toMap();
        const PopUpManager& panels = PopUpManager::current();
        CallsMap::current().loginUser();
        for (int moment = 0; moment < 400 && (panels.panelsNo() > 0 || !Context::isFBConnected()); ++moment)
            run->play(0.01);
        ASSERT_FALSE(isTold());
        Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {30001}});
        run->play(8);
        ASSERT_FALSE(isTold());
    }
};

TEST_F(BusyPlayerTest, hears_of_the_bonus_when_nothing_else_is_open_and_sees_it_arrive_then)
{
    const UserModel& user = UserModel::current();
    const int before = user.coins() - 200;
    Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL); // where all that it gave lands as it closes
    run->play(2);
    PopUpManager::current().closeAllPanels();
    run->play(3);
    ASSERT_TRUE(isTold());
    EXPECT_EQ(user.shownCoins(), before);
    EXPECT_TRUE(run->tap("OK"));
    run->play(5);
    expectAllLanded();
}

TEST_F(BusyPlayerTest, leaves_the_bonus_to_nobody_else)
{
    CallsMap::current().logoutUser();
    run->play(1);
    run->command("login as ada");
    CallsMap::current().loginUser();
    run->play(8);
    ASSERT_EQ(run->user(), "ada");
    for (int moment = 0; moment < 10; ++moment) {
        PopUpManager::current().closeAllPanels();
        run->play(2);
        EXPECT_FALSE(isTold());
    }
}

/// New on this device or known to it.
TEST_F(BusyPlayerTest, leaves_the_gift_of_his_subscription_to_nobody_else)
{
    for (const char* next : {"ada", "100200300", "ada"}) {
        receiveGift();
        CallsMap::current().logoutUser();
        run->play(1);
        run->command(std::string("login as ") + next);
        CallsMap::current().loginUser();
        run->play(8);
        ASSERT_EQ(run->user(), next);
        EXPECT_FALSE(SubscriptionModel::current().showAwarding);
        expectAllLanded();
    }
}

TEST_F(SignInTest, whoever_turns_back_stays_who_it_was)
{
    const std::string guest = run->user();
    for (const char* outcome : {"cancel", "fail"}) {
        heard.clear();
        run->command(std::string("login ") + outcome);
        CallsMap::current().loginUser();
        run->play(2);
        EXPECT_EQ(heard, "userLoginFailed userLogout ") << outcome;
        EXPECT_EQ(run->user(), guest);
        const bool isTold = PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name);
        EXPECT_EQ(isTold, outcome == std::string("fail")) << "who turned back himself knows it";
    }
}

/// The game hears of the guest while the network's own window is open.
TEST_F(SignInTest, a_guest_s_record_that_comes_meanwhile_is_not_the_end_of_the_wait)
{
    const auto isWaiting = [] { return PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name); };
    LoadController::current().loadInitEndpoint();
    CallsMap::current().loginUser();
    run->play(0.4);
    run->command("network slow 2");
    run->play(1.4);
    EXPECT_TRUE(isWaiting());
    run->play(10);
    EXPECT_FALSE(isWaiting());
    EXPECT_EQ(run->user(), "100200300");
}

/// Two members share a device, and the server says nothing to the second one.
TEST_F(SignInTest, a_newcomer_waits_for_the_server)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3}); // or a story comes
    CallsMap::current().loginUser();
    run->play(4);
    ASSERT_EQ(run->user(), "100200300");
    const int coins = UserModel::current().coins();
    CustomDataModel::current().updatePoiTime({.levelId = 2, .time = 33});
    CallsMap::current().logoutUser();
    run->play(1);

    run->command("login as ada");
    run->command("network deaf");
    heard.clear();
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(heard, "userLoginFailed userLogout ") << "which a panel tells";
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_EQ(UserModel::current().coins(), coins);

    EXPECT_TRUE(run->tap("OK"));
    run->play(1);
    run->command("network on");
    heard.clear();
    run->command("network silent");
    CallsMap::current().loginUser();
    run->play(7);
    EXPECT_EQ(heard, "");
    EXPECT_FALSE(run->sees("OK")) << "whoever agrees to wait would leave";
    EXPECT_TRUE(run->tap("closeButton")) << "nobody has to wait for long";
    run->command("network on");
    run->play(2);
    EXPECT_EQ(heard, "userLogout ");
    EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name));
    EXPECT_EQ(run->user(), "100200300");
    kill();
    start();
    EXPECT_EQ(run->user(), "100200300") << "what was left does not happen later";
    EXPECT_EQ(UserModel::current().coins(), coins);

    run->command("login as ada");
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->user(), "ada");
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_EQ(CustomDataModel::current().getPoiTime(2).time, 0);

    run->command("network off"); // both are known by now
    run->command("login as 100200300");
    CallsMap::current().logoutUser();
    run->play(1);
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_EQ(UserModel::current().coins(), coins);
    EXPECT_EQ(CustomDataModel::current().getPoiTime(2).time, 33);
}

/// Failed or left, before the game has ended or after it.
TEST_F(SignInTest, a_sign_in_that_came_to_nothing_is_over)
{
    CallsMap::current().loginUser();
    run->play(4);
    ASSERT_EQ(run->user(), "100200300");
    for (const char* network : {"deaf", "silent"}) {
        CallsMap::current().logoutUser();
        run->play(1);
        run->command("login as ada");
        run->command(std::string("network ") + network);
        CallsMap::current().loginUser();
        run->play(7);
        EXPECT_TRUE(run->tap("closeButton")) << network;
        run->play(1);
        EXPECT_FALSE(CallsMap::isFacebookAuthenticated()) << network;
        start();
        EXPECT_EQ(run->user(), "100200300") << network;
    }
}

/// The network's own window is slow, and the player has gone on meanwhile.
TEST_F(SignInTest, a_login_that_comes_after_the_player_has_left_is_none)
{
    CallsMap::current().loginUser();
    run->play(0.1);
    Context::dispatcher().send(UserEvent::LOGIN_LEFT);
    run->play(4);
    EXPECT_TRUE(run->user().starts_with("GUEST"));
    EXPECT_FALSE(CallsMap::isFacebookAuthenticated());
    EXPECT_EQ(heard, "userLogout ");
    CallsMap::current().loginUser();
    run->play(4);
    EXPECT_EQ(run->user(), "100200300") << "who wants it again";
}

TEST_F(SignInTest, whoever_signs_in_again_is_not_signed_out_by_the_first_window)
{
    CallsMap::current().loginUser();
    run->play(0.1);
    Context::dispatcher().send(UserEvent::LOGIN_LEFT);
    CallsMap::current().loginUser();
    run->play(8);
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
}

/// The network has one from before, or asks him, and may tell of it twice.
TEST_F(SignInTest, a_limited_login_is_as_good_as_any)
{
    for (const char* before : {"login known", "login ok"}) {
        takeNewPhone();
        run->command("login limited");
        run->command(before);
        CallsMap::current().loginUser();
        run->play(4);
        EXPECT_EQ(run->user(), MARA) << before;
        SocialLogin::current().send(SocialLogin::Event::LOGIN, {.profile = SocialLogin::current().profile()});
        run->play(4);
        EXPECT_TRUE(Context::isFBConnected()) << before;
        EXPECT_TRUE(CallsMap::isFacebookAuthenticated()) << before;
    }
}

/// The server has taken the guest over with a bonus, when he had given up waiting.
TEST_F(SignInTest, a_bonus_is_told_of_whenever_it_comes)
{
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(8);
    PopUpManager::current().closeAllPanels();
    run->command("network slow 8");
    CallsMap::current().loginUser();
    run->play(7);
    EXPECT_TRUE(run->tap("closeButton"));
    run->command("network on");
    run->play(25);
    ASSERT_TRUE(run->user().starts_with("GUEST"));
    PopUpManager::current().closeAllPanels();
    const int coins = UserModel::current().coins();
    CallsMap::current().loginUser();
    bool isTold = false;
    for (int moment = 0; moment < 50; ++moment) {
        run->play(0.2);
        isTold = isTold || PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name);
    }
    EXPECT_EQ(UserModel::current().coins(), coins + 200);
    EXPECT_TRUE(isTold);
}

/// Before the server has heard of it, and after it has taken the guest over.
TEST_F(SignInTest, a_guest_who_leaves_the_sign_in_stays_one)
{
    UserModel::current().addCoins(40);
    run->play(1);
    for (const char* network : {"silent", "slow 8"}) {
        run->command(std::string("network ") + network);
        UserModel::current().addCoins(5); // and this it has to hear first
        const int coins = UserModel::current().coins();
        CallsMap::current().loginUser();
        run->play(network == std::string("silent") ? 7 : 15);
        EXPECT_TRUE(run->tap("closeButton")) << network;
        run->command("network on");
        run->play(5);
        EXPECT_TRUE(run->user().starts_with("GUEST")) << network;
        EXPECT_FALSE(CallsMap::isFacebookAuthenticated()) << network;
        UserModel::current().addCoins(5);
        run->play(2);
        EXPECT_EQ(stored()["userData"]["coins"].whole(), coins + 5) << network;
        start();
        EXPECT_TRUE(run->user().starts_with("GUEST")) << network;
        EXPECT_EQ(UserModel::current().coins(), coins + 5) << network;
    }
}

/// The server had taken the guest over when he left, and gives him another name while he signs in again.
TEST_F(SignInTest, nothing_is_lost_when_a_guest_signs_in_again_at_once)
{
    const int coins = UserModel::current().coins();
    const std::string guest = run->user();
    run->command("network slow 20");
    CallsMap::current().loginUser();
    run->play(18);
    EXPECT_TRUE(run->tap("closeButton"));
    run->play(5);
    CallsMap::current().loginUser();
    run->play(1);
    UserModel::current().addCoins(7);
    run->play(20);
    EXPECT_NE(run->user(), guest);
    EXPECT_TRUE(Context::isRegisteredGuest());
    run->play(150); // four answers
    EXPECT_EQ(run->user(), MARA);
    EXPECT_EQ(UserModel::current().coins(), coins + 200 + 7);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins + 200 + 7);
}

/// The server has done it already, so that it no longer knows the guest.
TEST_F(SignInTest, a_merge_whose_answer_was_lost_is_asked_about_on_the_map)
{
    run->command("network off"); // a start on the map
    UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3});
    run->command("network on");
    start();
    run->tap("Just play");
    run->play(6);
    const int coins = UserModel::current().coins();
    const std::string guest = run->user();
    CallsMap::current().loginUser();
    run->play(0.4);
    run->command("network deaf");
    run->play(3);
    ASSERT_EQ(run->user(), guest);
    ASSERT_TRUE(server.player(guest).isNone());
    run->tap("OK");
    run->command("network on");
    run->play(20);
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_TRUE(Context::isFBConnected());
    EXPECT_EQ(UserModel::current().coins(), coins + 200);
    EXPECT_EQ(stored()["userData"]["coins"].whole(), coins + 200);
}

/// What is won while the server thinks about the merge, and whoever has to wait for its answer.
TEST_F(SignInTest, nothing_is_lost_while_a_guest_signs_in)
{
    const std::string guest = run->user();
    UserModel::current().addCoins(1);
    CallsMap::current().loginUser();
    for (int i = 0; i < 60; ++i) {
        UserModel::current().addCoins(1);
        run->play(0.05);
    }
    run->play(4);
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_EQ(stored()["userData"]["coins"].whole(), 761);
    EXPECT_EQ(UserModel::current().coins(), 761);
}

TEST_F(SignInTest, a_merge_whose_answer_was_lost_is_asked_about_at_the_next_start)
{
    const std::string guest = run->user();
    UserModel::current().addCoins(40);
    run->play(1);
    CallsMap::current().loginUser();
    run->play(0.4);
    run->command("network deaf");
    run->play(3);
    EXPECT_TRUE(server.player(guest).isNone()) << "the server has done it";
    EXPECT_EQ(run->user(), guest) << "and the game does not know";
    run->command("network on");
    UserModel::current().addCoins(30);
    run->play(3);
    kill();

    start();
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_EQ(stored()["userData"]["coins"].whole(), 770);
    EXPECT_EQ(UserModel::current().coins(), 770);
}

TEST_F(SignInTest, a_guest_who_is_killed_while_signing_in_comes_back_with_everything)
{
    for (const double moment : {0.51, 0.53, 0.6, 2.}) {
        UserModel::current().addCoins(10);
        CallsMap::current().loginUser();
        run->play(moment);
        kill();
        start();
        EXPECT_EQ(UserModel::current().coins(), stored()["userData"]["coins"].whole()) << moment;
    }
    EXPECT_EQ(run->user(), "100200300");
    EXPECT_EQ(UserModel::current().coins(), 740);
}

TEST_F(SignInTest, without_the_network_a_merge_fails_and_nothing_is_lost)
{
    const std::string guest = run->user();
    run->command("network off");
    CallsMap::current().loginUser();
    run->play(3);
    EXPECT_EQ(run->user(), guest);
    EXPECT_EQ(UserModel::current().coins(), 500);
    EXPECT_FALSE(server.player(guest).isNone());
}

/// The record of somebody who has played before comes just when the story begins.
TEST_F(SignInTest, nothing_stays_dark_when_a_login_ends_the_first_run)
{
    ASSERT_TRUE(SetupMap::FIRST_RUN);
    Context::dispatcher().send(OpenPanelEvent::STORY_PANEL);
    run->play(0.1);
    SetupMap::FIRST_RUN = false;
    run->play(3);
    PopUpManager::current().closeAllPanels();
    run->play(2);
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

/// On another device he has come to the second world.
TEST_F(SignInTest, whoever_signs_in_while_the_map_opens_sees_the_ground_of_his_own_world)
{
    playElsewhere(130);
    ASSERT_EQ(UserModel::current().maxMap(), 2);
    for (const double seconds : {0., 0.1, 0.2, 0.3, 0.4}) {
        takeNewPhone();
        UserModel::current().saveUserScore("endSuccess", {.levelNo = 1, .score = 900, .stars = 3}); // or a story comes
        run->play(1);
        ASSERT_TRUE(run->tap("Just play"));
        run->play(seconds);
        CallsMap::current().loginUser();
        run->play(8);
        EXPECT_EQ(UserModel::current().maxMap(), 2);
        const Map* map = MapScreen::shownMap();
        ASSERT_TRUE(map);
        EXPECT_TRUE(AssetsManager::current().hasTexture("map" + std::to_string(map->mapNo()) + "-00")) << seconds;
    }
}

/// He taps on as soon as he can.
TEST_F(SignInTest, whoever_has_played_elsewhere_goes_on_there_however_slow_the_network_is)
{
    constexpr int WON = 46;
    playElsewhere(WON);
    for (const char* network : {"on", "slow 2", "slow 5", "slow 8"}) {
        SCOPED_TRACE(network);
        takeNewPhone();
        watchScreens();
        run->command(std::string("network ") + network);
        CallsMap::current().loginUser();
        for (int moment = 0; moment < 100 && screens.empty(); ++moment) {
            run->play(0.4);
            if (!PopUpManager::current().getPanel(OpenPanelEvent::FB_CONNECTING_PANEL.name))
                run->tapAtOnce("startGameButton");
        }
        run->play(3);
        EXPECT_EQ(run->user(), MARA);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), WON);
        EXPECT_EQ(screens, std::vector<std::string>{ScreensMap::MAP_SCREEN});
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name));
    }
}

TEST_F(SignInTest, a_game_that_ends_as_soon_as_he_is_signed_in_knows_how_far_he_has_come)
{
    constexpr double FRAME = 0.01;
    playElsewhere(46);
    for (int frames = 1; frames < 5; ++frames) {
        SCOPED_TRACE(frames);
        takeNewPhone();
        CallsMap::current().loginUser();
        while (run->user() != MARA)
            run->play(FRAME);
        run->play(frames * FRAME);
        kill();
        run = std::make_unique<GameRun>(server.address(), folder);
        run->command("network silent");
        run->play(8);
        EXPECT_EQ(run->user(), MARA);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), 46);
    }
}

TEST_F(SignInTest, the_map_stays_as_it_is_and_the_coins_are_there_when_they_are_told_of)
{
    const std::pair<const char*, const char*> members[] = {{"jonas", "on"}, {"sofia", "slow 2"}, {"anna", "slow 6"}};
    for (const auto& [member, network] : members) {
        SCOPED_TRACE(network);
        takeNewPhone();
        toMap();
        const int coins = UserModel::current().coins();
        run->command(std::string("network ") + network);
        run->command(std::string("login as ") + member);
        CallsMap::current().loginUser();
        const auto isTold = [] { return PopUpManager::current().getPanel(OpenAlertEvent::AWARD_COIN_ALERT.name); };
        for (int moment = 0; moment < 500 && !isTold(); ++moment)
            run->play(0.1);
        ASSERT_TRUE(isTold());
        EXPECT_EQ(UserModel::current().coins(), coins + 200);
        run->play(2.5);
        EXPECT_TRUE(run->tap("OK"));
        run->play(30);
        EXPECT_EQ(screens, std::vector<std::string>());
    }
}

/// The server has told of him before it heard what he won meanwhile, and is asked again.
TEST_F(SignInTest, whoever_wins_something_meanwhile_sees_how_far_he_has_come_and_has_it_soon)
{
    playElsewhere(130);
    const auto coins = static_cast<int>(stored()["userData"]["coins"].whole());
    takeNewPhone();
    toMap();
    const int won = UserModel::current().coins() - 500 + 5; // without what everybody begins with
    run->command("network slow 6");
    CallsMap::current().loginUser();
    run->play(8);
    UserModel::current().addCoins(5);
    for (int moment = 0; moment < 200 && PopUpManager::current().panelsNo() > 0; ++moment)
        run->play(0.1);
    EXPECT_EQ(run->user(), MARA);
    run->play(0.5);
    EXPECT_EQ(UserModel::current().maxMap(), 2);
    openWorlds();
    run->play(30);
    EXPECT_EQ(screens, (std::vector<std::string>{ScreensMap::MAP_SCREEN, ScreensMap::WORLDS_SCREEN}));
    EXPECT_EQ(UserModel::current().coins(), coins + won);
}

/// On another device he has come to the second one since.
TEST_F(SignInTest, a_world_opens_before_the_eyes_of_whoever_looks_at_them)
{
    playElsewhere(12);
    const TestFolder phone;
    phone.copy(folder);
    playElsewhere(130);
    run.reset();
    run = std::make_unique<GameRun>(server.address(), phone);
    run->command("network slow 8");
    run->play(6);
    openWorlds();
    watchScreens();
    const auto present = [] { return WorldsScreen::getCurrentMapAsTutorialBubble().front().place.center(); };
    const Point first = present();
    run->play(30);
    EXPECT_NE(present(), first);
    EXPECT_EQ(screens, std::vector<std::string>());
    Map::openWorld(1);
    run->play(10);
    EXPECT_EQ(LevelsModel::SELECTED_MAP, 1) << "he has chosen it";
    EXPECT_EQ(screens, (std::vector<std::string>{ScreensMap::MAP_SCREEN}));
}

/// He was away for two months, or has a new password.
TEST_F(SignInTest, a_login_that_has_ended_costs_a_tap_and_nothing_else)
{
    playElsewhere(12);
    for (const bool isRevoked : {false, true}) {
        SCOPED_TRACE(isRevoked);
        ASSERT_TRUE(Context::isFBConnected());
        if (isRevoked)
            run->command("login revoked");
        else
            serverTime = serverTime + 61 * 86'400;
        start();
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
        EXPECT_EQ(run->user(), MARA);
        EXPECT_EQ(UserModel::current().maxCompletedLevel(), 12);
        EXPECT_FALSE(Context::isFBConnected()) << "or nobody offers to sign in";
        CallsMap::current().loginUser();
        run->play(4);
        EXPECT_TRUE(Context::isFBConnected());
        start();
        EXPECT_TRUE(Context::isFBConnected()) << "this one goes on";
    }
}

/// The server refuses the old login while he signs in, or after it.
TEST_F(SignInTest, a_login_that_has_ended_takes_no_new_one_along)
{
    playElsewhere(12);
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
        start();
        EXPECT_TRUE(Context::isFBConnected());
    }
}

/// Answers take three seconds, and the device knows less.
TEST_F(SignInTest, a_member_begins_where_he_has_come_on_his_tablet)
{
    playElsewhere(12);
    OtherDevice{server}.win(13);
    run.reset();
    run = std::make_unique<GameRun>(server.address(), folder);
    run->command("network slow 3");
    do
        run->play(0.1);
    while (run->screen() != ScreensMap::MAP_SCREEN);
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), 13);
}

TEST_F(SignInTest, steps_are_reported_once)
{
    StatsController::current().initStats(server.statisticsAddress() + "/getToken/a",
                                         server.statisticsAddress() + "/postStat/a");
    EXPECT_TRUE(FunnelController::funnel("level5Won"));
    EXPECT_FALSE(FunnelController::funnel("level5Won"));
    run->command("network off");
    FunnelController::funnel("level6Won");
    run->command("network on");
    run->play(1);
    ASSERT_EQ(server.reports().size(), 1u);
    FunnelController::funnel("level7Won");
    run->play(1);
    ASSERT_EQ(server.reports().size(), 2u) << "what waited goes along";
    EXPECT_NE(server.reports()[1].find("level6Won"), std::string::npos);
}

} // namespace
