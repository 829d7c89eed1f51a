// The player leaves the game on any screen and returns after minutes or days. The device has suspended the game
// meanwhile.
#include "LevelPlayer.h"
#include "ShippedTables.h"
#include "events/OpenAlertEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "model/DailyBonusModel.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/ProfileModel.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "single/OtherDevice.h"
#include "ui/Panel.h"
#include "view/components/MerchantGift.h"
#include "view/map/Map.h"
#include "view/map/MapLevel.h"
#include "view/screens/MapScreen.h"

namespace {

constexpr int WON_LEVELS = 30; // levels that the player has won before the test
constexpr int64_t MINUTE = 60, HOUR = 60 * MINUTE, DAY = 24 * HOUR, WEEK = 7 * DAY;
using Panels = std::vector<std::string>;

/// Records the screens and panels that open. Panels that cover another one, or introduce an event that is already over,
/// are listed separately.
struct PanelRecorder : Owner {
    std::vector<std::string> screens;
    Panels opened, coveringPanels, outdatedPanels;

    void watch()
    {
        listen(Context::dispatcher(), ScreenEvent::CHANGE_SCREEN, &PanelRecorder::onScreen);
        listen(Context::dispatcher(), PanelEvent::PANEL_OPENED, &PanelRecorder::onPanel);
    }
    void onScreen(const ScreenEvent& event) { screens.push_back(event.screenName); }
    void onPanel(const PanelEvent& event)
    {
        opened.push_back(event.panel->name);
        // The count includes the panel that has just opened, so more than one means that another
        // lies beneath it. Panels that do not lock the background may share the screen.
        if (event.panel->lockBackground && PopUpManager::current().panelsNo() > 1)
            coveringPanels.push_back(event.panel->name);
        if (event.panel->name != OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name)
            return;
        const LiveOpVO* op = LiveOpsModel::current().getOpByEventId(event.panel->initObj.as<LiveOpInit>().eventId);
        // An event that the model no longer knows counts as over, too.
        if (!op || !op->isActiveStarted())
            outdatedPanels.push_back(event.panel->name);
    }
};

// Fixture with a player who has won the first 30 levels. Tests move the server's clock and then
// either restart the game or suspend it, and closeAll() brings them back to a free map in between.
struct AbsenceTest : GameTest {
    // The lambda looks up `run` at each call, so it follows `run` if a restart replaces it.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    explicit AbsenceTest(const GameServer::Options& options = SERVER_OPTIONS) : GameTest(options) {}
    void SetUp() override
    {
        GameTest::SetUp();
        for (int level = 1; level <= WON_LEVELS; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
        run->play(2);
    }
    void startAfter(int64_t seconds)
    {
        // The clock moves first, so that the new start already sees the later time.
        serverTime = serverTime + seconds;
        start();
        run->tap("Just play");
    }
    /// Restarts the game on this day (0 is Sunday) of the first week in the calendar of live events, which repeats
    /// every seven weeks.
    void startOn(int weekday)
    {
        // Unix time begins on a Thursday, so three days lead to the first Sunday. Tuesday (2)
        // gives 3 + 2 = 5 days and 8 hours UTC. The remainder is the time since that moment last
        // came round, and the rest of the cycle is the time until it comes again. The jump is
        // therefore never zero: after startOn(2), startOn(5) moves on by 3 days, but another
        // startOn(2) by seven weeks.
        const int64_t cycle = 7 * WEEK, day = 3 * DAY + weekday * DAY + 8 * HOUR;
        startAfter(cycle - (serverTime - day) % cycle);
    }
    // The names come in the order of EventsMap::panelNames(), not in the order in which the panels
    // opened.
    static Panels openPanels()
    {
        Panels open;
        for (const std::string_view name : EventsMap::panelNames())
            if (EventsMap::isPanelOpen(name))
                open.emplace_back(name);
        return open;
    }
    /// Closes panels until the map is free. Returns their names in this order.
    Panels closeAll()
    {
        constexpr int SECONDS_WITHOUT_PANEL = 8; // seconds without a new panel, after which no more will open
        Panels closed;
        for (int quiet = 0; quiet < SECONDS_WITHOUT_PANEL; ++quiet) {
            run->play(1);
            if (const Panels now = openPanels(); !now.empty()) {
                closed.push_back(now.front());
                // Tries the buttons a player would use, and closes the panel by name if neither
                // can be tapped.
                if (!run->tap("closeButton") && !run->tap("Continue"))
                    EventsMap::close(now.front());
                quiet = 0;
            }
        }
        // Closing the last panel must leave the player on the map, so tests on other screens must
        // go there first.
        EXPECT_EQ(GameRun::screenName(), ScreensMap::MAP_SCREEN);
        return closed;
    }
};

TEST_F(AbsenceTest, a_long_absence_opens_the_same_panels_as_a_restart)
{
    // Eleven minutes lie just beyond the nine after which the game still continues without new
    // panels.
    for (const int64_t away : {11 * MINUTE, DAY, 9 * DAY, 3 * WEEK}) {
        SCOPED_TRACE(std::to_string(away / HOUR) + " hours");
        Panels seen[2];
        // Both runs begin on the same day of the calendar, so the absence ends at the same point
        // of it, too. The first restarts the game, the second wakes it.
        for (const bool isAsleep : {false, true}) {
            startOn(2); // the merchant is there on this day
            closeAll();
            if (isAsleep)
                run->suspend(away);
            else
                startAfter(away);
            seen[isAsleep] = closeAll();
        }
        EXPECT_EQ(seen[true], seen[false]);
    }
}

/// What the player does before the absence and after it.
struct AbsenceCase {
    const char* name;
    // Plain function pointers, so the cases can use lambdas without captures and reach the game
    // through `test`.
    void (*prepare)(AbsenceTest& test);
    void (*afterReturn)(AbsenceTest& test) = [](AbsenceTest&) {};
    std::vector<std::string> screens = {}; // screens that open after the return
    std::string panel = {};                // panel that must be open after the return
};

struct AbsencePlacesTest : AbsenceTest, testing::WithParamInterface<AbsenceCase> {};

int nextLevel()
{
    return UserModel::current().nextLevel();
}
void openNextLevelPanel()
{
    Context::dispatcher().send(OpenPanelEvent::LEVEL_START_PANEL, {.initObj = {nextLevel()}});
}
// A failed ASSERT only leaves this function. The caller goes on, and the test itself asks
// HasFatalFailure() afterwards.
void winNextLevel(AbsenceTest& test)
{
    ASSERT_TRUE(test.player.openLevel(nextLevel()));
    ASSERT_TRUE(test.player.winLevel());
}
// The time is a template argument, so that each instance is a plain function that fits `prepare`.
// winAndWait<15> waits 1.5 seconds after the win, and larger numbers stop later on the way back to
// the map.
template <int TENTHS>
void winAndWait(AbsenceTest& test)
{
    winNextLevel(test);
    test.run->play(TENTHS / 10.0);
}
void tapPlay(AbsenceTest& test)
{
    EXPECT_TRUE(test.run->tap("Play"));
}

// The names become parts of the test names, so they must be unique and consist of letters, digits
// and underscores.
const AbsenceCase ABSENCE_CASES[] = {
    {"the_map", [](AbsenceTest&) {}},
    {"the_first_of_several_panels", [](AbsenceTest& test) { test.startOn(5), test.run->play(5); }},
    {"a_level_opened_right_after_the_return",
     [](AbsenceTest&) {},
     [](AbsenceTest& test) {
         // The level is requested half a second after the return, while the game may still be
         // waiting for the server. It must open all the same.
         openNextLevelPanel();
         test.run->play(0.5);
         tapPlay(test);
     },
     {ScreensMap::GAME_SCREEN}},
    {"a_start_panel_that_is_used_after_the_return",
     [](AbsenceTest& test) { openNextLevelPanel(), test.run->play(1); },
     tapPlay,
     {ScreensMap::GAME_SCREEN}},
    {"a_start_panel",
     [](AbsenceTest& test) { openNextLevelPanel(), test.run->play(1); },
     [](AbsenceTest&) {},
     {},
     "levelStarPanel"},
    {"a_level_that_is_loading", [](AbsenceTest& test) { openNextLevelPanel(), test.run->play(1), tapPlay(test); }},
    {"a_level", [](AbsenceTest& test) { ASSERT_TRUE(test.player.openLevel(nextLevel())); }},
    {"a_map_that_is_requested", winAndWait<1>, [](AbsenceTest&) {}, {}, "chestsPanel"},
    {"a_map_that_is_loading", winAndWait<15>, [](AbsenceTest&) {}, {}, "chestsPanel"},
    {"a_map_that_is_appearing", winAndWait<25>, [](AbsenceTest&) {}, {}, "chestsPanel"},
    {"a_map_that_has_just_appeared", winAndWait<32>, [](AbsenceTest&) {}, {}, "chestsPanel"},
    {"chests", winAndWait<60>, [](AbsenceTest&) {}, {}, "chestsPanel"},
    {"the_worlds",
     [](AbsenceTest& test) {
         Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
         test.run->play(5);
     }},
    {"the_map_of_an_event",
     [](AbsenceTest& test) {
         for (const auto& event : LiveOpsModel::current().getActiveOpsByType(LiveOpVO::TYPE_REGULAR))
             LiveOpsModel::current().openEvent(event->event_id);
         test.run->play(6);
         ASSERT_EQ(GameRun::screenName(), ScreensMap::LIVE_OP_MAP_SCREEN);
     }},
    {"gifts", [](AbsenceTest& test) {
         Context::dispatcher().send(OpenPanelEvent::GIFTS_PANEL);
         test.run->play(1);
     }}};

// Each place is visited under three network states and three absences. For ten seconds after the
// return, the screen may change only as the case itself demands, and no panel may cover another.
// Then the network comes back, the player goes to the map, and the panels that are due must open
// there, one at a time.
TEST_P(AbsencePlacesTest, a_long_absence_does_not_change_the_screen_or_panel)
{
    const AbsenceCase& place = GetParam();
    for (const char* network : {"network on", "network slow 3", "network off"})
        for (const int64_t away : {11 * MINUTE, DAY, 9 * DAY}) {
            SCOPED_TRACE(std::string(network) + ", " + std::to_string(away / HOUR) + " hours");
            startOn(5); // the merchant and a festival are there on this day
            closeAll();
            place.prepare(*this);
            ASSERT_FALSE(HasFatalFailure());
            // Read before the absence, since the event may be over afterwards. It is false for a
            // case that leaves before the introduction was shown.
            const bool hasHeard = !LiveOpsModel::current().getActiveOpsByType(LiveOpVO::TYPE_REGULAR)[0]->showIntro;
            PanelRecorder recorder;
            recorder.watch();
            run->command(network);
            run->suspend(away);
            place.afterReturn(*this);
            run->play(10);
            EXPECT_EQ(recorder.screens, place.screens);
            EXPECT_EQ(recorder.coveringPanels, Panels());
            if (!place.panel.empty())
                EXPECT_TRUE(EventsMap::isPanelOpen(place.panel));

            run->command("network on");
            if (GameRun::screenName() == ScreensMap::MAP_SCREEN)
                closeAll();
            Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
            closeAll();
            EXPECT_EQ(recorder.coveringPanels, Panels());
            EXPECT_EQ(recorder.outdatedPanels, Panels());
            const auto count = [&](std::string_view panel) { return std::ranges::count(recorder.opened, panel); };
            // The bool serves as the expected count: 0 after 11 minutes, and 1 after a day or nine
            // days, however long the absence was.
            EXPECT_EQ(count(OpenPanelEvent::DAILY_BONUS_PANEL.name), away >= DAY);
            // Needs both an introduction and more than a week away, so of the three absences only
            // nine days can bring this panel.
            EXPECT_EQ(count(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name), hasHeard && away > WEEK);
        }
}

/// Some visits are around midnight. One is too early for the next free spin.
TEST_F(AbsenceTest, one_free_spin_a_day_counts_as_days_in_a_row)
{
    // Adding a day before cutting off the time gives the next midnight in local time, so that the
    // first visit lies in the future.
    std::time_t midnight = serverTime + DAY;
    std::tm date = *std::localtime(&midnight);
    date.tm_hour = date.tm_min = date.tm_sec = 0;
    midnight = std::mktime(&date);
    // Counted from the last spin, the visits after the first come 23:45, 23:40 and 19:30 hours
    // later, and only the last of these is too early. The next follows 48:25 hours after the third
    // spin and still counts as the fourth in a row; the fifth comes 24:15 hours later.
    const struct {
        int day, hour, minute, turn; // `turn`: the number of days in a row with this free spin, or 0 if none is due
    } visits[] = {{0, 0, 5, 1}, {0, 23, 50, 2}, {1, 23, 30, 3}, {2, 19, 0, 0}, {3, 23, 55, 4}, {5, 0, 10, 5}};
    for (const auto& [day, hour, minute, turn] : visits) {
        SCOPED_TRACE("spin " + std::to_string(turn));
        // Subtracts the current time from an absolute target, so nothing that passed in earlier
        // rounds shifts the later visits.
        startAfter(midnight + day * DAY + hour * HOUR + minute * MINUTE - serverTime);
        EXPECT_EQ(std::ranges::count(closeAll(), OpenPanelEvent::DAILY_BONUS_PANEL.name), turn > 0);
        if (turn == 0)
            continue;
        EXPECT_EQ(DailyBonusModel::current().getSequentialDay() + 1, turn);
        Context::dispatcher().send(OpenPanelEvent::DAILY_BONUS_PANEL);
        run->play(1);
        EXPECT_TRUE(run->tap("Free spin"));
        run->play(16);
    }
}

/// The player opens the game for a moment, and again the next day. The response to the first visit arrives in between,
/// or just before the absence while new game data is still loading.
TEST_F(AbsenceTest, a_response_from_yesterday_does_not_change_todays_lives_and_spins)
{
    startOn(2);
    closeAll();
    LivesModel& lives = LivesModel::current();
    for (const auto& [network, look] :
         {std::pair("network slow 1", 0.5), {"network slow 1", 1.5}, {"network slow 3", 0.5}}) {
        SCOPED_TRACE(network + (", " + std::to_string(look)));
        // Different in each round, so the check at the end can tell that this round's data was
        // loaded.
        const std::string version = network + std::to_string(look);
        server.releaseGameData(Value::record({{"DATA_VERSION", version}}));
        // With fewer lives than slots, the later checks can show that a day away refills them.
        GameRun::reduceLivesTo();
        run->play(2);
        run->command(network);
        run->suspend(11 * MINUTE);
        run->play(look);
        run->suspend(DAY);
        run->play(1);
        // A late response carries yesterday's time and lives. The clock and the lives must be
        // right both at once and after the slow responses have come in, so the checks are made
        // twice.
        EXPECT_NEAR(ServerClock::current().now(), serverTime, 5);
        EXPECT_EQ(lives.fullLives(), lives.lifeSlots());
        run->command("network on");
        closeAll();
        EXPECT_NEAR(ServerClock::current().now(), serverTime, 5);
        EXPECT_EQ(lives.fullLives(), lives.lifeSlots());
        EXPECT_TRUE(LoadController::IS_ENDPOINT_INITED);
        EXPECT_EQ(*SetupMap::DATA_VERSION, version);
        EXPECT_TRUE(DailyBonusModel::current().freeSpin());
    }
}

TEST_F(AbsenceTest, levels_won_elsewhere_appear_when_all_panels_are_closed)
{
    startOn(2);
    closeAll();
    const Value user = server.playerRecord(GameRun::userId())["userData"], more = Value::record();
    // These lists run in parallel with one entry per level, so each must grow by the same five.
    for (const char* list :
         {"levelNums", "highScores", "levelStars", "realLevelWins", "realLevelFails", "fuuuFactor"}) {
        // copy() is needed because add() changes a list in place and would alter the record it
        // came from.
        const Value longer = user[list].copy();
        for (int level = WON_LEVELS + 1; level <= WON_LEVELS + 5; ++level)
            longer.add(std::string_view(list) == "levelNums" ? level : 1);
        more.set(list, longer);
    }
    openNextLevelPanel();
    run->play(1);
    PanelRecorder recorder;
    recorder.watch();
    server.changeGameStartResponses(Value::record({{"userData", more}}));
    run->suspend(HOUR);
    run->play(5);
    // The model takes over the new levels at once, while the map waits until no panel is open.
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), WON_LEVELS + 5);
    EXPECT_EQ(recorder.screens, std::vector<std::string>());
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
    // The player opens another panel.
    Context::dispatcher().send(OpenPanelEvent::POI_UNLOCK_PANEL, {.initObj = {30001}});
    run->play(1);
    closeAll();
    // Exactly one change of map, after the last panel has closed, though the player opened a
    // second panel in between.
    EXPECT_EQ(recorder.screens, std::vector<std::string>{ScreensMap::MAP_SCREEN});
    EXPECT_EQ(MapScreen::shownMap()->currentLevel()->levelNo(), WON_LEVELS + 6);
}

/// No panel may open by itself after an absence of up to nine minutes.
TEST_F(AbsenceTest, changing_between_phone_and_tablet_continues_the_game)
{
    startOn(2);
    closeAll();
    const OtherDevice tablet{server};
    int level = WON_LEVELS;
    for (const int64_t away : {MINUTE / 2, 9 * MINUTE}) {
        SCOPED_TRACE(away);
        // The tablet wins level 31 in the first round and 32 in the second, so the map has to move
        // on each time.
        tablet.winLevel(++level);
        tablet.spendCoins(40);
        PanelRecorder recorder;
        recorder.watch();
        run->suspend(away);
        run->play(10);
        // The phone must take over the coins from the server rather than write back its own older
        // amount.
        EXPECT_EQ(UserModel::current().coins(), storedRecord()["userData"]["coins"].integer());
        EXPECT_EQ(MapScreen::shownMap()->currentLevel()->levelNo(), level + 1);
        EXPECT_EQ(recorder.opened, Panels());
    }
}

TEST_F(AbsenceTest, the_map_is_not_replaced_during_a_touch)
{
    startOn(2);
    closeAll();
    OtherDevice{server}.winLevel(WON_LEVELS + 1);
    PanelRecorder recorder;
    recorder.watch();
    // The slow network makes the response arrive while the finger is already down.
    run->command("network slow 1");
    run->suspend(MINUTE);
    Touches::current().begin(1, AlignUtil::screenCenter());
    run->play(3);
    // The new level is known, but the map stays, because replacing it would take it away under the
    // finger.
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), WON_LEVELS + 1);
    EXPECT_EQ(recorder.screens, std::vector<std::string>());
    Touches::current().cancelAll();
    run->play(1);
    EXPECT_EQ(recorder.screens, std::vector<std::string>{ScreensMap::MAP_SCREEN});
}

TEST_F(AbsenceTest, the_map_changes_to_the_language_that_was_chosen_on_the_tablet)
{
    startOn(2);
    closeAll();
    // Makes sure that this text is on the map at all, so that the check in the other language
    // means something.
    ASSERT_TRUE(run->isOnScreen(LangManager::current().getLang("button_sale")));
    OtherDevice{server}.setLanguage("de");
    run->suspend(MINUTE);
    run->play(3);
    EXPECT_TRUE(run->isOnScreen(LangManager::current().getTextForLocale("de", "button_sale")));
}

/// The game is suspended for a day, instead of being closed.
TEST_F(AbsenceTest, new_levels_appear_when_the_player_returns)
{
    const auto release = [this](int levels) {
        server.releaseGameData(
            Value::record({{"CONFIG", Value::record({{"LEVELS_BATCHING", Value::record({{"maxLevel", levels}})}})}}));
    };
    release(WON_LEVELS);
    startOn(2);
    closeAll();
    ASSERT_TRUE(run->isOnScreen("moreLevels"));
    for (const int more : {40, 80}) {
        release(WON_LEVELS + more);
        run->suspend(DAY);
        closeAll();
        EXPECT_EQ(UserModel::lastReleasedLevel(), WON_LEVELS + more);
        EXPECT_FALSE(run->isOnScreen("moreLevels"));
    }

    release(WON_LEVELS + 90);
    run->command("network off"); // first offline, then without responses during the next visit
    UserModel::current().addCoins(1);
    run->play(10);
    run->command("network silent");
    run->suspend(MINUTE);
    // Forty seconds without an answer must not keep the game from asking again at a later return.
    run->play(40);
    run->command("network on");
    run->suspend(HOUR);
    run->play(5);
    EXPECT_EQ(UserModel::lastReleasedLevel(), WON_LEVELS + 90);

    // Lowers the limit from 120 to 50. Level 31 is still released, so the player can start it
    // while the new data is on its way.
    release(WON_LEVELS + 20); // some levels were withdrawn
    run->command("network slow 1");
    run->suspend(DAY);
    openNextLevelPanel();
    run->play(0.5);
    tapPlay(*this);
    run->play(10);
    EXPECT_EQ(UserModel::lastReleasedLevel(), WON_LEVELS + 20);
    EXPECT_EQ(GameRun::screenName(), ScreensMap::GAME_SCREEN);
}

/// The next world opens during the absence: another device has won the last level, or new levels were released. The
/// player first opens the map of an event, twice, and only then the world map.
TEST_F(AbsenceTest, a_new_world_is_introduced_after_a_visit_to_an_event)
{
    const OtherDevice tablet{server};
    for (const int world : {1, 2}) {
        SCOPED_TRACE(world);
        const LevelsModel& levels = LevelsModel::current();
        const int last = levels.getMaxLevelForMap(world);
        // World 1 stands for the win on the other device, world 2 for the release of new levels.
        const bool isReleased = world == 2;
        const auto release = [&](int highest) {
            const Value batch = Value::record({{"maxLevel", highest}});
            server.releaseGameData(Value::record({{"CONFIG", Value::record({{"LEVELS_BATCHING", batch}})}}));
        };
        // For a release, the levels must end with this world at first. Otherwise the next world's
        // levels would exist from the start.
        release(isReleased ? last : last + 40);
        // The bool adds one to the bound: world 2 is won completely, while world 1 keeps its last
        // level for the tablet to win.
        for (int level = UserModel::current().nextLevel(); level < last + isReleased; ++level)
            CallsMap::current().saveUserData({.levelNo = level, .score = 5000, .stars = 1});
        for (const LevelVO* house : levels.pois())
            if (house->map == world && house->order == 1) {
                CallsMap::current().saveUserData({.levelNo = house->number, .score = 5000, .stars = 1});
                ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(house->level));
            }
        // Sets the story just before the next world's first one, so that this is the story due
        // next.
        ProfileModel::current().setStory(levels.getStoryNo(world + 1, 1) - 1);
        run->play(2);
        startOn(5);
        closeAll();
        ASSERT_EQ(MapScreen::shownMap()->mapNo(), world);

        if (isReleased)
            release(last + 40);
        else
            tablet.winLevel(last);
        run->suspend(DAY);
        // Neither visit may use up the introduction, which the count of one below confirms.
        for (int times = 0; times < 2; ++times) {
            LiveOpsModel& events = LiveOpsModel::current();
            events.openEvent(events.getActiveOpsByType(LiveOpVO::TYPE_REGULAR)[0]->event_id);
            run->play(6);
            ASSERT_EQ(GameRun::screenName(), ScreensMap::LIVE_OP_MAP_SCREEN);
            ASSERT_TRUE(run->tap("closeButton"));
            run->play(2);
        }
        EXPECT_EQ(std::ranges::count(closeAll(), OpenPanelEvent::STORY_PANEL.name), 1);
        EXPECT_EQ(MapScreen::shownMap()->mapNo(), world + 1);
    }
}

TEST_F(AbsenceTest, an_event_that_ends_while_its_map_is_loading_shows_its_end_there)
{
    startOn(5);
    closeAll();
    LiveOpsModel::current().openEvent(LiveOpsModel::current().getActiveOpsByType(LiveOpVO::TYPE_REGULAR)[0]->event_id);
    // No time is played between opening the event and this line, so its map cannot have finished
    // loading.
    run->suspend(9 * DAY);
    run->play(10);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name));
}

/// A player may have joined an event without seeing its introduction, because another panel was open.
TEST_F(AbsenceTest, only_events_that_were_introduced_and_ended_recently_show_their_end)
{
    const auto areAllJoined = [] {
        const auto events = LiveOpsModel::current().getActiveOpsByType();
        return std::ranges::all_of(events, [](const Ref<LiveOpVO>& event) { return event->optin; });
    };
    // Without an introduction there is no farewell after a week. With one there is exactly one
    // after a week and none after seven weeks, when the end is too long ago.
    const struct {
        bool hasHeard;
        int64_t away;
        int farewells;
    } cases[] = {{false, WEEK, 0}, {true, WEEK, 1}, {true, 7 * WEEK, 0}};
    for (const auto& [hasHeard, away, farewells] : cases) {
        SCOPED_TRACE(std::to_string(hasHeard) + ", " + std::to_string(away / DAY) + " days");
        startOn(3); // the merchant is there, and a training event begins
        run->play(4);
        ASSERT_TRUE(areAllJoined());
        // Closing the panels one after another lets each event introduce itself. Otherwise the
        // first panel is left open and the game is restarted over it.
        if (hasHeard)
            closeAll();
        startAfter(away);
        const Panels seen = closeAll();
        for (const std::string_view farewell :
             {OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name, OpenPanelEvent::MAP_MERCHANT_FAIL.name})
            EXPECT_EQ(std::ranges::count(seen, farewell), farewells) << farewell;
        EXPECT_EQ(std::ranges::count(seen, OpenPanelEvent::MAP_MERCHANT_PANEL.name), 1) << "the next merchant has come";
    }
}

TEST_F(AbsenceTest, an_event_that_was_not_introduced_does_not_show_its_end_on_the_open_map)
{
    for (const char* network : {"network on", "network silent", "network off"}) {
        SCOPED_TRACE(network);
        startOn(3);
        run->play(4); // the events are joined, but only the first panel has opened
        GameRun::command(network);
        run->suspend(WEEK);
        Panels seen = closeAll();
        GameRun::command("network on");
        // Panels that could not open without the server may follow now. Both lists are joined, so
        // a late farewell counts, and the merchant must appear once in all.
        run->play(20);
        std::ranges::copy(closeAll(), std::back_inserter(seen));
        for (const std::string_view farewell :
             {OpenPanelEvent::LIVE_OPS_EVENT_FAIL_PANEL.name, OpenPanelEvent::MAP_MERCHANT_FAIL.name})
            EXPECT_EQ(std::ranges::count(seen, farewell), 0) << farewell;
        EXPECT_EQ(std::ranges::count(seen, OpenPanelEvent::MAP_MERCHANT_PANEL.name), 1) << "the next merchant has come";
    }
}

/// When the player leaves, the start panel of the event's first level is open, or the level itself.
TEST_F(AbsenceTest, event_levels_that_were_won_elsewhere_are_not_offered)
{
    const OtherDevice tablet{server};
    for (const bool isInLevel : {false, true})
        for (const bool isFinished : {false, true}) {
            SCOPED_TRACE(std::to_string(isInLevel) + std::to_string(isFinished));
            startOn(5);
            closeAll();
            LiveOpsModel& events = LiveOpsModel::current();
            const LiveOpVO& event = *events.getActiveOpsByType(LiveOpVO::TYPE_REGULAR)[0];
            // The open first level has been won elsewhere in both variants. The id is kept, as the
            // event is looked up again after the return.
            const int id = event.event_id, won = isFinished ? event.levelCount() : 2;
            events.openEvent(id);
            run->play(6);
            ASSERT_TRUE(events.generateCurrentLevel());
            Context::dispatcher().send(OpenPanelEvent::LIVE_OPS_LEVEL_START_PANEL);
            run->play(1);
            if (isInLevel)
                tapPlay(*this);
            run->play(6);
            tablet.winEventLevels(id, won);
            // The tablet has shown the end already, so the phone goes back to the main map without
            // a panel.
            if (isFinished)
                tablet.reportEventEndSeen(id);
            run->suspend(MINUTE);
            // The player still finishes the level that was open, although it was won elsewhere.
            // The comparison of coins at the end shows that phone and server agree afterwards.
            if (isInLevel)
                ASSERT_TRUE(player.winLevel());
            run->play(10);
            EXPECT_EQ(openPanels(), Panels());
            EXPECT_EQ(GameRun::screenName(), isFinished ? ScreensMap::MAP_SCREEN : ScreensMap::LIVE_OP_MAP_SCREEN);
            EXPECT_EQ(events.getOpByEventId(id)->maxCompletedLevel(), won);
            EXPECT_EQ(UserModel::current().coins(), storedRecord()["userData"]["coins"].integer());
        }
}

/// The server announces the new version at each return.
TEST_F(AbsenceTest, a_new_version_is_shown_once_after_all_panels_are_closed)
{
    startOn(2);
    closeAll();
    server.changeGameStartResponses(
        Value::record({{"revisions", Value::record({{"minRequiredVersion", ""}, {"recommendedVersion", "v99.0.0"}})}}));
    openNextLevelPanel();
    run->play(1);
    PanelRecorder recorder;
    recorder.watch();
    // Three returns bring three announcements while the start panel is open. They must lead to one
    // alert, not to three.
    for (int times = 0; times < 3; ++times) {
        run->suspend(HOUR);
        run->play(5);
    }
    EXPECT_EQ(recorder.opened, Panels());
    closeAll();
    EXPECT_EQ(recorder.coveringPanels, Panels());
    EXPECT_EQ(std::ranges::count(recorder.opened, OpenAlertEvent::UPDATE_APP_ALERT.name), 1);
}

TEST_F(AbsenceTest, a_slow_sign_in_keeps_a_start_panel_open)
{
    // Logs the previous player out first, and names the next one to the simulated network before
    // the login asks for it.
    const auto signIn = [this](const char* who) {
        if (CallsMap::isFacebookAuthenticated())
            CallsMap::current().logoutUser();
        run->play(0.3);
        run->command(std::string("login as ") + who);
        CallsMap::current().loginUser();
    };
    for (const char* who : {"mara", "ada"}) { // the device knows both players afterwards
        signIn(who);
        run->play(8);
        for (int level = 1; level <= WON_LEVELS; ++level)
            UserModel::current().saveUserScore(GameModel::END_SUCCESS, {.levelNo = level, .score = 500, .stars = 1});
        run->play(2);
    }
    startOn(2);
    closeAll();
    run->command("network slow 3");
    run->suspend(HOUR);
    signIn("mara");
    // The times are tuned so that the start panel opens while the sign-in is still being
    // completed. Changing the delay of the network means changing them, too.
    run->play(3.4);
    PopUpManager::current().closeAllPanels();
    run->play(0.4);
    openNextLevelPanel();
    PanelRecorder recorder;
    recorder.watch();
    run->play(10);
    EXPECT_EQ(GameRun::userId(), "mara");
    EXPECT_EQ(recorder.screens, std::vector<std::string>());
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::LEVEL_START_PANEL.name));
}

/// The merchant's assets are packaged with the game, but were not loaded with the open map.
TEST_F(AbsenceTest, a_merchant_who_comes_during_the_absence_is_shown)
{
    startOn(2);
    closeAll();
    startOn(0); // the merchant is not there
    closeAll();
    ASSERT_FALSE(MapMerchantModel::current().isActivated());
    // Two days after Sunday is Tuesday, when the merchant is there.
    run->suspend(2 * DAY);
    run->play(3);
    // Other panels may come first. The condition is checked before closing, so the merchant's own
    // panel stays open.
    for (int others = 0; others < 5 && !EventsMap::isPanelOpen(OpenPanelEvent::MAP_MERCHANT_PANEL.name); ++others) {
        PopUpManager::current().closeAllPanels();
        run->play(2);
    }
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenPanelEvent::MAP_MERCHANT_PANEL.name));
    EXPECT_TRUE(AssetsManager::current().areLoaded(AssetsMap::getMerchantAssets()));
    EXPECT_TRUE(run->tap("Continue"));
    run->play(5);
    // The gift must lie on the level that the model names, as the first child of its view. at()
    // throws if the map has no such level.
    const auto parcel = MapMerchantModel::current().getGiftLevel(1);
    EXPECT_TRUE(dynamic_cast<const MerchantGift*>(MapScreen::shownMap()->levels().at(parcel)->childAt(0)));
}

/// Other panels are due on this day, too.
TEST_F(AbsenceTest, no_panel_covers_falling_parcels)
{
    startOn(3); // a training event begins, too
    for (int others = 0; others < 20 && !EventsMap::isPanelOpen(OpenPanelEvent::MAP_MERCHANT_PANEL.name); ++others) {
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
    ASSERT_TRUE(run->tap("Continue"));
    // Checks sixteen moments, 0.1 seconds apart, from the tap itself to 1.5 seconds after it.
    for (int moment = 0; moment < 16; ++moment, run->play(0.1))
        EXPECT_EQ(PopUpManager::current().panelsNo(), 0) << moment;
}

struct FestivalTest : AbsenceTest {
    FestivalTest() : AbsenceTest(optionsWithEvent("festival2")) {}
    // Each name is followed by a space, so the number of spaces is the number of joined events.
    static std::string joined()
    {
        std::string names;
        for (const auto& event : LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_REGULAR))
            names += event->optin ? event->localeName() + " " : "";
        return names;
    }
};

/// The texts arrive with new game data.
TEST_F(FestivalTest, an_event_begins_only_when_its_texts_are_there)
{
    // The copy loses one title in every language, while `texts` stays complete for the second
    // release.
    const Value texts = shippedTables()["LOCALES"], yesterday = texts.copy();
    for (const Value& language : yesterday.items())
        language["keys"].remove("panel_start_liveop_event_title_festival2");
    server.releaseGameData(Value::record({{"LOCALES", yesterday}}));
    startOn(0);
    closeAll();
    EXPECT_EQ(joined(), "");
    server.releaseGameData(Value::record({{"LOCALES", texts}}));
    run->suspend(DAY);
    const Panels seen = closeAll();
    EXPECT_EQ(joined(), "festival2 ");
    EXPECT_EQ(std::ranges::count(seen, OpenPanelEvent::LIVE_OPS_EVENT_START_PANEL.name), 1);
}

TEST_F(FestivalTest, only_one_of_two_simultaneous_festivals_is_joined)
{
    startOn(5);
    closeAll();
    const std::string first = joined();
    EXPECT_EQ(std::ranges::count(first, ' '), 1) << first;
    // A restart must keep the choice and not join the other festival as well.
    startAfter(HOUR);
    closeAll();
    EXPECT_EQ(joined(), first);
}

// Derived from GameTest directly, so the player begins without the 30 won levels.
struct FirstDaysTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    FirstDaysTest() : GameTest(optionsWithEvent("training")) {}
    static bool hasJoined()
    {
        const auto events = LiveOpsModel::current().getOpsByType(LiveOpVO::TYPE_TRAINING);
        return !events.empty() && events.front()->optin;
    }
};

TEST_F(FirstDaysTest, events_are_joined_after_the_first_session)
{
    ASSERT_TRUE(player.openLevel(1));
    ASSERT_TRUE(player.winLevel());
    run->play(10);
    EXPECT_FALSE(hasJoined()) << "not in the first session";
    run->suspend(HOUR);
    run->play(10);
    EXPECT_TRUE(hasJoined());
}

/// The map was opened before the first victory, and its offers come before it is replaced.
TEST_F(FirstDaysTest, the_daily_bonus_opens_after_a_newcomer_has_won_levels_on_the_tablet)
{
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    run->play(6);
    for (int level = 1; level <= DailyBonusModel::MIN_LEVEL; ++level)
        OtherDevice{server}.winLevel(level);
    run->suspend(HOUR);
    // The predicate also plays its part: it closes all other panels until the daily bonus opens.
    EXPECT_TRUE(player.playUntil([] {
        const bool isOpen = EventsMap::isPanelOpen(OpenPanelEvent::DAILY_BONUS_PANEL.name);
        if (!isOpen)
            PopUpManager::current().closeAllPanels();
        return isOpen;
    }));
}

INSTANTIATE_TEST_SUITE_P(Places, AbsencePlacesTest, testing::ValuesIn(ABSENCE_CASES),
                         [](const auto& place) { return place.param.name; });

} // namespace
