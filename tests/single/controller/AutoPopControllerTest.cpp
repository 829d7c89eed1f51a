#include "controller/AutoPopController.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "codec/Json.h"
#include "codec/Pixels.h"
#include "controller/CallsMap.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/DailyBonusModel.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

struct AutoPopControllerTest : GameTest {
    void SetUp() override
    {
        GameTest::SetUp();
        run->loadPanels();
    }
    void win(int levels)
    {
        for (int level = 1; level <= levels; ++level)
            UserModel::current().user()->levels[level] = {.stars = 1, .isPlayed = true};
    }
};

TEST_F(AutoPopControllerTest, offers_come_as_often_as_their_rule_says)
{
    win(6);
    const struct {
        const char* rule;
        int games;
        bool comes, comesAgain;
    } cases[] = {{R"({"showAfterGames": 2, "showFirstAfter": 5})", 1, true, true},
                 {R"({"showAfterGames": 2, "showFirstAfter": 5})", 4, false, false},
                 {R"({"showAfterGames": 2, "showFirstAfter": 5})", 7, true, true},
                 {R"({"showAfterGames": 1, "showAfterMaxLevel": 7})", 1, false, false},
                 {R"({"showAfterLevels": [3, 6]})", 0, true, false},
                 {R"({"showAfterLevels": [3, 5]})", 0, false, false},
                 {R"({"showAfterLevels": [3, 5], "showEveryLevels": 3})", 0, false, false},
                 {R"({"showEveryLevels": 3})", 0, true, false},
                 {R"({"showEveryLevels": 4})", 0, false, false},
                 {R"({"showChance": 1})", 1, false, false},
                 {R"({"showAtLaunch": true, "showChance": 0})", 0, true, false}};
    for (const auto& [rule, games, comes, comesAgain] : cases) {
        AutoPopController pops(Context::dispatcher());
        pops.registerGameEndData({.levelNo = 6, .mode = "normal", .ending = GameModel::END_SUCCESS});
        const std::string offer = rule;
        pops.setRules(Value::record({{offer, Json::read(rule).value()}}));
        GameModel::current().gameSessionsCounter = games;
        EXPECT_EQ(pops.isTimeFor(offer), comes) << rule << " after " << games;
        EXPECT_EQ(pops.isTimeFor(offer), comesAgain) << rule << " after " << games;
    }
}

/// Without a network nobody is asked; he plays an old level, and that one again.
TEST_F(AutoPopControllerTest, what_comes_after_a_new_level_comes_once_whatever_is_won_in_between)
{
    constexpr int NEW = 30, OLD = 5;
    Progress::reach(NEW - 1);
    int questions = 0;
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&](const PanelEvent& event) {
        questions += event.panel->name == OpenPanelEvent::RATE_PANEL.name;
    });
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    for (const auto& [level, network, asked] :
         {std::tuple{NEW, "off", 0}, {OLD, "on", 1}, {NEW, "on", 1}, {OLD, "on", 1}, {NEW, "on", 1}}) {
        run->command(std::string("network ") + network);
        ASSERT_TRUE(player.openLevel(level) && player.winLevel());
        for (int panels = 0; panels < 8; ++panels, run->play(1.5))
            PopUpManager::current().closeAllPanels();
        EXPECT_EQ(questions, asked) << "after level " << level;
    }
}

TEST_F(AutoPopControllerTest, guests_are_invited_to_sign_in)
{
    win(12);
    AutoPopController::current().registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS});
    AutoPopController::current().showAutoPopElements();
    bool isInvited = false;
    for (int panel = 0; panel < 6; ++panel, PopUpManager::current().closeAllPanels()) {
        run->play(1);
        isInvited |= PopUpManager::current().getPanel(OpenPanelEvent::WELCOME_PANEL.name) != nullptr;
    }
    EXPECT_TRUE(isInvited);
}

/// Beside them. What is not due when its turn comes keeps nothing dark.
TEST_F(AutoPopControllerTest, it_stays_dark_between_two_panels_and_grows_bright_with_the_last)
{
    constexpr double GOES = 0.4, EXACT = 0.05;
    const auto light = [this] {
        const Pixels picture = run->application.picture();
        return picture.rgba[4 * static_cast<size_t>(picture.width) * (static_cast<size_t>(picture.height) / 2)] / 255.0;
    };
    const auto open = [] { Context::dispatcher().send(OpenPanelEvent::LOGOUT_PANEL); };
    const auto isOpen = [] { return PopUpManager::current().getPanel(OpenPanelEvent::LOGOUT_PANEL.name); };
    const double bright = light();
    open();
    run->play(1);
    const double dark = light();
    ASSERT_LT(dark, bright - 0.1);
    AutoPopController::current().showPanelLast([] { return true; }, open);
    AutoPopController::current().showPanelLast([] { return false; }, open);
    PopUpManager::current().closeAllPanels();
    for (int moment = 0; moment < 20 && !isOpen(); ++moment, run->play(0.05))
        EXPECT_NEAR(light(), dark, EXACT);
    ASSERT_TRUE(isOpen());
    run->play(1);
    PopUpManager::current().closeAllPanels();
    run->play(GOES);
    EXPECT_NEAR(light(), bright, EXACT);
}

/// The map's settings are no panel that anything waits for.
TEST_F(AutoPopControllerTest, settings_that_are_open_take_taps_while_something_waits_to_be_told)
{
    Progress::reach(8);
    AutoPopController::current().setRules({}); // nobody offers anything
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    for (int panels = 0; panels < 8; ++panels, run->play(1.5))
        PopUpManager::current().closeAllPanels();
    ASSERT_TRUE(run->tap("settingsButton"));
    run->play(1);
    ASSERT_TRUE(PopUpManager::current().isAnyPanelSeen());
    bool isTold = false;
    AutoPopController::current().showPanelLast([] { return true; }, [&isTold] { isTold = true; });
    Context::dispatcher().send(OpenPanelEvent::LOGOUT_PANEL);
    run->play(1);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_FALSE(isTold) << "he is busy";
    EXPECT_TRUE(run->tap("musicButton"));
    EXPECT_TRUE(run->tap("settingsButton"));
    run->play(1);
    EXPECT_TRUE(isTold);
}

/// Its chest was claimed just before the game was closed, unless something still waits that the map opens.
TEST_F(AutoPopControllerTest, an_hour_of_lives_that_was_claimed_shows_after_a_new_start)
{
    const Value chest = Value::record({{"clip", "MapChest1"}, {"bundle", "Rewards"}, {"rewards", Value::list()}});
    const struct {
        const char *waits, *name;
        Value what;
        bool isShown;
    } cases[] = {{"nothing", "", {}, true},
                 {"a parcel of a merchant who has gone", "unopenedParcel", 15, true},
                 {"a chest without its pictures", "unopenedChest", Value::record({{"clip", "chest"}}), true},
                 {"a chest", "unopenedChest", chest, false}};
    for (const auto& [waits, name, what, isShown] : cases) {
        SCOPED_TRACE(waits);
        run->freeze(7200); // the last one's hour is over
        Progress::reach(20);
        GameRun::loseLives();
        CallsMap::current().universalAward(Value::record({{"lives", 3600}}));
        Awards::take({.unlimitedLives = 3600});
        if (*name)
            StorageManager::current().getUserData().set(name, what);
        StorageManager::current().flushData();
        run->play(0.1);
        kill();
        start();
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(6);
        EXPECT_EQ(LivesModel::current().shownLives().isUnlimited(), isShown);
    }
}

/// Such as the one that closes after a story.
TEST_F(AutoPopControllerTest, nothing_comes_behind_a_curtain)
{
    bool hasCome = false;
    Context::dispatcher().send(ScreenEvent::FORCED_LOADING_SHOW);
    AutoPopController::current().showAfter(0, [&hasCome] { hasCome = true; });
    run->play(3);
    EXPECT_FALSE(hasCome);
    Context::dispatcher().send(ScreenEvent::FORCED_LOADING_HIDE);
    run->play(3);
    EXPECT_TRUE(hasCome);
}

/// From the summary, for example.
TEST_F(AutoPopControllerTest, whoever_has_signed_in_meanwhile_is_not_asked_to)
{
    win(12);
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS, .showChestPanel = true});
    pops.showAutoPopElements();
    run->play(1);
    ASSERT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::CHESTS_PANEL.name));
    StorageManager::current().setActiveUser("somebody");
    win(12);
    for (int panel = 0; panel < 6; ++panel) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::WELCOME_PANEL.name));
    }
}

/// Between two levels of an endless set, which begin by themselves.
TEST_F(AutoPopControllerTest, the_day_brings_its_bonus_also_to_who_never_stops)
{
    win(12);
    DailyBonusModel::current().resetFreeSpin();
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 4, .mode = GameModel::EGL_MODE, .ending = GameModel::END_SUCCESS, .completed = true});
    pops.showAutoPopElements();
    run->play(2);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::DAILY_BONUS_PANEL.name));
    EXPECT_TRUE(pops.hasEvents()) << "the next level waits for him";
}

/// Also for somebody who comes a little earlier each day, or around midnight.
TEST_F(AutoPopControllerTest, once_a_day_goes_by_the_players_calendar)
{
    AutoPopController& pops = AutoPopController::current();
    pops.setRules(Json::read(R"({"offer": {"showAfterGames": 1, "showOncePerDay": true}})").value());
    GameModel::current().gameSessionsCounter = 1;
    Clock& clock = Clock::current();
    const auto setTime = [&clock](int day, int hour) {
        std::tm time{.tm_hour = hour, .tm_mday = day, .tm_year = 126, .tm_isdst = -1};
        clock.setUnixTime(int64_t{std::mktime(&time)} * 1000);
    };
    const struct {
        int day, hour;
        bool comes;
    } visits[] = {{1, 20, true}, {1, 23, false}, {2, 19, true}, {3, 18, true}, {3, 18, false}, {2, 18, true},
                  {4, 0, true},  {4, 9, false},  {4, 23, true}, {5, 0, true},  {5, 17, false}};
    for (const auto& [day, hour, comes] : visits) {
        setTime(day, hour);
        EXPECT_EQ(pops.isTimeFor("offer"), comes) << "on day " << day << " at " << hour;
    }
}

TEST_F(AutoPopControllerTest, whoever_flies_goes_by_the_calendar_there)
{
    constexpr int64_t HOUR = 3'600'000, EVENING = 1'800'000'000'000 / (24 * HOUR) * 24 * HOUR + 20 * HOUR;
    const std::string before = std::getenv("TZ") ? std::getenv("TZ") : "";
    AutoPopController& pops = AutoPopController::current();
    pops.setRules(Json::read(R"({"offer": {"showAfterGames": 1, "showOncePerDay": true}})").value());
    GameModel::current().gameSessionsCounter = 1;
    setenv("TZ", "HOME0", 1);
    tzset();
    Clock::current().setUnixTime(EVENING);
    EXPECT_TRUE(pops.isTimeFor("offer"));
    Clock::current().setUnixTime(EVENING + 2 * HOUR);
    EXPECT_FALSE(pops.isTimeFor("offer"));
    setenv("TZ", "EAST-3", 1);
    EXPECT_TRUE(pops.isTimeFor("offer")) << "it is tomorrow there";
    setenv("TZ", before.c_str(), 1);
    tzset();
}

TEST_F(AutoPopControllerTest, each_panel_waits_for_the_one_before_it)
{
    win(12);
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS, .showChestPanel = true});
    pops.showAutoPopElements();
    run->play(2);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    EXPECT_TRUE(pops.hasEvents());
    for (int closed = 0; closed < 5 && pops.hasEvents(); ++closed) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        EXPECT_LE(PopUpManager::current().panelsNo(), 1);
    }
    EXPECT_FALSE(pops.hasEvents());
    EXPECT_FALSE(pops.gameEndData());
}

} // namespace
