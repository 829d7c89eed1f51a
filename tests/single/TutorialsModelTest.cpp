/*
 * Plays tutorials in a running game and checks when they open, wait, return or count as completed.
 * Most tests load a small tutorial table into TutorialsModel, send a trigger through the
 * dispatcher, play for a while, and then ask the model for the open id or the display tree for its
 * panel. The order of setup matters: progress is saved before a level is opened, and many tests
 * load an empty table first so that no other tutorial opens on the way. The game only advances
 * while a helper or test plays it, so the seconds between two checks are part of what is tested.
 */
#include "model/TutorialsModel.h"

#include "LevelPlayer.h"
#include "PanelFaults.h"
#include "Progress.h"
#include "RandomPlayer.h"
#include "codec/Json.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/ScreenEvent.h"
#include "events/TutorialEvent.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/TutorialStep.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "systems/board/BoardConfig.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/bars/HelperView.h"
#include "view/bars/HelpersBar.h"
#include "view/game/Board.h"
#include "view/game/BoardTaps.h"
#include "view/game/BoardTutorials.h"
#include "view/map/Map.h"
#include "view/map/MapFlow.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"
#include "view/screens/WorldsScreen.h"

#include <fstream>
#include <set>

namespace {

/// Tutorials for these tests. They point at nothing, so that they can open on any screen.
constexpr const char* TEST_TUTORIALS[] = {"any1", "any2", "any3"};
// The steps are registered while the program's globals are initialized, before a test runs. Their
// isDue accepts any situation, so a test with these ids depends on the trigger, the seen tutorials
// and the queue, not on what is on the screen.
const TutorialStep::Registration testTutorials = [] {
    std::vector<TutorialStep> steps;
    for (const char* id : TEST_TUTORIALS)
        steps.push_back({.id = id,
                         .isDue = [] { return true; },
                         .prepare = [](TutorialVO& step) { step.text = "tutorial_finish_map_11"; }});
    return TutorialStep::Registration(std::span<const TutorialStep>(steps));
}();

// Shared tools of the tests. The static helpers act on the current models and the event
// dispatcher, and the others also advance the game, so a caller has to expect that animations and
// waiting tutorials have moved on after them.
struct TutorialsModelTest : GameTest {
    // The flag is set in the constructor because googletest calls SetUp() only after the fixture
    // is constructed.
    TutorialsModelTest() { showsTutorials = true; }

    // The lambda reads run at each call instead of keeping the game itself. At construction there
    // may be no game yet, and some tests start another one halfway.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    // The tutorials of the game's content, which stay the source for openTutorial() and
    // openTutorialId() no matter which table a test has loaded into the model.
    static Value contentTutorials() { return LoadController::current().gameData()["TUTORIALS"]; }
    /// Replaces all tutorials by these, none of which was seen yet.
    static void replaceTutorials(const Value& entries) { TutorialsModel::current().loadTutorials(entries); }
    // The result of the parser is dereferenced without a check, so a table in a test must be valid
    // JSON.
    static void replaceTutorials(const char* entries) { replaceTutorials(*Json::read(entries)); }
    void sendTrigger(const std::string& trigger, const Value& value = {}, std::function<void()> callBack = {})
    {
        // The callback is moved into the event. Tests that count its calls pass a lambda that
        // refers to a local counter, which must outlive the game's use of it.
        Context::dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL,
                                   {.trigger = trigger, .triggerValue = value, .callBack = std::move(callBack)});
        // Half a second lets the tutorial open before the caller looks. It also counts as time in
        // which the tutorial was shown, which matters for tests about reading.
        run->play(0.5);
    }
    /// Opens this tutorial of the built content without waiting for its trigger. All others are removed.
    void openTutorial(const std::string& id)
    {
        // The table is reduced to a single entry so that no tutorial can follow when this one
        // closes. If the content has no such id, the previous table stays loaded.
        for (const Value& entry : contentTutorials().items())
            if (entry["id"] == id)
                replaceTutorials(Value::list({entry}));
        TutorialsModel::showTutorialForEvent({.tutorialId = id});
        run->play(0.5);
    }
    // The id of the open tutorial according to the model, or an empty text if there is none. An id
    // is only found by name if it is one of the test tutorials or occurs in the content; otherwise
    // the result is "another", so that an unexpected tutorial still fails a comparison.
    static std::string openTutorialId()
    {
        for (const char* id : TEST_TUTORIALS)
            if (TutorialsModel::isTutorialDisplayed(id))
                return id;
        for (const Value& entry : contentTutorials().items())
            if (TutorialsModel::isTutorialDisplayed(entry["id"].text()))
                return entry["id"].text();
        return TutorialsModel::isTutorialDisplayed() ? "another" : "";
    }
    // Presses and releases the same finger at one place. The 0.02 seconds between are a little
    // longer than a frame at 60 frames per second. One call takes 0.35 seconds, so six taps in a
    // row take 2.1 seconds of play.
    void tap(Point place)
    {
        Touches::current().begin(1, place);
        run->play(0.02);
        Touches::current().end(1, place);
        run->play(0.33); // a tap that comes sooner would be ignored
    }
    // Saves a victory with one star for each level from 1 to this number; win(3) saves levels 1, 2
    // and 3. The flag of the first run is cleared even if the number is zero.
    static void win(int levels)
    {
        for (int level = 1; level <= levels; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
        SetupMap::FIRST_RUN = false;
    }
    /// Adds the items of the level's first chests.
    static void addItems(int level, size_t chests)
    {
        // Takes only the first item of each chest and credits it to the level's number, which is
        // passed as text. The level must have at least as many chests as the caller asks for.
        for (size_t i = 0; i < chests; ++i)
            ItemsModel::current().addItem(LevelsModel::current().getLevel(level)->items.at(i).at(0).text(), 1,
                                          std::to_string(level));
    }
    /// Closes the open tutorial as if it was read.
    void closeAsRead()
    {
        // The order matters: a close without this event before it leaves a tutorial unread if it
        // was open only briefly, and then it may open again. The close event names no id, so it is
        // meant for whichever tutorial is open.
        Context::dispatcher().send(TutorialEvent::TUTORIAL_READ);
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    }
    void resizeWindow(int width, int height)
    {
        Window::current().resize(width, height);
        run->play(0.5);
    }
    // The first tutorial panel that is fully opaque, or null. A panel that is still fading does
    // not count, so this can be null while openTutorialId() already names a tutorial. The display
    // tree owns the panel; look it up again after playing, because closing or resizing can replace
    // it.
    static const TutorialPanel* panel()
    {
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* found = dynamic_cast<const TutorialPanel*>(child.get()); found && found->alpha() == 1)
                return found;
        return nullptr;
    }
};

TEST_F(TutorialsModelTest, a_trigger_opens_the_first_matching_tutorial)
{
    // Two entries share the trigger returnToMap with 2. The first is marked as completed below, so
    // the second must be chosen. The three entries for gameReady do match their trigger, but their
    // steps do not fit the situation and must stay closed.
    const char* const TABLE = R"([
        {"id": "poi1_meet", "trigger": ["returnToMap", 2], "persistency": true},
        {"id": "any1", "trigger": ["returnToMap", 2]},
        {"id": "level3_0_advance", "trigger": ["gameReady", 3]},
        {"id": "any2", "trigger": ["levelStartPanel", 0]},
        {"id": "level9_0_fullScreen", "trigger": ["gameReady", 9]},
        {"id": "level2_2_play", "trigger": ["gameReady", 10]},
        {"id": "any3", "trigger": ["foundAllAvailableItems"]}])";
    // Values are compared by content, not by type: the number 2 and the text "2" both open any1,
    // while "2_i" and a missing value do not. In the same way an empty text matches the 0 of
    // levelStartPanel. An entry without a value opens only if the trigger has none either, so even
    // 0 is refused.
    const struct {
        const char* trigger;
        Value value;
        const char* shown;
    } cases[] = {{"returnToMap", 2, "any1"},
                 {"returnToMap", "2", "any1"},
                 {"returnToMap", "2_i", ""},
                 {"returnToMap", {}, ""},
                 {"gameReady", 2, ""},
                 {"gameReady", 3, ""},  // not in a level
                 {"gameReady", 9, ""},  // in a browser only
                 {"gameReady", 10, ""}, // its panel is not open
                 {"levelStartPanel", "", "any2"},
                 {"foundAllAvailableItems", {}, "any3"},
                 {"foundAllAvailableItems", 0, ""}};
    for (const auto& [trigger, value, expected] : cases) {
        // Loading the table again makes its tutorials unseen, which the second case needs because
        // it expects any1 once more. The completed tutorials have to be set after that, or they
        // would be forgotten.
        replaceTutorials(TABLE);
        TutorialsModel::current().loadCompletedTutorials(Value::record({{"poi1_meet", true}}));
        sendTrigger(trigger, value);
        EXPECT_EQ(openTutorialId(), expected) << trigger << " " << value.text();
        // Also runs in the cases where nothing has opened, so closing without an open tutorial has
        // to be harmless here.
        closeAsRead();
        sendTrigger(trigger, value);
        EXPECT_EQ(openTutorialId(), "") << "a tutorial opens only once";
    }
}

TEST_F(TutorialsModelTest, callbacks_run_after_the_last_tutorial_has_closed)
{
    // The expected course is: any1 opens and any2 waits; any1 closes and any3 follows at once,
    // ahead of any2; a second later one callback has run; any3 closes and any2 opens. A tutorial
    // that follows another one thus goes before one that was triggered earlier.
    replaceTutorials(R"([{"id": "any1", "trigger": ["a"]}, {"id": "any2", "trigger": ["b"]},
              {"id": "any3", "trigger": ["tutorialClosed", "any1"]}])");
    int ends = 0;
    const auto count = [&ends] { ++ends; };
    sendTrigger("a", {}, count);
    sendTrigger("b", {}, count); // has to wait while the other one is open
    EXPECT_EQ(openTutorialId(), "any1");
    // A close event with the id of a tutorial that is only waiting must not close the one that is
    // open.
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = "any2"});
    EXPECT_EQ(openTutorialId(), "any1");
    EXPECT_EQ(ends, 0);
    resizeWindow(960, 540);
    EXPECT_EQ(openTutorialId(), "any1");
    EXPECT_EQ(ends, 0) << "its panel was only replaced";
    closeAsRead();
    EXPECT_EQ(openTutorialId(), "any3") << "the tutorial that follows opens at once";
    run->play(1);
    EXPECT_EQ(ends, 1);
    closeAsRead();
    run->play(1);
    EXPECT_EQ(openTutorialId(), "any2") << "the tutorial that had to wait opens now";
    run.reset(); // ends the game while a tutorial is open
}

/// An alert opens in the moment after the player has matched the highlighted tiles.
TEST_F(TutorialsModelTest, a_tutorial_that_was_followed_does_not_return_after_an_alert)
{
    replaceTutorials(R"([{"id": "any1", "trigger": ["a"]}])");
    run->loadPanelAssets();
    int ends = 0;
    sendTrigger("a", {}, [&ends] { ++ends; });
    Context::dispatcher().send(OpenAlertEvent::MESSAGE_ALERT);
    run->play(1);
    // The tutorial is read and closed while the alert is still open. If it were kept for its
    // return after the alert, it would open again once the alert closes. The counter must end at
    // 1: the callback may neither get lost nor run twice.
    Context::dispatcher().send(TutorialEvent::TUTORIAL_READ);
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.tutorialId = "any1"});
    EventsMap::close(OpenAlertEvent::MESSAGE_ALERT.name);
    run->play(1);
    EXPECT_EQ(openTutorialId(), "");
    EXPECT_EQ(ends, 1);
}

TEST_F(TutorialsModelTest, a_waiting_tutorial_is_dropped_when_its_panel_or_screen_is_closed)
{
    // any1 opens and level2_2_play has to wait behind it. The latter points at the start panel, so
    // it depends on a panel that is closed before its turn comes.
    replaceTutorials(R"([{"id": "any1", "trigger": ["a"]}, {"id": "level2_2_play", "trigger": ["b"]},
              {"id": "any2", "trigger": ["c"]}])");
    run->loadPanelAssets();
    EventsMap::current().open(OpenPanelEvent::LEVEL_START_PANEL.name);
    run->play(1);
    sendTrigger("a");
    sendTrigger("b");
    // The panels close first and the open tutorial afterwards. In the other order the waiting
    // tutorial could still open rightly, since its panel would be there.
    PopUpManager::current().closeAllPanels();
    closeAsRead();
    run->play(1);
    EXPECT_EQ(openTutorialId(), "") << "the button that it points at is no longer there";

    replaceTutorials(R"([{"id": "any1", "trigger": ["a"]}, {"id": "any2", "trigger": ["c"]}])");
    sendTrigger("a");
    sendTrigger("c");
    // any2 points at nothing and could open on any screen, so only the change of the screen can be
    // the reason that it is dropped.
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    closeAsRead();
    run->play(1);
    EXPECT_EQ(openTutorialId(), "") << "another screen is open";
}

TEST_F(TutorialsModelTest, a_tutorial_that_closes_too_early_to_be_read_opens_again)
{
    replaceTutorials(R"([{"id": "level2_1_helper", "trigger": ["a"], "persistency": true}])");
    Progress::winLevelsUpTo(20);
    ASSERT_TRUE(player.openLevel(7));
    // The amount before the tutorial, against which both the unread and the read case are
    // compared.
    const int amount = HelpersModel::current().getAmount("magnifyingGlass");
    // Each round shows the tutorial for about half a second and closes it without TUTORIAL_READ.
    // It must neither give its reward nor count as seen, so the same trigger works three times
    // without loading the table again.
    for (int i = 0; i < 3; ++i) {
        sendTrigger("a");
        EXPECT_EQ(openTutorialId(), "level2_1_helper");
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        run->play(1);
    }
    EXPECT_EQ(HelpersModel::current().getAmount("magnifyingGlass"), amount) << "an unread tutorial gives no boosters";
    sendTrigger("a");
    // With the half second of sendTrigger() the tutorial is open for about 6.5 seconds. That is
    // enough to count as read, although no TUTORIAL_READ is sent.
    run->play(6);
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    run->play(1);
    EXPECT_GT(HelpersModel::current().getAmount("magnifyingGlass"), amount);
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "");
}

TEST_F(TutorialsModelTest, a_tutorial_closes_with_the_panel_that_it_points_at)
{
    const struct {
        const char* step;
        std::string_view panel;
    } cases[] = {{"level2_2_play", OpenPanelEvent::LEVEL_START_PANEL.name},
                 {"level2_4_prize", OpenPanelEvent::CHESTS_PANEL.name},
                 {"level2_5_advance", OpenPanelEvent::CHESTS_PANEL.name},
                 {"poi1_start", OpenPanelEvent::POI_START_PANEL.name},
                 {"poi2_start", OpenPanelEvent::POI_START_PANEL.name},
                 {"poi3_start", OpenPanelEvent::POI_START_PANEL.name},
                 {"pois_find_items", OpenPanelEvent::POI_UNLOCK_PANEL.name}};
    Progress::winLevelsUpTo(12);
    run->loadPanelAssets();
    for (const auto& [step, name] : cases) {
        // With an empty table the panel cannot open a tutorial by itself. openTutorial() then
        // loads just the one that belongs to this case.
        replaceTutorials("[]");
        EventsMap::current().open(name);
        run->play(1);
        openTutorial(step);
        EXPECT_EQ(openTutorialId(), step);
        PopUpManager::current().closeAllPanels();
        // The short time checks that the tutorial goes together with its panel. The longer pause
        // after the check lets everything close, because the next case may open the same panel
        // again.
        run->play(0.2);
        EXPECT_EQ(openTutorialId(), "") << step;
        run->play(1);
    }
}

/// A quick player taps the new world while the loading curtain is still opening. Then the world's story opens, behind
/// another curtain.
TEST_F(TutorialsModelTest, no_tutorial_points_at_a_new_world_that_was_already_tapped)
{
    const char* const TABLE = R"([{"id": "finish_map_12", "trigger": ["b"], "persistency": true},
                                  {"id": "select_map_2", "trigger": ["selectMap"], "type": "forcedClick"}])";
    Progress::winLevelsUpTo(100);
    for (const bool isQuick : {false, true}) {
        replaceTutorials(TABLE);
        // Marks the first tutorial as completed before the screen opens. Its own trigger "b" is
        // not sent in this test, while selectMap has to come from the game itself.
        TutorialsModel::current().loadCompletedTutorials(Value::record({{"finish_map_12", true}}));
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::WORLDS_SCREEN});
        // Waits until the screen can name the place of the new world. Before that there is nothing
        // to point at, and a tap would not be the quick tap that is meant here.
        ASSERT_TRUE(player.playUntil([] { return !WorldsScreen::getCurrentMapAsTutorialBubble().empty(); }));
        if (isQuick)
            Map::openWorld(2);
        // Sixty steps of 0.1 seconds are six seconds. The quick player is checked after each step,
        // so that even a tutorial that appears only briefly is noticed; for the other player only
        // the end counts.
        for (int i = 0; i < 60; ++i) {
            run->play(0.1);
            ASSERT_FALSE(isQuick && TutorialsModel::isTutorialDisplayed()) << i;
        }
        EXPECT_EQ(openTutorialId(), isQuick ? "" : "select_map_2");
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    }
}

TEST_F(TutorialsModelTest, the_tutorial_about_medium_difficulty_opens_only_if_its_chest_is_next)
{
    for (int level = 1; level <= 12; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    run->loadPanelAssets();
    // Only the state that is handed to the panel differs between the rounds. The table is loaded
    // anew each time, so the last round cannot succeed merely because the tutorial was already
    // seen in the round before.
    for (const auto& [state, expected] : {std::pair("easy", ""), {"medium", "level_passed_start"}, {"allFound", ""}}) {
        replaceTutorials(R"([{"id": "level_passed_start", "trigger": ["levelStartPanel", "passed"]}])");
        EventsMap::current().open(OpenPanelEvent::LEVEL_START_PANEL.name, state);
        run->play(1);
        EXPECT_EQ(openTutorialId(), expected) << state;
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

/// Between two tutorials neither the bright game nor two dark backgrounds may be visible.
TEST_F(TutorialsModelTest, connected_tutorials_replace_each_other_within_a_frame)
{
    // Counts panels that can be seen at all, even if they are partly transparent. panel() would
    // not do here, because it skips those that are fading.
    const auto seenPanels = [] {
        return std::ranges::count_if(PopUpManager::current().displayRoot().children(), [](const auto& child) {
            return dynamic_cast<const TutorialPanel*>(child.get()) && child->isVisible() && child->alpha() > 0;
        });
    };
    constexpr const char *FIRST = "finish_map_11", *SECOND = "finish_map_12";
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(4);
    replaceTutorials(Value::list(
        {Value::record({{"id", FIRST}}), Value::record({{"id", SECOND}, {"trigger", Value::list({"", FIRST})}})}));
    // The second tutorial is opened by the callback of the first one, by its id. So the change
    // from one to the other depends on when the model runs that callback.
    TutorialsModel::showTutorialForEvent(
        {.tutorialId = FIRST, .callBack = [] { TutorialsModel::showTutorialForEvent({.tutorialId = SECOND}); }});
    run->play(0.5);
    ASSERT_EQ(openTutorialId(), FIRST);
    closeAsRead();
    // The count is taken before each frame is played, so the first look comes right after the
    // close event, with no time in between. Thirty frames cover half a second, in which a late
    // fade of either panel would show up as 0 or 2.
    for (int frame = 0; frame < 30; ++frame) {
        EXPECT_EQ(seenPanels(), 1) << "frame " << frame;
        run->play(1 / 60.);
    }
    EXPECT_EQ(openTutorialId(), SECOND);
}

/// The first free pair is golden here. The level ends when it is taken.
TEST_F(TutorialsModelTest, the_first_tutorial_shows_no_golden_pair_and_no_other_follows_after_the_victory)
{
    replaceTutorials(R"([{"id": "level1_1_match", "trigger": ["a"]},
              {"id": "level1_2_match", "trigger": ["tutorialClosed", "level1_1_match"], "invisibleBubble": true}])");
    Random::current().seed(1); // in some deals no other pair has equal symbols
    ASSERT_TRUE(player.openLevel(1));
    Board& board = *player.board();
    for (const Ref<Tile>& tile : board.allTiles())
        if (tile->isGolden())
            tile->setTask(ITile::Task::NONE);
    // The gold is taken from the tiles that were dealt as golden and given to the first selectable
    // pair. This is the pair that a search for any free pair would find first, so the tutorial has
    // to pass it over on purpose.
    const auto gold = board.boardUtils().getSelectablePairs().front();
    for (ITile* tile : gold)
        tile->setTask(ITile::Task::GOLD);

    sendTrigger("a");
    ASSERT_TRUE(panel());
    // Finds the tiles behind the highlights: the centre of each bubble is converted from the stage
    // to the board, and the tile at that place is looked up.
    std::vector<const Tile*> highlighted;
    for (const BubbleVO& place : panel()->initObj.as<TutorialInit>().step.bubbles)
        highlighted.push_back(board.tileAt(board.fromGlobal(place.bounds.center())));
    ASSERT_EQ(highlighted.size(), 2u);
    EXPECT_EQ(highlighted.front()->symbol(), highlighted.back()->symbol());
    EXPECT_FALSE(highlighted.front()->isGolden());

    // The player ignores the highlighted pair and takes the golden one, which wins the level while
    // the tutorial is still open.
    for (ITile* tile : gold)
        player.tap(static_cast<const Tile&>(*tile));
    EXPECT_TRUE(GameModel::current().checkTaskDone());
    // Looks for five seconds. The first three looks, up to 0.3 seconds after the victory, allow
    // the open tutorial to go away. From the fourth on none may be displayed, not even the one
    // that follows when level1_1_match closes.
    for (int i = 0; i < 50; ++i) {
        run->play(0.1);
        EXPECT_FALSE(i > 2 && TutorialsModel::isTutorialDisplayed());
    }
}

TEST_F(TutorialsModelTest, no_tutorial_about_golden_tiles_opens_after_they_were_taken)
{
    replaceTutorials(
        R"([{"id": "level1_goldenTiles", "type": "forcedClick", "trigger": ["meetTask", "collectGold_1"]}])");
    ASSERT_TRUE(player.openLevel(1));
    std::vector<std::vector<Tile*>> golden;
    // Follows the solution until the board offers golden tiles for a tutorial. The condition also
    // ends the search if no further move is possible; the list is then still empty and the next
    // assertion fails.
    ASSERT_TRUE(player.playUntil([&] {
        golden = LevelPlayer::board()->tutorials().getTilesForTutorial(TaskVO::COLLECT_GOLDEN_TASK);
        return !golden.empty() || !player.followSolution();
    }));
    ASSERT_FALSE(golden.empty());
    for (const Tile* tile : golden.front()) {
        player.tap(*tile);
        run->play(0.3);
    }
    EXPECT_TRUE(GameModel::current().isWon());
    run->play(2);
    EXPECT_EQ(openTutorialId(), "");
}

TEST_F(TutorialsModelTest, the_text_covers_no_free_tile)
{
    UserModel::current().setLocale("de"); // the language with the longest texts
    // Narrow, wide and nearly square windows. Only the first one has a height of 960, so the check
    // of the time display at the end of the loop runs for that size alone.
    for (const auto& [width, height] :
         {std::pair(540, 960), {960, 540}, {768, 1024}, {1024, 768}, {1080, 900}, {600, 540}, {540, 540}}) {
        // The size is set before the level is opened, so that the board is laid out for it from
        // the start.
        resizeWindow(width, height);
        ASSERT_TRUE(player.openLevel(1));
        replaceTutorials(
            R"([{"id": "level1_2_match", "type": "forcedClick", "trigger": ["a"], "invisibleBubble": true}])");
        sendTrigger("a");
        run->play(0.5);
        ASSERT_TRUE(panel()) << width << "x" << height;
        const DisplayObject& view = *panel()->childByName("tutorialMessage");
        EXPECT_EQ(PanelFaults::find(dynamic_cast<const Container&>(view)), std::vector<std::string>());
        const Rect message = view.bounds(Context::stage());
        std::vector<Tile*> free;
        for (const Ref<Tile>& tile : LevelPlayer::board()->allTiles())
            if (tile->selectable())
                free.push_back(tile.get());
        // The text may overlap a free tile by less than a fifth of the tile's height. For a tile
        // 100 high, an overlap of 19 is accepted and one of 20 is not. The width of the overlap
        // does not matter.
        for (const Rect& tile : LevelPlayer::board()->tutorials().getTutorialBubblesForTiles(free))
            EXPECT_LT(intersect(message, tile).height, tile.height / 5) << width << "x" << height;
        if (height == 960) // there is room below the tiles
            EXPECT_TRUE(intersect(message, LevelPlayer::gameScreen().getTutorialBubblesForTimeLeft().bounds).isEmpty());
        closeAsRead();
        run->play(1);
    }
}

TEST_F(TutorialsModelTest, the_highlight_of_the_next_level_cuts_through_no_button)
{
    replaceTutorials("[]");
    Progress::winLevelsUpTo(1);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    run->play(4);
    for (const auto& [width, height] : {std::pair(540, 960), {960, 540}, {768, 1024}, {1024, 768}, {540, 1170}}) {
        resizeWindow(width, height);
        // The buttons are collected before the tutorial opens, while they can still be tapped, and
        // again for each size. At least three are required, because with an empty list the loop
        // below would check nothing.
        const std::vector<Button*> buttons = RandomPlayer::tappableButtons();
        ASSERT_GE(buttons.size(), 3u);
        openTutorial("level2_1_advance");
        ASSERT_TRUE(panel()) << width << "x" << height;
        const Rect light = panel()->initObj.as<TutorialInit>().step.bubbles.front().bounds;
        for (const Button* button : buttons) {
            // the bounds include the button's badge, which may be hidden and reach beyond the screen
            const Rect place = intersect(button->bounds(Context::stage()), AlignUtil::stageRect()),
                       highlighted = intersect(light, place);
            // A button may lie outside the light or be lit over its whole height, with a tolerance
            // of 1 for rounding. For a button 60 high, the lit part must be empty or higher than
            // 59; a light that ends halfway through it fails.
            EXPECT_TRUE(highlighted.isEmpty() || highlighted.height > place.height - 1)
                << button->name << " on " << width << "x" << height;
        }
        closeAsRead();
        run->play(1);
    }
}

TEST_F(TutorialsModelTest, no_notch_covers_the_text)
{
    // The device description has to exist before start(), which runs the game again with it. The
    // stream is a temporary object, so the file is written and closed at the end of this
    // statement.
    std::ofstream(folder.path() + "/device.json") << R"({"model": "iPhone 14"})";
    start();
    // The entry asks for a panel at a height of 10, well within the 54 of the notch, so the text
    // must have been moved down to pass.
    replaceTutorials(R"([{"id": "any1", "trigger": ["a"], "panel": [10, 10], "bubble": [10, 300, 50, 50]}])");
    sendTrigger("a");
    ASSERT_TRUE(panel());
    constexpr double NOTCH_HEIGHT = 54;
    EXPECT_GE(panel()->childByName("tutorialMessage")->y(), NOTCH_HEIGHT);
}

TEST_F(TutorialsModelTest, tutorials_about_throwing_a_bomb_only_follow_if_it_was_taken)
{
    const char* const TABLE = R"([
        {"id": "level_helper_bomb", "trigger": ["a"]},
        {"id": "level1_helper_bomb", "trigger": ["tutorialClosed", "level_helper_bomb"]},
        {"id": "level2_helper_bomb", "trigger": ["tutorialClosed", "level1_helper_bomb"]}])";
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    // Loaded only after the level has opened with an empty table, so that the first of the three
    // opens by the trigger of this test and not earlier.
    replaceTutorials(TABLE);
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "level_helper_bomb");
    // Taps in the corner have no effect on the game, and after some of them the tutorial gives up.
    // Its closing is also the trigger of the next entry, which must not open because no bomb was
    // taken.
    for (int i = 0; i < 6; ++i)
        tap({3, 3});
    run->play(1);
    EXPECT_EQ(openTutorialId(), "") << "the player has refused the bomb";

    replaceTutorials(TABLE);
    // Now the player taps the highlighted place in each step. The trigger is only sent for the
    // first one; the other two must have opened by themselves when the one before closed. The
    // second of play before each tap keeps it from being ignored as too early.
    for (const char* step : {"level_helper_bomb", "level1_helper_bomb", "level2_helper_bomb"}) {
        if (openTutorialId().empty())
            sendTrigger("a");
        EXPECT_EQ(openTutorialId(), step);
        run->play(1);
        ASSERT_TRUE(panel());
        player.tap(panel()->initObj.as<TutorialInit>().step.bubbles.front().bounds.center());
        run->play(1);
    }
    EXPECT_EQ(openTutorialId(), "");
}

TEST_F(TutorialsModelTest, no_other_booster_is_taught_while_a_bomb_is_selected)
{
    Progress::winLevelsUpTo(40);
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    // Taking a pair gives the undo booster something to undo. Without it the tutorial could be
    // refused for a reason that has nothing to do with the bomb.
    ASSERT_TRUE(player.takePair());
    run->play(1);
    replaceTutorials(R"([{"id": "level4_1_undo", "trigger": ["a"]}])");
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "level4_1_undo");
    // Closed after half a second and without being read, so the tutorial may open again. The
    // refusal below therefore comes from the selected bomb and not from having been seen.
    Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
    run->play(1);
    ASSERT_TRUE(HelpersModel::current().useHelper(HelpersModel::BOMB, {.isFree = true}));
    run->play(1);
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "") << "a tap on the undo booster would do nothing";
}

TEST_F(TutorialsModelTest, the_highlighted_booster_can_be_tapped_after_a_sign_in)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    replaceTutorials(R"([{"id": "level2_1_helper", "type": "forcedClick", "trigger": ["a"]}])");
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "level2_1_helper");
    run->play(1);
    // A sign-in loads the completed tutorials while this one is open. The empty record must not
    // break its state: the tap on the highlighted booster still has to close it.
    TutorialsModel::current().loadCompletedTutorials(Value::record());
    ASSERT_TRUE(panel());
    player.tap(panel()->initObj.as<TutorialInit>().step.bubbles.front().bounds.center());
    run->play(1);
    EXPECT_EQ(openTutorialId(), "");
}

TEST_F(TutorialsModelTest, catching_a_flower_completes_its_tutorial)
{
    constexpr int LEVEL = 8;
    Progress::winLevelsUpTo(LEVEL);
    SetupMap::FIRST_RUN = false;
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(LEVEL));
    replaceTutorials(R"([{"id": "level2_3_flowers", "type": "forcedClick", "trigger": ["flowerTimeStart"]}])");
    Context::dispatcher().send(GameEvent::START_FLOWERS_TIME);
    // The trigger of this table comes from the game once the flowers have started. The test waits
    // for the result because a flower has to be on its way before there is something to point at.
    ASSERT_TRUE(player.playUntil([] { return openTutorialId() == "level2_3_flowers"; }));
    run->play(0.4);
    // One tap on the highlighted flower has to close the tutorial and complete it, without
    // TUTORIAL_READ and without the time that reading would take.
    tap(panel()->initObj.as<TutorialInit>().step.bubbles.front().bounds.center());
    EXPECT_EQ(openTutorialId(), "");
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("level2_3_flowers"));
}

TEST_F(TutorialsModelTest, the_tutorial_about_the_shuffle_can_be_tapped_away)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    const char* const TABLE = R"([{"id": "level_helper_shuffle", "type": "forcedClick", "trigger": ["a"]}])";
    // The first round taps beside the booster and the second one on it. Both must close the
    // tutorial, but only the second may use the shuffle.
    for (const bool isWanted : {false, true}) {
        replaceTutorials(TABLE);
        sendTrigger("a");
        ASSERT_TRUE(panel());
        tap({3, 3});
        EXPECT_EQ(openTutorialId(), "level_helper_shuffle") << "such an early tap was meant for the board";
        run->play(1);
        const int uses = GameModel::current().helpersUsed;
        tap(isWanted ? panel()->initObj.as<TutorialInit>().step.bubbles.front().bounds.center() : Point{3, 3});
        EXPECT_EQ(openTutorialId(), "");
        run->play(2);
        // The flag counts as 0 or 1 here: the number of used boosters stays the same after a tap
        // in the corner and grows by exactly one after a tap on the booster.
        EXPECT_EQ(GameModel::current().helpersUsed, uses + isWanted);
    }
}

/// During a shuffle no other booster can be used, and an offer covers the board.
TEST_F(TutorialsModelTest, no_tutorial_points_at_something_that_can_not_be_tapped)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    run->play(2);
    PopUpManager::current().closeAllPanels(); // the panel with the level's goal
    run->play(1);
    const std::pair<const char*, std::function<void()>> obstacles[] = {
        {"a shuffle", [] { HelpersModel::current().useHelper(HelpersModel::SHUFFLE); }},
        {"an offer", [] { Context::dispatcher().send(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT); }}};
    for (const char* tutorial : {"level_helper_bomb", "level_helper_shuffle", "level1_1_match"})
        for (const auto& [obstacle, begin] : obstacles) {
            SCOPED_TRACE(std::string(tutorial) + ", " + obstacle);
            // There are six rounds, and those that begin with a shuffle use one up. Adding one
            // each time keeps the booster available for the obstacle.
            HelpersModel::current().addHelpers(HelpersModel::SHUFFLE, 1);
            begin();
            openTutorial(tutorial);
            EXPECT_EQ(openTutorialId(), "");
            // Three seconds let the shuffle end; an offer is closed explicitly after them. The
            // same tutorial must then open, which shows that the refusal was due to the obstacle
            // and did not mark it as seen.
            run->play(3);
            PopUpManager::current().closeAllPanels();
            run->play(1);
            openTutorial(tutorial);
            EXPECT_EQ(openTutorialId(), tutorial);
            // The alert opens over an unread tutorial. Its panel has to disappear for that time
            // and come back without a new trigger once the alert is closed.
            Context::dispatcher().send(OpenAlertEvent::MESSAGE_ALERT);
            run->play(0.5);
            EXPECT_FALSE(panel()) << "an alert covers it";
            PopUpManager::current().closeAllPanels();
            run->play(1);
            EXPECT_TRUE(panel()) << "it has to come back after the alert";
            closeAsRead();
            run->play(0.5);
        }
}

/// The clock appears just when the board has no pair left, so that an offer opens.
TEST_F(TutorialsModelTest, the_clock_is_not_taught_over_an_offer)
{
    constexpr int LEVEL = 41, SECONDS_LEFT = 20;
    Progress::winLevelsUpTo(LEVEL - 1);
    SetupMap::FIRST_RUN = false;
    replaceTutorials(R"([{"id": "level_clock_helper", "type": "forcedClick", "trigger": ["showHelper", "clock"]}])");
    addItems(LEVEL, 1); // from the second chest on there is a time limit
    ASSERT_TRUE(player.openLevel(LEVEL));
    run->play(2);
    // From here on the two events compete: the low time would show the clock and its tutorial, and
    // the stable board without a pair opens the offer.
    LevelPlayer::leaveNoFreePair();
    // The event carries a change of the time, not the new time. If 90 seconds are left, it sends
    // 20 - 90 = -70, so that 20 remain.
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME,
                               {.seconds = SECONDS_LEFT - GameModel::current().timeLeft()});
    Context::dispatcher().send(BoardEvent::BOARD_STABLE);
    for (int look = 0; look < 30; ++look) {
        run->play(0.1);
        ASSERT_EQ(openTutorialId(), "") << look;
    }
    // Exactly one panel: the offer must be open, and nothing else may have been added to it.
    EXPECT_EQ(PopUpManager::current().panelsNo(), 1);
}

/// The lamp is taught before the first pair, and undo after the third one. The player takes pairs without a pause.
TEST_F(TutorialsModelTest, quick_players_see_the_same_tutorials)
{
    for (const auto& [level, tutorial, before] :
         {std::tuple(15, "level2_2_1_helper", 1), {15, "level2_2_2_helper", 1}, {12, "level4_1_undo", 4}}) {
        SCOPED_TRACE(tutorial);
        // Runs the setup of the fixture again, because the cases need different progress: the
        // first two have won 14 levels and the last one only 11.
        GameTest::SetUp();
        Progress::winLevelsUpTo(level - 1);
        SetupMap::FIRST_RUN = false;
        Value known = Value::record({{"level_helper_bomb", true}, {"level2_1_helper", true}});
        // The text is turned into a std::string so that the contents are compared; two character
        // pointers would only be compared by address.
        if (tutorial == std::string("level2_2_2_helper"))
            known.set("level2_2_1_helper", true);
        TutorialsModel::current().loadCompletedTutorials(known);
        ASSERT_TRUE(player.openLevel(level));
        // Takes pairs as fast as the board allows and plays 0.02 seconds only when no pair can be
        // taken. It stops at the given number of matches, which lies one pair beyond the moment at
        // which the tutorial is due, or as soon as a tutorial is open.
        while (LevelPlayer::board()->taps().matchesNo() < before && openTutorialId().empty())
            if (!player.takePair())
                run->play(0.02);
        EXPECT_TRUE(player.playUntil([tutorial] { return openTutorialId() == tutorial; }, 10)) << openTutorialId();
    }
}

/// Live events use levels from the whole game, so a new player can meet plants and gems early. Experienced players
/// already know them.
TEST_F(TutorialsModelTest, only_new_players_are_taught_about_plants_and_gems)
{
    constexpr int LATER_LEVEL = 35;
    for (const bool isNew : {true, false}) {
        SCOPED_TRACE(isNew);
        GameTest::SetUp();
        // The new player has won levels 1 to 3 and the experienced one levels 1 to 40. Both then
        // play the same later level, so only the progress can make the difference.
        win(isNew ? 3 : 40);
        if (!isNew)
            addItems(20, 2);
        addItems(LATER_LEVEL, 1); // the level's goal for the next chest is to collect gems
        TutorialsModel::current().loadCompletedTutorials(
            Value::record({{"level_helper_bomb", true}, {"level_passed_ready", true}}));
        ASSERT_TRUE(player.openLevel(LATER_LEVEL));
        // The result is compared with isNew, so for the experienced player the wait has to run out
        // without the tutorial.
        EXPECT_EQ(player.playUntil([] { return openTutorialId() == "level22_1_collectGems"; }, 3), isNew);
        closeAsRead();
        run->play(1);
        // Turns every selectable tile into the same plant, so that there is surely a free pair of
        // plants if two tiles are selectable. The board is then asked directly to look for
        // tutorials about its tiles.
        for (ITile* tile : LevelPlayer::board()->boardUtils().grid().getSelectableTiles())
            tile->setSymbol("61");
        LevelPlayer::board()->tutorials().checkMatchTutorial(true);
        EXPECT_EQ(openTutorialId(), isNew ? "meet_flowers" : "");
    }
}

TEST_F(TutorialsModelTest, plants_are_only_taught_when_two_of_them_are_free)
{
    Progress::winLevelsUpTo(40);
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(30));
    LevelPlayer::leaveNoFreePair();
    // The list is taken once, after the free pairs were removed, and its first two tiles are
    // changed one after the other. One plant alone is not enough; "61" and "62" together are,
    // although their symbols differ.
    const TileGrid::Tiles tiles = LevelPlayer::board()->boardUtils().grid().getSelectableTiles();
    replaceTutorials(R"([{"id": "meet_flowers", "trigger": ["a"]}])");
    tiles[0]->setSymbol("61");
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "");
    tiles[1]->setSymbol("62");
    sendTrigger("a");
    EXPECT_EQ(openTutorialId(), "meet_flowers");
}

TEST_F(TutorialsModelTest, a_level_of_an_event_can_teach_gems)
{
    win(4);
    LiveOpsModel& events = LiveOpsModel::current();
    ExampleEvents::startEvent(ExampleEvents::FESTIVAL_ID, 3);
    events.openEvent(ExampleEvents::FESTIVAL_ID);
    // Each new seed generates another level, until one has gems among its tasks. The loop also
    // ends if no level can be generated, and then the test fails later because the tutorial was
    // not seen.
    do // until gems are the goal of the third level
        ++events.getOpByEventId(ExampleEvents::FESTIVAL_ID)->seed;
    while (events.generateCurrentLevel() && !GameModel::current().tasks.contains(TaskVO::COLLECT_GEMS_TASK));
    run->play(6);
    PopUpManager::current().closeAllPanels(); // the panel with the event's story
    TutorialsModel::current().loadCompletedTutorials(Value::record({{"level_helper_bomb", true}}));
    events.runEvent();
    std::set<std::string> seen;
    // Each look notes the open tutorial and closes it as read, so that others in front of the one
    // about gems cannot block it. The result is discarded because the set is checked afterwards
    // and shows what was seen in case of a failure.
    static_cast<void>(player.playUntil(
        [&seen, this] {
            seen.insert(openTutorialId());
            closeAsRead();
            return seen.contains("level22_1_collectGems");
        },
        20));
    EXPECT_TRUE(seen.contains("level22_1_collectGems")) << testing::PrintToString(seen);
}

/// The text "Here's our first key!" must only appear with the first key.
TEST_F(TutorialsModelTest, tutorials_about_the_first_house_and_its_key_open_at_the_right_time)
{
    win(2);
    // Returns to the map, clears away panels and other tutorials, and then reports that the player
    // has landed at the house or the gate. It returns early if poi1_meet is already open, because
    // that one is a result and must not be closed like the rest.
    const auto land = [this](bool isKey) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        run->play(8);
        PopUpManager::current().closeAllPanels();
        while (!openTutorialId().empty()) {
            if (openTutorialId() == "poi1_meet") // has opened by itself
                return openTutorialId();
            closeAsRead();
            run->play(0.5);
        }
        TutorialsModel::showTutorialForEvent({.trigger = isKey ? "flewToGate" : "flewToPoi"});
        run->play(0.5);
        return openTutorialId();
    };
    const LevelVO& house = *LevelsModel::current().getLevel(LevelsModel::FIRST_POI_LEVEL_NO);
    // Closes without TUTORIAL_READ. The later checks for an empty result are about items and keys,
    // so they should not pass just because a tutorial was read before.
    const auto leaveUnread = [] { Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL, {.isDismissed = true}); };
    EXPECT_EQ(land(false), "poi1_meet");
    leaveUnread();
    // With all required items the house needs no introduction any more. The level of the house is
    // won only afterwards, and that victory brings the key.
    for (const RequiredItem& item : house.requiredItems)
        ItemsModel::current().addItem(item.name, item.amount, "1");
    EXPECT_EQ(land(false), "") << "the house has all its items";
    UserModel::current().saveUserScore("endSuccess", {.levelNo = house.number, .score = 500, .stars = 1});
    EXPECT_EQ(land(true), "gate1_meet");
    leaveUnread();
    EXPECT_EQ(land(false), "") << "the player has got no key";
}

/// The tap that closes the tutorial must also select the tile.
TEST_F(TutorialsModelTest, a_tap_on_the_highlighted_pile_selects_its_tile)
{
    replaceTutorials("[]");
    ASSERT_TRUE(player.openLevel(3));
    openTutorial("level3_0_advance");
    ASSERT_TRUE(panel());
    // This is a copy of the list, so it stays valid when the tap closes the panel that it was
    // taken from.
    const auto open = panel()->initObj.as<TutorialInit>().step.touchBubbles;
    ASSERT_FALSE(open.empty());
    tap(open.front().bounds.center());
    run->play(0.5);
    EXPECT_EQ(openTutorialId(), "");
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("level3_0_advance"));
    // The projection turns each reference into its tile before isSelected() is asked. Exactly one
    // selected tile means that the tap went through to the board and was not handled twice.
    EXPECT_EQ(std::ranges::count_if(LevelPlayer::board()->allTiles(), &Tile::isSelected, &Ref<Tile>::operator*), 1);
}

/// The player taps the tutorial away without reading it.
TEST_F(TutorialsModelTest, a_booster_is_unlocked_as_soon_as_its_tutorial_has_opened)
{
    // Tells whether the bar shows the magnifying glass as locked. It is also false if the bar has
    // no view for this booster.
    const auto isLocked = [] {
        const auto& views = LevelPlayer::gameScreen().helpersBar()->children();
        return std::ranges::any_of(views, [](const Ref<DisplayObject>& view) {
            const auto* booster = dynamic_cast<const HelperView*>(view.get());
            return booster && booster->helper == HelpersModel::MAG_GLASS &&
                   booster->state() == HelperView::State::LOCKED;
        });
    };
    Progress::winLevelsUpTo(6);
    SetupMap::FIRST_RUN = false;
    ASSERT_TRUE(player.openLevel(7));
    ASSERT_TRUE(player.playUntil([] { return openTutorialId() == "level2_1_helper"; }, 10));
    run->play(0.5);
    // Seven taps take about 2.5 seconds, far less than the time that counts as reading. So the
    // tutorial closes without being completed, and the booster must be unlocked nevertheless.
    for (int taps = 0; taps < 7 && !openTutorialId().empty(); ++taps)
        tap({3, 3});
    run->play(3);
    EXPECT_EQ(openTutorialId(), "");
    EXPECT_FALSE(TutorialsModel::hasCompletedTutorial("level2_1_helper"));
    EXPECT_FALSE(isLocked()) << "in this level";
    Progress::winLevelsUpTo(7);
    // Starts the game again, so the booster can only be unlocked by what was stored, not by the
    // state of the level before.
    start();
    ASSERT_TRUE(player.openLevel(8));
    run->play(3);
    EXPECT_FALSE(isLocked()) << "in the next level, on the next day";
}

/// The usual offer would cost coins, and would end the level after some seconds.
TEST_F(TutorialsModelTest, a_free_shuffle_is_taught_on_the_first_board_without_a_pair)
{
    replaceTutorials(R"([{"id": "level3_1_helper", "type": "simpleClick", "trigger": ["tilesLeft", "3_6"]},
              {"id": "level3_2_helper", "type": "forcedClick", "trigger": ["noMovesPanel", "shuffle"]}])");
    ASSERT_TRUE(player.openLevel(1));
    ASSERT_TRUE(player.takePair());
    run->play(1);
    LevelPlayer::leaveNoFreePair();
    ASSERT_FALSE(LevelPlayer::board()->boardUtils().hasNextMatch());
    // Asks the board directly whether it has come to an end. After leaveNoFreePair() there is no
    // match, so the answer must be true and the tutorial takes the place of the offer.
    EXPECT_TRUE(LevelPlayer::board()->checkEndingAndReshuffle());
    run->play(1.5);
    EXPECT_EQ(openTutorialId(), "level3_1_helper");
    // One tap anywhere closes a tutorial of the type simpleClick. That leads on to the second
    // part, which points at the shuffle.
    tap({3, 3});
    run->play(2);
    EXPECT_EQ(openTutorialId(), "level3_2_helper");
    run->play(30);
    EXPECT_EQ(openTutorialId(), "level3_2_helper") << "there is no time limit";
    EXPECT_TRUE(GameModel::current().playing);
}

/// The back key closes the first part of the tutorial. Pressed again, it asks whether to leave the level, just when the
/// second part is about to open.
TEST_F(TutorialsModelTest, the_free_shuffle_is_taught_after_the_question_whether_to_leave)
{
    replaceTutorials(R"([{"id": "level3_1_helper", "type": "simpleClick", "trigger": ["tilesLeft", "3_6"]},
              {"id": "level3_2_helper", "type": "forcedClick", "trigger": ["noMovesPanel", "shuffle"]}])");
    ASSERT_TRUE(player.openLevel(1));
    ASSERT_TRUE(player.takePair());
    run->play(1);
    LevelPlayer::leaveNoFreePair();
    EXPECT_TRUE(LevelPlayer::board()->checkEndingAndReshuffle());
    run->play(1.5);
    EXPECT_EQ(openTutorialId(), "level3_1_helper");
    const auto pressBack = [this] { run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK}); };
    pressBack();
    // Stops as soon as the offer is open, so that the second press of the back key falls into the
    // short time before its tutorial appears.
    ASSERT_TRUE(player.playUntil([] { return EventsMap::isPanelOpen(OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT.name); }));
    pressBack();
    run->play(2);
    EXPECT_TRUE(EventsMap::isPanelOpen(OpenAlertEvent::EXIT_GAME_ALERT.name));
    EXPECT_EQ(openTutorialId(), "");
    // While the question was open, the tutorial had to wait. Resuming the level must bring it up
    // without another trigger.
    EXPECT_TRUE(run->tap("resumeButton"));
    run->play(1);
    EXPECT_EQ(openTutorialId(), "level3_2_helper");
}

/// The shuffle must also be free if the player has already seen a part of its tutorial, or if an alert interrupts the
/// tutorial.
TEST_F(TutorialsModelTest, the_first_shuffle_of_a_board_without_a_pair_is_free)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    constexpr const char *BOTH = R"([{"id": "level3_1_helper", "trigger": ["tilesLeft", "3_6"]},
                                     {"id": "level3_2_helper", "trigger": ["noMovesPanel", "shuffle"]}])",
                         *SECOND = R"([{"id": "level3_2_helper", "trigger": ["noMovesPanel", "shuffle"]}])";
    // Three ways through the tutorial: both parts in a row, both parts with an alert during the
    // first one, and only the second part, as if the first had been seen earlier.
    for (const auto& [steps, isInterrupted] :
         {std::pair(BOTH, false), std::pair(BOTH, true), std::pair(SECOND, false)}) {
        replaceTutorials("[]");
        ASSERT_TRUE(player.openLevel(30));
        run->play(1);
        PopUpManager::current().closeAllPanels(); // the panel with the level's goal
        run->play(1);
        replaceTutorials(steps);
        const Owner listener;
        // A log of the offers in this round, with one word for each alert that opens. Two types of
        // alerts are observed, so that an offer of the other kind is noticed as well.
        std::string offers;
        for (const auto& type : {OpenAlertEvent::NO_POSSIBLE_MOVES_ALERT, OpenAlertEvent::OUT_OF_MOVES_TIME_ALERT})
            Context::dispatcher().addListener<OpenAlert<ContinueInit>>(
                type, listener,
                [&](const OpenAlert<ContinueInit>& alert) { offers += alert.initObj.isFree ? "free " : "sold "; });
        LevelPlayer::leaveNoFreePair();
        // Reports a stable board twenty times within two seconds of looking. These repeated
        // reports must not lead to a second offer.
        for (int look = 0; look < 20; ++look) {
            Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            run->play(0.1);
            if (openTutorialId() != "level3_1_helper")
                continue;
            if (isInterrupted) {
                run->play(1);
                Context::dispatcher().send(OpenAlertEvent::MESSAGE_ALERT);
                run->play(1);
                PopUpManager::current().closeAllPanels();
                run->play(0.5);
            }
            closeAsRead();
        }
        run->play(2);
        // The whole log is compared, so there must be exactly one offer and it must be free. "free
        // free " or "free sold " would fail.
        EXPECT_EQ(offers, "free ") << steps;
        PopUpManager::current().closeAllPanels();
    }
}

TEST_F(TutorialsModelTest, no_shuffle_is_taught_in_a_level_that_is_won)
{
    Progress::winLevelsUpTo(40);
    replaceTutorials(R"([{"id": "level_helper_shuffle", "trigger": ["spendTime", "1"]}])");
    ASSERT_TRUE(player.openLevel(30));
    // Plays the level to its end. An open tutorial is closed unread instead of making a move, so
    // it stays able to open and the check after the victory means something.
    ASSERT_TRUE(player.playUntil(
        [this] {
            if (!TutorialsModel::isTutorialDisplayed())
                player.followSolution();
            else
                Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL); // it was not read, so it may open again
            return GameModel::current().checkTaskDone();
        },
        200));
    run->play(0.2);
    // Looks every 0.1 seconds until the game has left the level by itself, since the trigger
    // depends on time that goes on after the last pair.
    while (GameRun::screenName() == ScreensMap::GAME_SCREEN) {
        run->play(0.1);
        ASSERT_EQ(openTutorialId(), "");
    }
}

TEST_F(TutorialsModelTest, touches_only_reach_the_highlighted_area)
{
    const auto show = [this](const char* type) {
        const std::string entry = std::string(R"([{"id": "any3", "trigger": ["a"], "type": ")") + type +
                                  R"(", "bubbles": [[100, 600, 200, 100]], "touchBubbles": [
                                  {"type": "ellipse", "x": 100, "y": 600, "width": 200, "height": 100}]}])";
        replaceTutorials(entry.c_str());
        sendTrigger("a");
    };
    // A touch reaches the game if nothing is hit, if there is no opaque panel, or if the object
    // that is hit does not belong to the panel.
    const auto reaches = [](Point place) {
        const DisplayObject* hit = Context::stage().hitTest(place);
        return !hit || !panel() || !hit->isDescendantOf(*panel());
    };
    show("forcedClick");
    ASSERT_TRUE(panel());
    EXPECT_TRUE(reaches({200, 650}));
    EXPECT_TRUE(TutorialsModel::isLocationPermitted({200, 650}));
    // The ellipse has its centre at (200, 650) and the radii 100 and 50. The point (105, 605) lies
    // within its rectangle but outside the curve, since 0.95² + 0.9² is about 1.71 and thus more
    // than 1. The next two points lie exactly on the edge, which counts as outside.
    for (const Point place : {Point{105, 605}, {300, 650}, {200, 700}, {500, 300}}) {
        EXPECT_FALSE(reaches(place)) << place.x;
        EXPECT_FALSE(TutorialsModel::isLocationPermitted(place)) << place.x;
    }
    // Taps outside the open area and taps inside it that change nothing are treated alike: five
    // leave the tutorial open and the sixth closes it. This keeps a player from being stuck.
    for (const Point useless : {Point{20, 300}, Point{200, 650}}) {
        show("forcedClick");
        for (int i = 0; i < 5; ++i)
            tap(useless);
        EXPECT_EQ(openTutorialId(), "any3");
        tap(useless);
        EXPECT_EQ(openTutorialId(), "") << "after six taps without effect the tutorial closes";
        run->play(1);
    }
    show("simpleClick");
    ASSERT_TRUE(panel());
    // With simpleClick the panel catches touches even within the area that was open before, and a
    // single tap closes it.
    EXPECT_FALSE(reaches({200, 650}));
    tap({200, 650});
    EXPECT_EQ(openTutorialId(), "");
}

TEST_F(TutorialsModelTest, an_invalid_scale_counts_as_one)
{
    // A text, a list and zero are not usable as a scale. Reading them has to give 1 instead of
    // failing or making the bubbles vanish.
    for (const char* scale : {"\"large\"", "[2]", "0"})
        EXPECT_EQ(TutorialVO::read(*Json::read(R"({"bubblesScale": )" + std::string(scale) + "}")).bubblesScale, 1)
            << scale;
}

/// Opens all tutorials on the start screen and in a level, in portrait and landscape, even if the things that they
/// point at are missing.
TEST_F(TutorialsModelTest, no_tutorial_blocks_the_player)
{
    Random::current().seed(1); // in some deals the pairs run out before all tutorials were open
    const auto showAll = [this](const char* where) {
        for (const Value& entry : contentTutorials().items()) {
            const std::string id = entry["id"].text();
            openTutorial(id);
            // Some steps wait before they appear, so their own delay is played in addition to the
            // half second of openTutorial().
            run->play(TutorialStep::find(id).delay);
            const std::string name = std::string(where) + " " + id;
            // A tutorial may decide not to open here. Then the model must not report it as
            // displayed, because the game would wait for a tutorial that nobody can close.
            if (!panel()) {
                EXPECT_FALSE(TutorialsModel::isTutorialDisplayed()) << name;
                continue;
            }
            const DisplayObject* message = panel()->childByName("tutorialMessage");
            const Rect place = message->bounds(Context::stage());
            EXPECT_TRUE(place.x >= 0 && place.y >= 0 && place.right() <= AlignUtil::STAGE_WIDTH &&
                        place.bottom() <= AlignUtil::STAGE_HEIGHT)
                << name;
            run->play(1);
            // If even the corner is open to touches, tapping there would not close the tutorial,
            // so a pair is taken instead. Otherwise up to six taps must be enough.
            if (TutorialsModel::isLocationPermitted({3, 3})) // touches reach the whole board
                player.takePair();
            else
                for (int taps = 0; taps < 6 && TutorialsModel::isTutorialDisplayed(); ++taps)
                    tap({3, 3});
            run->play(0.2);
            EXPECT_FALSE(TutorialsModel::isTutorialDisplayed()) << name;
            run->play(0.5);
            EXPECT_FALSE(panel()) << name;
        }
    };
    showAll("start");
    Progress::winLevelsUpTo(30);
    ASSERT_TRUE(player.openLevel(3));
    showAll("level");
    resizeWindow(960, 540);
    showAll("wide level");
    const int tiles = GameModel::current().tilesLeft();
    EXPECT_TRUE(player.takePair());
    EXPECT_LT(GameModel::current().tilesLeft(), tiles) << "the level can still be played";
}

TEST_F(TutorialsModelTest, completed_tutorials_are_stored_on_the_server)
{
    // Only the first entry is marked as persistent. Both are completed in the same way, but only
    // the first may end up in the stored record.
    replaceTutorials(R"([{"id": "level2_1_helper", "trigger": ["a"], "persistency": true},
              {"id": "level2_2_2_helper", "trigger": ["b"]}])");
    Progress::winLevelsUpTo(20);
    ASSERT_TRUE(player.openLevel(7));
    const int amount = HelpersModel::current().getAmount("magnifyingGlass");
    for (const char* trigger : {"a", "b"}) {
        sendTrigger(trigger);
        EXPECT_TRUE(TutorialsModel::isTutorialDisplayed());
        run->play(6);                         // long enough to count as read
        replaceTutorials(contentTutorials()); // as when a sign-in loads all tutorials again
        Context::dispatcher().send(TutorialEvent::CLOSE_TUTORIAL);
        run->play(1);
        replaceTutorials(R"([{"id": "level2_2_2_helper", "trigger": ["b"]}])");
    }
    const int reward = HelpersModel::current().getHelper("magnifyingGlass")->rewardNo();
    EXPECT_GT(reward, 0);
    // The reward was given exactly once, although the tutorials were loaded again while this one
    // was open.
    EXPECT_EQ(HelpersModel::current().getAmount("magnifyingGlass"), amount + reward);
    run->play(2);
    EXPECT_TRUE(storedRecord()["tutorials"].has("level2_1_helper"));
    EXPECT_FALSE(storedRecord()["tutorials"].has("level2_2_2_helper"));
    // After a new start the completed tutorial can only be known from the stored data. The amount
    // must stay the same, so loading it does not give the reward a second time.
    start();
    EXPECT_TRUE(TutorialsModel::hasCompletedTutorial("level2_1_helper"));
    EXPECT_EQ(HelpersModel::current().getAmount("magnifyingGlass"), amount + reward);
}

} // namespace
