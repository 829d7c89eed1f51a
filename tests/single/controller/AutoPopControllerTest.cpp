/*
 * Runs the queue of AutoPopController inside a real game and watches which panels open, when and
 * how often. Many tests give the player won levels, hand over a result with registerGameEndData,
 * start the queue with showAutoPopElements, and then alternate closeAllPanels with run->play,
 * because a queued panel gets its turn only after the previous one has closed and game time has
 * passed. Offers are tested without panels: canShowOffer is asked directly after setOfferRules.
 * Progress, storage, clock and panels are reached through current(), so a test has to prepare them
 * before the queue looks at them.
 */
#include "controller/AutoPopController.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "codec/Json.h"
#include "codec/Pixels.h"
#include "events/OpenPanelEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/StorageManager.h"
#include "model/Awards.h"
#include "model/DailyBonusModel.h"
#include "model/GameModel.h"
#include "model/LivesModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "ui/Panel.h"
#include "view/panels/account/LogoutPanel.h"

namespace {

struct AutoPopControllerTest : GameTest {
    void SetUp() override
    {
        // The base class has to come first, because the next line already uses `run`.
        GameTest::SetUp();
        run->loadPanelAssets();
    }
    // Writes results for levels 1 to `levels` straight into the record of the current user,
    // without playing them. After a change of the active user it has to be called again, since it
    // fills whichever record is current at that moment.
    void win(int levels)
    {
        for (int level = 1; level <= levels; ++level)
            UserModel::current().user()->levels[level] = {.stars = 1, .hasResult = true};
    }
};

TEST_F(AutoPopControllerTest, offers_open_as_often_as_their_rules_say)
{
    win(6);
    // Each row holds the expected answers of two canShowOffer calls in a row, for a player whose
    // latest win is level 6. With showEveryLevels 3 the offer opens, as 6 is a multiple of 3, and
    // with 4 it doesn't. Together with showAfterLevels [3, 5] the list decides, and the multiple
    // no longer helps. showAfterMaxLevel 7 lies above the six levels won, so that offer stays
    // closed.
    const struct {
        const char* rule;
        int games;
        bool opens, opensAgain;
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
    for (const auto& [rule, games, opens, opensAgain] : cases) {
        // A new controller for each row, so that what it remembers about opened offers doesn't
        // reach the next one. The two calls below must share it, because the second depends on
        // what the first has left behind.
        AutoPopController pops(Context::dispatcher());
        pops.registerGameEndData({.levelNo = 6, .mode = "normal", .ending = GameModel::END_SUCCESS});
        // The text of the rule doubles as the name of the offer: it is the key in the record of
        // rules and the argument of canShowOffer.
        const std::string offer = rule;
        pops.setOfferRules(Value::record({{offer, Json::read(rule).value()}}));
        GameModel::current().gameSessionsCounter = games;
        // Asking is not a pure query. With showAfterLevels [3, 6] the first call returns true and
        // the second false, although nothing happened in between.
        EXPECT_EQ(pops.canShowOffer(offer), opens) << rule << " after " << games;
        EXPECT_EQ(pops.canShowOffer(offer), opensAgain) << rule << " after " << games;
    }
}

/// Without a network, the rating panel doesn't open after the new level. It opens after the next victory instead, also
/// if that was an old level.
TEST_F(AutoPopControllerTest, the_rating_panel_opens_once_for_a_new_level)
{
    constexpr int NEW_LEVEL = 30, OLD_LEVEL = 5;
    Progress::winLevelsUpTo(NEW_LEVEL - 1);
    int openCount = 0;
    // Counts openings instead of checking for an open panel, because the loop below closes panels
    // as soon as they appear. Other panels add 0.
    Context::dispatcher().addListener<PanelEvent>(PanelEvent::PANEL_OPENED, run->game, [&](const PanelEvent& event) {
        openCount += event.panel->name == OpenPanelEvent::RATE_PANEL.name;
    });
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    // The last number is the running total, not the count for one win. The first win of level 30
    // happens offline and leaves 0, the win of level 5 makes up for it and gives 1, and the three
    // wins after that must not raise it.
    for (const auto& [level, network, expectedCount] : {std::tuple{NEW_LEVEL, "off", 0},
                                                        {OLD_LEVEL, "on", 1},
                                                        {NEW_LEVEL, "on", 1},
                                                        {OLD_LEVEL, "on", 1},
                                                        {NEW_LEVEL, "on", 1}}) {
        run->command(std::string("network ") + network);
        ASSERT_TRUE(player.openLevel(level) && player.winLevel());
        // Closing a panel lets the next one in the queue open, so this is repeated eight times
        // with 1.5 seconds for each. Otherwise leftovers of one win could be counted after the
        // next.
        for (int panels = 0; panels < 8; ++panels, run->play(1.5))
            PopUpManager::current().closeAllPanels();
        EXPECT_EQ(openCount, expectedCount) << "after level " << level;
    }
}

TEST_F(AutoPopControllerTest, guests_are_asked_to_sign_in)
{
    win(12);
    AutoPopController::current().registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS});
    AutoPopController::current().showAutoPopElements();
    bool wasOpen = false;
    // The panels are closed in the last part of the loop header, that is after the check. The
    // welcome panel may come at any of the six places in the queue, so one sighting is enough.
    for (int panel = 0; panel < 6; ++panel, PopUpManager::current().closeAllPanels()) {
        run->play(1);
        wasOpen |= PopUpManager::current().getPanel(OpenPanelEvent::WELCOME_PANEL.name) != nullptr;
    }
    EXPECT_TRUE(wasOpen);
}

/// Measures the brightness beside the panels. An entry of the queue whose condition is false must not keep the screen
/// dark.
TEST_F(AutoPopControllerTest, the_background_stays_dark_between_two_panels_and_becomes_bright_after_the_last)
{
    constexpr double FADE_TIME = 0.4, TOLERANCE = 0.05;
    const auto brightness = [this] {
        const Pixels picture = run->application.picture();
        // Takes the red byte of the leftmost pixel in the middle row, where no panel covers the
        // background. With 4 bytes per pixel, a picture of 100 x 50 gives index 4 * 100 * 25 =
        // 10,000. The result lies between 0 and 1.
        return picture.rgba[4 * static_cast<size_t>(picture.width) * (static_cast<size_t>(picture.height) / 2)] / 255.0;
    };
    const auto open = [] { Context::dispatcher().send(OpenPanelEvent::LOGOUT_PANEL); };
    const auto isOpen = [] { return PopUpManager::current().getPanel(OpenPanelEvent::LOGOUT_PANEL.name); };
    const double bright = brightness();
    open();
    run->play(1);
    const double dark = brightness();
    // The difference between dark and bright must exceed 0.1, twice the tolerance. With less, the
    // comparisons below could not tell one from the other.
    ASSERT_LT(dark, bright - 0.1);
    // Both entries are queued while a panel is still open. The first opens the same panel again;
    // the second has a false condition and is still waiting when that panel closes, which is the
    // case where the screen could remain dark.
    AutoPopController::current().showPanelWhenIdle([] { return true; }, open);
    AutoPopController::current().showPanelWhenIdle([] { return false; }, open);
    PopUpManager::current().closeAllPanels();
    // Samples the brightness every 0.05 seconds, for at most one second, until the second panel is
    // open. A short flash between the two panels fails here.
    for (int moment = 0; moment < 20 && !isOpen(); ++moment, run->play(0.05))
        EXPECT_NEAR(brightness(), dark, TOLERANCE);
    ASSERT_TRUE(isOpen());
    run->play(1);
    PopUpManager::current().closeAllPanels();
    run->play(FADE_TIME);
    EXPECT_NEAR(brightness(), bright, TOLERANCE);
}

/// A panel that waits until the player is idle must neither open nor block taps while the settings bar of the map is
/// open.
TEST_F(AutoPopControllerTest, open_settings_can_be_used_while_a_panel_waits_until_the_player_is_idle)
{
    Progress::winLevelsUpTo(8);
    AutoPopController::current().setOfferRules({}); // so that no offers open
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    for (int panels = 0; panels < 8; ++panels, run->play(1.5))
        PopUpManager::current().closeAllPanels();
    ASSERT_TRUE(run->tap("settingsButton"));
    run->play(1);
    // The settings bar itself counts as a visible panel. That is what keeps the waiting entry back
    // below.
    ASSERT_TRUE(PopUpManager::current().isAnyPanelVisible());
    bool wasShown = false;
    AutoPopController::current().showPanelWhenIdle([] { return true; }, [&wasShown] { wasShown = true; });
    // Opens and closes another panel on top of the settings. Closing it is a moment at which a
    // waiting entry could get its turn, but the settings are still in use.
    Context::dispatcher().send(OpenPanelEvent::LOGOUT_PANEL);
    run->play(1);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    EXPECT_FALSE(wasShown) << "the player is using the settings";
    EXPECT_TRUE(run->tap("musicButton"));
    // The second tap on the same button closes the settings. Only now is the player idle, so the
    // waiting entry has to run within the next second.
    EXPECT_TRUE(run->tap("settingsButton"));
    run->play(1);
    EXPECT_TRUE(wasShown);
}

/// The player opened a chest with unlimited lives just before the game was killed. They are shown after the restart,
/// unless another chest or parcel still has to be opened on the map.
TEST_F(AutoPopControllerTest, unlimited_lives_are_shown_after_a_restart)
{
    // Has the three fields clip, bundle and rewards. The incomplete chest in the table has only a
    // clip and must not hold the lives back.
    const Value chest = Value::record({{"clip", "MapChest1"}, {"bundle", "Rewards"}, {"rewards", Value::list()}});
    // `name` is the key under which the pending thing is stored in the user data; an empty one
    // means that nothing is stored. `isShown` tells whether the map shows unlimited lives after
    // the restart.
    const struct {
        const char *pending, *name;
        Value value;
        bool isShown;
    } cases[] = {{"nothing", "", {}, true},
                 {"an expired parcel", "unopenedParcel", 15, true},
                 {"a chest with incomplete data", "unopenedChest", Value::record({{"clip", "chest"}}), true},
                 {"a chest", "unopenedChest", chest, false}};
    for (const auto& [pending, name, value, isShown] : cases) {
        SCOPED_TRACE(pending);
        run->suspend(7200); // ends the unlimited lives of the previous case
        Progress::winLevelsUpTo(20);
        GameRun::reduceLivesTo();
        CallsMap::current().universalAward(Value::record({{"lives", 3600}}));
        Awards::giveReward({.unlimitedLives = 3600});
        if (*name)
            StorageManager::current().getUserData().set(name, value);
        // Has to happen before kill(), because the restarted game learns about the parcel or chest
        // from the storage.
        StorageManager::current().flushData();
        run->play(0.1);
        kill();
        start();
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
        run->play(6);
        EXPECT_EQ(LivesModel::current().shownLives().isUnlimited(), isShown);
    }
}

/// The loading curtain also closes without a change of screens, for example after a page of the story.
TEST_F(AutoPopControllerTest, nothing_opens_behind_the_loading_curtain)
{
    bool wasShown = false;
    Context::dispatcher().send(ScreenEvent::FORCED_LOADING_SHOW);
    // The delay is 0, so during the three seconds that follow only the curtain can hold the entry
    // back.
    AutoPopController::current().showFirstAfterDelay(0, [&wasShown] { wasShown = true; });
    run->play(3);
    EXPECT_FALSE(wasShown);
    Context::dispatcher().send(ScreenEvent::FORCED_LOADING_HIDE);
    run->play(3);
    EXPECT_TRUE(wasShown);
}

/// The player can sign in from the panel with the chests, for example.
TEST_F(AutoPopControllerTest, players_who_have_signed_in_meanwhile_are_not_asked_to_sign_in)
{
    win(12);
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS, .showChestPanel = true});
    pops.showAutoPopElements();
    run->play(1);
    // The chest panel must be open first: the request to sign in is then still waiting behind it
    // when the user changes.
    ASSERT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::CHESTS_PANEL.name));
    StorageManager::current().setActiveUser("somebody");
    // The new active user has a record of his own. Without these wins the welcome panel could be
    // absent for lack of progress, and the test would prove nothing.
    win(12);
    for (int panel = 0; panel < 6; ++panel) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::WELCOME_PANEL.name));
    }
}

/// After an endless level, the next one opens by itself. The daily bonus has to come before it.
TEST_F(AutoPopControllerTest, the_daily_bonus_also_opens_between_endless_levels)
{
    win(12);
    DailyBonusModel::current().resetFreeSpin();
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 4, .mode = GameModel::EGL_MODE, .ending = GameModel::END_SUCCESS, .completed = true});
    pops.showAutoPopElements();
    run->play(2);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::DAILY_BONUS_PANEL.name));
    EXPECT_TRUE(pops.hasEvents()) << "the next level starts after the panel";
}

/// A new day begins at midnight, not 24 hours after the last offer.
TEST_F(AutoPopControllerTest, showOncePerDay_uses_the_calendar)
{
    AutoPopController& pops = AutoPopController::current();
    pops.setOfferRules(Json::read(R"({"offer": {"showAfterGames": 1, "showOncePerDay": true}})").value());
    GameModel::current().gameSessionsCounter = 1;
    Clock& clock = Clock::current();
    const auto setTime = [&clock](int day, int hour) {
        // tm_year counts from 1900, so 126 is 2026, and the month stays 0, which is January. With
        // tm_isdst -1, mktime finds out itself whether daylight saving time applies. It reads the
        // fields as local time and returns seconds, hence the factor 1000 for the clock.
        std::tm time{.tm_hour = hour, .tm_mday = day, .tm_year = 126, .tm_isdst = -1};
        clock.setUnixTime(int64_t{std::mktime(&time)} * 1000);
    };
    // The visits are one sequence, and each builds on those before it. Day 2 at 19 comes 23 hours
    // after the first offer and opens because the date has changed. Going back from day 3 to day
    // 2, as after a correction of the clock, also counts as another day.
    const struct {
        int day, hour;
        bool opens;
    } visits[] = {{1, 20, true}, {1, 23, false}, {2, 19, true}, {3, 18, true}, {3, 18, false}, {2, 18, true},
                  {4, 0, true},  {4, 9, false},  {4, 23, true}, {5, 0, true},  {5, 17, false}};
    for (const auto& [day, hour, opens] : visits) {
        setTime(day, hour);
        EXPECT_EQ(pops.canShowOffer("offer"), opens) << "on day " << day << " at " << hour;
    }
}

TEST_F(AutoPopControllerTest, showOncePerDay_uses_the_time_zone_of_the_device)
{
    // The integer division cuts the time down to a whole number of days in UTC, and 20 hours are
    // added, so EVENING is 20:00 UTC.
    constexpr int64_t HOUR_MS = 3'600'000, EVENING = 1'800'000'000'000 / (24 * HOUR_MS) * 24 * HOUR_MS + 20 * HOUR_MS;
    // A copy, because a later setenv can invalidate the string that getenv has returned.
    const std::string before = std::getenv("TZ") ? std::getenv("TZ") : "";
    AutoPopController& pops = AutoPopController::current();
    pops.setOfferRules(Json::read(R"({"offer": {"showAfterGames": 1, "showOncePerDay": true}})").value());
    GameModel::current().gameSessionsCounter = 1;
    setenv("TZ", "HOME0", 1);
    tzset();
    Clock::current().setUnixTime(EVENING);
    EXPECT_TRUE(pops.canShowOffer("offer"));
    Clock::current().setUnixTime(EVENING + 2 * HOUR_MS);
    EXPECT_FALSE(pops.canShowOffer("offer"));
    // In this notation the sign is reversed: EAST-3 is three hours ahead of UTC. The clock stands
    // at 22:00 UTC, which is 1:00 on the next day there, so the offer opens although no time has
    // passed.
    setenv("TZ", "EAST-3", 1);
    EXPECT_TRUE(pops.canShowOffer("offer")) << "it is already the next day in this time zone";
    setenv("TZ", before.c_str(), 1);
    tzset();
}

TEST_F(AutoPopControllerTest, panels_open_one_after_the_other)
{
    win(12);
    AutoPopController& pops = AutoPopController::current();
    pops.registerGameEndData(
        {.levelNo = 12, .mode = "normal", .ending = GameModel::END_SUCCESS, .showChestPanel = true});
    pops.showAutoPopElements();
    run->play(2);
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
    EXPECT_TRUE(pops.hasEvents());
    // Ends when the queue is empty, or after five rounds if it doesn't become empty; the check
    // after the loop then reports it.
    for (int closed = 0; closed < 5 && pops.hasEvents(); ++closed) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
        EXPECT_LE(PopUpManager::current().panelsNo(), 1);
    }
    EXPECT_FALSE(pops.hasEvents());
    // The result of the game is dropped together with the last entry, so it can't open panels a
    // second time.
    EXPECT_FALSE(pops.gameEndData());
}

} // namespace
