// What a new player sees and does, by taps alone.
#include "Guidance.h"
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "RandomPlayer.h"
#include "controller/CallsMap.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/TutorialsModel.h"
#include "single/GameTest.h"
#include "single/Setting.h"
#include "systems/tutorials/TutorialStep.h"
#include "time/Random.h"
#include "ui/TouchSheet.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/game/systems/HelpersSystem.h"
#include "view/map/IMapControl.h"
#include "view/map/Map.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <set>
#include <sstream>

namespace {

// Plays new players' first levels by simulated taps and checks that hints, gifts and guidance lead
// them on. The tests bring the game to some progress and then drive it with playUntil or a loop of
// steps until a goal or a limit is reached. Two parameterized fixtures repeat a whole evening and
// the first minutes for several kinds of player. The others read and obey hints one at a time and
// keep their ids, from which later checks tell what was taught. The fixtures set isTaught in their
// constructors, so it holds before SetUp runs.
struct FirstEveningTest : GameTest {
    FirstEveningTest() { isTaught = true; }

    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    std::vector<std::string> hints; // that were seen

    /// Reads the hint that shows, and does what it says.
    bool followHint()
    {
        const TutorialPanel* panel = MapPlayer::hint();
        if (!panel)
            return false;
        // A copy, because the panel can disappear while time is played below and the id is still
        // needed then.
        const auto step = panel->initObj.as<TutorialInit>().step;
        // A hint that stays over several calls is noted once, but one that returns after another
        // is noted again: A, A, B, A becomes A, B, A.
        if (hints.empty() || hints.back() != step.id)
            hints.push_back(step.id);
        // Weak, so that it turns null if the panel is deleted during the reading time; panel
        // itself must not be used before that is checked.
        const Weak<const TutorialPanel> shown = panel;
        run->play(1.2);
        if (!shown || !TutorialsModel::isTutorialDisplayed(step.id))
            return true; // it went while it was read
        MapPlayer::obey(*panel, player);
        run->play(0.5);
        return true;
    }

    /// Plays the level that is on to its end.
    void playLevel()
    {
        const auto isOver = [] { return GameRun::screen() != ScreensMap::GAME_SCREEN; };
        EXPECT_TRUE(player.playUntil(
            [&] {
                // A hint goes before any move of his own. Without one he moves only while the
                // board takes touches: first along the known way, and by any pair when followWay
                // gives nothing. The result is dropped, since a failed move is simply tried again
                // at the next poll.
                if (!followHint() && player.board() && GameModel::current().playing &&
                    LevelPlayer::screen().playground().isTouchable())
                    static_cast<void>(player.followWay() || player.takePair());
                return isOver();
            },
            300));
    }
};

// ---- the whole evening

/// How somebody plays for the first time. Each does what leads on when he can't help it.
enum class Habit { FOLLOWS_HINTS, TAPS_EVERYWHERE, CLOSES_ALL };
// The last two fields have defaults, so a row names them only for somebody unusual: "2, 0.2" means
// two taps on each thing and a fifth of a second of reading.
struct Newcomer {
    const char* name;
    Habit habit;
    int width, height;
    int taps = 1; // on each thing
    double reading = 1.2;
};
constexpr Newcomer NEWCOMERS[] = {{"who_follows_every_hint", Habit::FOLLOWS_HINTS, 540, 960},
                                  {"who_taps_everywhere", Habit::TAPS_EVERYWHERE, 540, 960},
                                  {"who_closes_all_that_can_be_closed", Habit::CLOSES_ALL, 960, 540},
                                  {"who_taps_all_twice_and_reads_little", Habit::FOLLOWS_HINTS, 540, 960, 2, 0.2},
                                  {"who_taps_all_three_times_in_haste", Habit::FOLLOWS_HINTS, 1024, 768, 3, 0.05},
                                  {"who_reads_slowly", Habit::FOLLOWS_HINTS, 768, 1024, 1, 8}};

/// KELMARA_SEED=7 makes it another evening.
struct Evening : GameTest, testing::WithParamInterface<Newcomer> {
    // Feeds both the random taps and the game's own Random, so that a failed evening can be
    // repeated with the seed printed in its message.
    const unsigned seed = static_cast<unsigned>(setting("KELMARA_SEED", 1));
    LevelPlayer fingers{[this](double seconds) { run->play(seconds); }};
    // Has to be declared after fingers and seed, since members are initialized in the order of
    // declaration.
    RandomPlayer random{fingers, seed};
    std::vector<std::string> taught; // once and for all
    // The panel that was checked last. Being weak, it can't be confused with a new panel that gets
    // the address of a deleted one.
    Weak<const TutorialPanel> looked;

    Evening() { isTaught = true; }
    void SetUp() override
    {
        // The base's SetUp is not called: the game is made here, because its screen size comes
        // from the parameter.
        run = std::make_unique<GameRun>(server.address(), folder, Device{GetParam().width, GetParam().height});
        TutorialsModel::TUTORIALS_ENABLED = true;
        // TAPS and READING are static and outlive a test, so both are set for each newcomer, even
        // to their usual values.
        LevelPlayer::TAPS = GetParam().taps;
        MapPlayer::READING = GetParam().reading;
        // Seeded before time is played, so that what the game draws in its first six seconds
        // repeats as well.
        Random::current().seed(seed);
        run->play(6);
        // Notes each lesson when it closes. Repeatable steps are left out, as they may come twice,
        // while the test takes a double entry for a failure.
        Context::dispatcher().addListener<TutorialEvent>(
            TutorialEvent::TRIGGER_TUTORIAL, run->game, [this](const TutorialEvent& event) {
                const std::string id = event.triggerValue.text();
                if (event.trigger == "tutorialClosed" && !TutorialStep::find(id).isRepeatable)
                    taught.push_back(id);
            });
    }

    /// What it points at is on the screen, not below its sentence, and takes the tap that it asks for.
    static void expectSense(const TutorialPanel& hint, const char* when)
    {
        const auto step = hint.initObj.as<TutorialInit>().step;
        const Rect stage = AlignUtil::stageRect();
        const Rect message = hint.childByName("tutorialMessage")->bounds(Context::stage());
        std::ostringstream where;
        where << step.id << when << ": on " << stage.width << "x" << stage.height << " the sentence at " << message.x
              << ", " << message.y << ", " << message.width << "x" << message.height;
        SCOPED_TRACE(where.str());
        // The far corner is taken one pixel inside: a message from 0 with a width of 540 ends at
        // 539, which still lies on a stage 540 wide.
        EXPECT_TRUE(stage.contains({message.x, message.y}) &&
                    stage.contains({message.right() - 1, message.bottom() - 1}));
        for (const ArrowVO& arrow : step.arrows)
            EXPECT_TRUE(stage.contains(arrow.place));
        for (const BubbleVO& bubble : step.bubbles)
            EXPECT_TRUE(stage.contains(bubble.place.center()));
        constexpr size_t MANY = 10; // all of the board
        if (step.bubbles.size() < MANY)
            for (const BubbleVO& bubble : step.bubbles) {
                // What is more than four times as large as the sentence may be covered; of
                // anything smaller at most a tenth may be hidden. For a sentence of 400x100 the
                // exception begins above 160000 square pixels, and a light spot of 100x100 may
                // lose 1000 of its 10000.
                constexpr double LANDSCAPE = 4, LITTLE = 0.1;
                const double size = bubble.place.width * bubble.place.height;
                const Rect hidden = intersect(message, bubble.place);
                EXPECT_TRUE(size > LANDSCAPE * message.width * message.height ||
                            hidden.width * hidden.height <= LITTLE * size)
                    << "its sentence hides what is light at " << bubble.place.x << ", " << bubble.place.y;
            }
        // Where the bubble is invisible in a level, the pause button has to stay usable: not
        // touched by the sentence, and hit by a tap at its center.
        if (const auto* level = ScreensManager::shown<GameScreen>(); level && step.invisibleBubble) {
            const DisplayObject& pause = *level->pauseButton();
            const Rect place = pause.bounds(Context::stage());
            EXPECT_TRUE(intersect(message, place).isEmpty()) << "no pause";
            const DisplayObject* hit = Context::stage().hitTest(place.center());
            EXPECT_TRUE(hit && hit->isInside(pause)) << "it is light, and dead";
        }
        // The rest concerns hints that demand a tap on a visible bubble. This also guarantees that
        // front() below has an element.
        if (step.type != TutorialVO::Type::FORCED_CLICK || step.bubbles.empty() || step.invisibleBubble)
            return;
        EXPECT_FALSE(HelpersSystem::exists() && HelpersSystem::current().helperInProgress())
            << "the booster waits for it to go";
        const Point aim = step.bubbles.front().place.center();
        // The tap must reach something that isn't part of the hint, or the player would be asked
        // for a tap that the hint itself swallows.
        const DisplayObject* hit = Context::stage().hitTest(aim);
        EXPECT_TRUE(hit && !hit->isInside(hint)) << "it can't be tapped";
    }
    void lookAtHint()
    {
        const TutorialPanel* hint = MapPlayer::hint();
        if (!hint || hint == looked.get())
            return;
        run->play(1.1); // for a second a booster that was just tapped takes no other tap
        // The hint may have closed or changed meanwhile. Only the addresses are compared, so a
        // deleted panel is not touched.
        if (MapPlayer::hint() != hint)
            return;
        expectSense(*hint, "");
        // About three in ten hints are checked a second time after a turn of the device. The id is
        // kept because the turn may bring a new panel, which is why the hint is fetched again
        // before it is compared.
        if (random.isLucky(0.3)) {
            const std::string id = hint->initObj.as<TutorialInit>().step.id;
            random.turnDevice();
            run->play(0.7);
            hint = MapPlayer::hint();
            // A failure here leaves only this function; the test's loop stops because it asks for
            // HasFatalFailure.
            ASSERT_TRUE(hint && hint->initObj.as<TutorialInit>().step.id == id)
                << id << " has gone with a turn of the device";
            expectSense(*hint, ", turned");
        }
        // After a turn this is the panel that shows now, so the next step doesn't check it once
        // more.
        looked = hint;
    }
    void indulge()
    {
        if (GetParam().habit == Habit::TAPS_EVERYWHERE)
            for (int taps = random.choose(3); taps > 0; --taps)
                random.tapAnything();
        // Somebody who closes things does so in about seven of ten steps, which leaves some time
        // for the game to go on. For the other habits no random number is drawn here.
        if (GetParam().habit != Habit::CLOSES_ALL || random.isLucky(0.3))
            return;
        // Each branch from here on returns after one action: a hint gets a tap at the left edge,
        // otherwise the first closing button found is used.
        if (MapPlayer::hint())
            return fingers.tap(Point{5, AlignUtil::STAGE_HEIGHT / 2});
        for (const Button* button : RandomPlayer::buttons())
            if (button->name == "closeButton" || button->name == "cancelButton" || button->name == "skipButton")
                return fingers.tap(*button);
        // The back key is pressed only if nothing could be closed, and then about once in ten
        // times.
        if (random.isLucky(0.1))
            run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
    }
    /// Without lives the evening is over.
    void sleep() { run->sleep(10 * 3600); }
};

TEST_P(Evening, leads_to_the_first_gate_and_no_hint_comes_twice)
{
    MapPlayer player([this](double seconds) { run->play(seconds); });
    // Ends with the opened gate, after 8000 steps or at a fatal failure. In each round the hint is
    // examined first, because the habit or the player's own step may close it.
    for (int step = 0; step < 8000 && !UserModel::current().isLockOpened(1) && !HasFatalFailure(); ++step) {
        lookAtHint();
        indulge();
        player.step();
        // A booster that was used while its lesson is still due must have been had without
        // teaching. Checked after each step, so the message names it at the first offence.
        for (const HelperVO* booster : HelpersModel::current().inGameHelpers())
            ASSERT_FALSE(booster->uses > 0 && TutorialsModel::lessonOf(booster->name))
                << booster->name << " was sold untaught";
        // Waits for the map, so that the long sleep doesn't interrupt a level that was begun with
        // the last life.
        if (LivesModel::current().fullLives() == 0 && GameRun::screen() == ScreensMap::MAP_SCREEN)
            sleep();
    }
    // The message shows at most the last 500 characters of the story. The min keeps the start from
    // falling below zero: with 300 characters it is 300 - 300 = 0.
    EXPECT_TRUE(UserModel::current().isLockOpened(1))
        << "seed " << seed << ", stuck after level " << UserModel::current().maxCompletedLevel() << "\n"
        << random.path() << "\n"
        << player.story().substr(player.story().size() - std::min<size_t>(player.story().size(), 500));
    // Sorting brings equal ids together, which adjacent_find needs in order to find a lesson that
    // came twice.
    std::ranges::sort(taught);
    // The message dereferences the result, but it is evaluated only on failure, when there is a
    // double to point at.
    EXPECT_EQ(std::ranges::adjacent_find(taught), taught.end()) << *std::ranges::adjacent_find(taught);
    // Without this an evening that taught nothing would pass the check for doubles.
    EXPECT_GT(taught.size(), 5u);
}

// The name becomes part of the test's name, for which GoogleTest wants unique words of letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(Newcomers, Evening, testing::ValuesIn(NEWCOMERS),
                         [](const testing::TestParamInfo<Newcomer>& player) { return player.param.name; });

// ---- the first five minutes

/// Does only what the screen tells, and that after a while; but for one thing, each time that it can happen first.
enum class Whim { NONE, TURNS_BACK, STARTS_ANEW, TURNS_DEVICE };
struct Led {
    const char* name;
    double wait; // seconds between two taps
    int width, height;
    Whim whim = Whim::NONE;
};
// A row without a whim gets Whim::NONE. The whims share one size and pace, so a failure there
// points to the whim itself.
constexpr Led LED[] = {{"who_only_does_what_hints_say", 1.2, 540, 960},
                       {"who_does_so_on_a_wide_tablet", 1.2, 1024, 768},
                       {"who_waits_ten_seconds", 10, 540, 960},
                       {"who_waits_and_holds_it_wide", 10, 960, 540},
                       {"who_closes_each_panel_once", 1.2, 540, 960, Whim::TURNS_BACK},
                       {"whose_phone_is_empty_at_each_new_thing", 1.2, 540, 960, Whim::STARTS_ANEW},
                       {"who_turns_the_phone_at_each_new_thing", 1.2, 540, 960, Whim::TURNS_DEVICE}};

struct FirstMinutes : GameTest, testing::WithParamInterface<Led> {
    // Goes through play() below and not straight to run, so that time spent by the taps also
    // counts as silence.
    LevelPlayer fingers{[this](double seconds) { play(seconds); }};
    // The guidance and whims so far, one in a line, for the message of a failure.
    std::string story;
    double silence = 0; // since something told what to do
    // Guidance at which the whim has had its turn, so that it comes once for each and the player
    // still gets on.
    std::set<std::string> met;

    FirstMinutes() { isTaught = true; }
    void SetUp() override { begin(); }
    // Also used for a restart in the middle: the folder stays the same, so the new game finds what
    // the old one stored there.
    void begin()
    {
        run = std::make_unique<GameRun>(server.address(), folder, Device{GetParam().width, GetParam().height});
        TutorialsModel::TUTORIALS_ENABLED = true;
        Random::current().seed(1);
        run->play(6);
    }
    void indulge(const std::string& seen)
    {
        // insert reports false for guidance that was met before. It is marked even if the whim
        // then finds nothing to do, as with TURNS_BACK when no panel is open.
        if (seen.empty() || !met.insert(seen).second)
            return;
        switch (GetParam().whim) {
        case Whim::NONE:
            return;
        case Whim::TURNS_BACK:
            if (PopUpManager::current().panelsNo() == 0)
                return;
            run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
            break;
        case Whim::STARTS_ANEW:
            kill();
            begin();
            LivesModel::current().refillLives(); // each level that was left has cost one
            break;
        case Whim::TURNS_DEVICE:
            // Swaps the sides: 540x960 becomes 960x540, and the next new thing turns it back.
            Window::current().resize(Window::current().height(), Window::current().width());
            break;
        }
        story += "whim\n";
        wait(3);
    }
    /// A board may be looked at for a while until a pair glows.
    void play(double seconds)
    {
        constexpr double FOR_BOARD = 10, ELSEWHERE = 1.5;
        run->play(seconds);
        // Counts only while the player could act and nothing guides him. One moment of guidance,
        // or of the game being busy, sets it back to 0.
        const bool isSilent = Guidance::isPlayersTurn() && Guidance::look().from.empty();
        silence = isSilent ? silence + seconds : 0;
        const double most = GameRun::screen() == ScreensMap::GAME_SCREEN ? FOR_BOARD : ELSEWHERE;
        // Reports once, when the limit is crossed. With steps of 0.5 and a limit of 1.5, silence
        // growing from 1.5 to 2.0 fails, and from 2.0 to 2.5 it says nothing more.
        if (silence > most && silence - seconds <= most)
            ADD_FAILURE() << "nothing tells what to do after\n" << story;
    }
    double wait(double seconds)
    {
        constexpr double LOOK = 0.1;
        double time = 0;
        // Small slices notice short silences and stop soon after the goal is reached. The time
        // returned is what was really waited, which can be less than asked.
        for (; time < seconds && !isThere(); time += LOOK)
            play(LOOK);
        return time;
    }
    /// Behind the third level: in the fourth one, or in the first house.
    static bool isThere()
    {
        // Level 3 must be the highest one completed, so this holds only during the next game;
        // completing level 4 makes it false again.
        return GameModel::current().gameStarted() && UserModel::current().maxCompletedLevel() == 3;
    }
};

TEST_P(FirstMinutes, lead_by_the_hand_past_level_3)
{
    constexpr double LONGEST = 20 * 60;
    double time = 0;
    // HasFailure also covers the silence reported by play(), which is not fatal and wouldn't end
    // the loop by itself.
    while (time < LONGEST && !isThere() && !HasFailure()) {
        time += wait(GetParam().wait);
        indulge(Guidance::look().from);
        // Looked up again, since the whim may have closed or restarted what was guiding a moment
        // ago.
        const Guidance next = Guidance::look();
        if (!next.from.empty())
            story += next.from + "\n";
        // Guidance can name several places, which are tapped in turn. Without guidance there are
        // none, and the round is only waiting.
        for (const Point& place : next.taps)
            fingers.tap(place);
    }
    EXPECT_TRUE(isThere()) << story;
}

INSTANTIATE_TEST_SUITE_P(Newcomers, FirstMinutes, testing::ValuesIn(LED),
                         [](const testing::TestParamInfo<Led>& player) { return player.param.name; });

TEST_F(FirstEveningTest, the_first_two_minutes_teach_the_game)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select"));
    run->play(3);
    ASSERT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name));
    player.tap(AlignUtil::screenCenter()); // has read enough
    run->play(1);
    player.tap(AlignUtil::screenCenter());
    ASSERT_TRUE(player.playUntil([] { return MapPlayer::hint() != nullptr; }));
    EXPECT_EQ(GameRun::screen(), ScreensMap::GAME_SCREEN);
    playLevel();
    // Fatal, because the next lines read the first two entries.
    ASSERT_GE(hints.size(), 2u);
    EXPECT_EQ(hints[0], "level1_1_match");
    EXPECT_EQ(hints[1], "level1_2_match");
    EXPECT_TRUE(UserModel::current().isLevelFinished(1));
    // The story was read at the beginning and must not open again after the level.
    EXPECT_EQ(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name), nullptr);
}

struct NextEveningTest : GameTest {
    NextEveningTest() : GameTest({.content = CONTENT, .event = "merchant", .now = SERVER.now}) { isTaught = true; }
};

TEST_F(NextEveningTest, what_opens_by_itself_comes_before_a_tap_into_the_curtain)
{
    constexpr int WON = 12;
    // Progress is saved first and the game then started anew, so that the map opens with level 13
    // as the next one.
    for (int level = 1; level <= WON; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
    run->play(1);
    start();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(run->tap("startGameButton"));
    // Taps the next level at each poll as soon as there is a map, to hit the moment before
    // something opens by itself. If a tap got through, the level's start panel would be the first
    // to open.
    ASSERT_TRUE(player.playUntil([&player] {
        if (const Map* map = MapScreen::shownMap())
            player.tap(map->node(WON + 1)->asTutorialBubble().front().place.center());
        return PopUpManager::current().panelsNo() > 0;
    }));
    EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::LEVEL_START_PANEL.name));
}

/// The merchant comes first, and the first house waits with all its things.
TEST_F(NextEveningTest, what_opens_by_itself_comes_before_what_the_map_teaches)
{
    for (int level = 1; level <= 5; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
    // Gives the house everything it requires, so that its lesson is due as soon as the map is
    // free.
    for (const RequiredItem& item : LevelsModel::current().getLevel(30001)->requiredItems)
        ItemsModel::current().addItem(item.name, item.amount, "1");
    run->play(1);
    start();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(run->tap("startGameButton"));
    ASSERT_TRUE(player.playUntil([] { return PopUpManager::current().panelsNo() > 0; }));
    // Panels may follow one another, so each is watched for 4 seconds for a hint that comes too
    // early, and then closed. The limit stops a chain that doesn't end.
    for (int panels = 0; PopUpManager::current().panelsNo() > 0; ++panels) {
        ASSERT_LT(panels, 5);
        run->play(4);
        EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
        PopUpManager::current().closeAllPanels();
        run->play(0.5);
    }
    // Only now, with the last panel closed, may the house's lesson come, and it has 5 seconds to
    // do so.
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("poi1_advance"); }, 5));
    run->play(1);
    player.tap(MapScreen::shownMap()->node(30001)->asTutorialBubble().back().place.center()); // its items
    run->play(1);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::POI_START_PANEL.name));
}

/// All levels before the first gate are won, and no house.
TEST_F(FirstEveningTest, whoever_turns_back_from_a_house_is_still_led_there)
{
    for (int level = 1; level <= 20; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    const auto isHouseOpen = [] { return PopUpManager::current().getPanel(OpenPanelEvent::POI_UNLOCK_PANEL.name); };
    // Goes back out of open panels unless a hint is showing, and succeeds once the map is free and
    // the guidance is the expected one.
    const auto comeTo = [&](const std::string& guidance) {
        return player.playUntil([&] {
            if (PopUpManager::current().panelsNo() > 0 && !TutorialsModel::isTutorialDisplayed())
                run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
            return PopUpManager::current().panelsNo() == 0 && Guidance::look().from == guidance;
        });
    };
    // The lesson leads him to the house the first time. After he has turned back, an arrow must do
    // so, and again after the second time.
    for (const char* guidance : {"poi2_have_to_pass", "an arrow", "an arrow"}) {
        ASSERT_TRUE(comeTo(guidance)) << guidance;
        run->play(1);
        player.tap(Guidance::look().taps.front());
        ASSERT_TRUE(player.playUntil(isHouseOpen)) << guidance;
        ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("pois_find_items"); }));
        run->play(3);
        while (TutorialsModel::isTutorialDisplayed()) { // he has read it, and is not interested
            player.tap(Point{5, 5});
            run->play(0.4);
        }
    }
}

/// All else is won. He turns back from it twice, and the next day he plays on.
TEST_F(FirstEveningTest, the_last_house_speaks_of_the_last_key_each_time_it_is_opened)
{
    UserModel& user = UserModel::current();
    for (int level = 1; level <= LevelsModel::LAST_BEFORE_GATE; ++level)
        user.saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    // Gives the items of the houses up to the third and wins those before it, so that the third is
    // ready but still to be played.
    for (const LevelVO* house : LevelsModel::current().pois())
        if (house->number <= LevelsModel::THIRD_HOUSE) {
            if (house->number < LevelsModel::THIRD_HOUSE)
                user.saveUserScore("endSuccess", {.levelNo = house->number, .score = 500, .stars = 1});
            for (const RequiredItem& item : house->requiredItems)
                for (int no = 1; no <= item.amount; ++no)
                    ItemsModel::current().addItem(item.name, 1, std::to_string(10 * house->level + no));
        }
    // Twice in the same game and once after a restart, as the lesson has to come at each opening.
    for (const bool isNextDay : {false, false, true}) {
        if (isNextDay)
            start();
        MapPlayer willing([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(willing.playUntil(
            [] {
                // Also stops in a level, because then the player got past the house without the
                // lesson; the assertion below tells the two apart.
                return TutorialsModel::isTutorialDisplayed("poi3_start") ||
                       GameRun::screen() == ScreensMap::GAME_SCREEN;
            },
            100));
        ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("poi3_start")) << willing.story();
        run->play(3);
        // Reads the sentence away and then goes back, so that the house is left unplayed for the
        // next turn.
        player.tap(*MapPlayer::hint()->childByName("tutorialMessage"));
        run->play(1);
        run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
        run->play(1);
    }
}

/// He wins it on another device, while this one waits for his tap.
TEST_F(FirstEveningTest, a_house_that_was_won_elsewhere_keeps_nobody)
{
    using Levels = LevelsModel;
    const struct {
        const char* lesson;
        int levels, house; // that are won by then, and that is ready
    } cases[] = {{"poi1_advance", 5, Levels::FIRST_HOUSE},
                 {"poi2_advance", 10, Levels::SECOND_HOUSE},
                 {"poi3_have_to_pass_r", Levels::LAST_BEFORE_GATE, Levels::THIRD_HOUSE}};
    const auto win = [](int level) { CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1}); };
    // The cases build on each other: at the end of a turn the house is won and its key given,
    // which the next one takes for granted.
    for (const auto& [lesson, levels, house] : cases) {
        SCOPED_TRACE(lesson);
        for (int level = 1; level <= levels; ++level)
            win(level);
        // A copy, because the game is started anew before the level is needed for the last time.
        const LevelVO goal = *Levels::current().getLevel(house);
        for (const RequiredItem& item : goal.requiredItems)
            for (int no = 1; no <= item.amount; ++no)
                ItemsModel::current().addItem(item.name, 1, std::to_string(10 * goal.level + no));
        run->play(1);
        start();
        MapPlayer willing([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(willing.playUntil([lesson = lesson] { return TutorialsModel::isTutorialDisplayed(lesson); }, 100))
            << willing.story();

        const Value record = Value::record();
        // The three lists belong together by position, so the house is added to the end of each:
        // its number, 1 star and 500 points. They are copied first to leave the stored record as
        // it is.
        for (const auto& [list, value] : {std::pair("levelNums", house), {"levelStars", 1}, {"highScores", 500}}) {
            const Value all = stored()["userData"][list].copy();
            all.add(value);
            record.set(list, all);
        }
        server.announce(Value::record({{"userData", record}}));
        run->freeze(660); // which asks anew when it is woken
        run->play(8);
        // Makes sure that the news has arrived; otherwise the checks below would judge an
        // unchanged game.
        ASSERT_TRUE(UserModel::current().isLevelFinished(house));
        // A hint may still be showing after the news. Obeying it once has to be enough to be rid
        // of it.
        if (const TutorialPanel* hint = MapPlayer::hint()) {
            MapPlayer::obey(*hint, player);
            run->play(2);
        }
        EXPECT_FALSE(TutorialsModel::isTutorialDisplayed(lesson));
        // The lesson's end must also give the map back to the finger.
        EXPECT_TRUE(MapScreen::mapTouchSheet()->enabled);
        // Withdraws the announcement, so that the next case begins without this one's record.
        server.announce(Value::record());
        win(house);
        ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(goal.level));
    }
}

TEST_F(FirstEveningTest, the_first_booster_is_tried_for_nothing_and_some_are_given)
{
    for (int level = 1; level < 7; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    SetupMap::FIRST_RUN = false;
    const int before = HelpersModel::current().getAmount(HelpersModel::MAG_GLASS);
    ASSERT_TRUE(player.openLevel(7));
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("level2_1_helper"); }));
    run->play(0.5);
    EXPECT_TRUE(followHint());
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
    const int reward = HelpersModel::current().getHelper(HelpersModel::MAG_GLASS)->rewardNo();
    // The trial must not come off the gift: with 2 before and a reward of 3 there have to be 5,
    // not 4.
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::MAG_GLASS), before + reward);
    run->play(2);
    EXPECT_TRUE(std::ranges::any_of(player.board()->allTiles(), &Tile::isHinted)) << "it shows a pair";
}

struct LessonTest : FirstEveningTest {
    // Asks the screen each time instead of keeping a point, as each opened level may place its
    // boosters anew.
    static Point placeOf(const char* booster)
    {
        return LevelPlayer::screen().getHelperAsTutorialBubble(booster).place.center();
    }
    /// Does what hints say until none comes for a while.
    void obeyHints()
    {
        int steps = 0;
        // Four rounds without a hint end it at the start. After a hint the loop's own increment
        // turns 0 into 1, so three rounds are then enough. Each one lasts half a second.
        for (int quiet = 0; quiet < 4; ++quiet, ++steps) {
            ASSERT_LT(steps, 40) << "after " << hints.back();
            if (followHint())
                quiet = 0;
            run->play(0.5);
        }
    }
    /// The first tap brings its lesson, and the next one uses it for nothing.
    void expectLesson(const char* booster)
    {
        SCOPED_TRACE(booster);
        const int coins = UserModel::current().coins();
        ASSERT_TRUE(TutorialsModel::lessonOf(booster));
        // Kept as a copy, because after the second tap lessonOf has nothing more to give.
        const std::string lesson = TutorialsModel::lessonOf(booster)->id;
        player.tap(placeOf(booster));
        run->play(0.5);
        EXPECT_TRUE(TutorialsModel::isTutorialDisplayed(lesson));
        // The first tap may only explain. If it started the booster, the player would have used it
        // untaught.
        EXPECT_NE(GameModel::current().activeHelper, booster);
        player.tap(placeOf(booster));
        run->play(0.3);
        EXPECT_EQ(GameModel::current().activeHelper, booster);
        EXPECT_FALSE(TutorialsModel::lessonOf(booster));
        // Coins are compared after the effect had 6 seconds, so that a late payment is noticed
        // too.
        run->play(6);
        EXPECT_EQ(UserModel::current().coins(), coins);
    }
};

/// Far along, he has missed them all.
TEST_F(LessonTest, no_booster_takes_coins_before_it_was_taught)
{
    Progress::reach(40);
    SetupMap::FIRST_RUN = false;
    Random::current().seed(1); // some deals begin with a tile that goes alone, and nothing to undo
    ASSERT_TRUE(player.openLevel(41));
    // Clears away the hints that come by themselves, so that the taps below meet the boosters and
    // not a hint.
    obeyHints();
    EXPECT_NE(std::ranges::find(hints, "level_helper_bomb"), hints.end()) << "that one comes by itself";
    for (const char* booster :
         {HelpersModel::SHUFFLE, HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::UNDO}) {
        // UNDO needs a move to take back, so pairs are taken until there is one, and at least one
        // before each booster.
        do // what a bomb has hit goes tile by tile, and can't be brought back
            ASSERT_TRUE(player.takePair());
        while (!BoardUtils::current().hasUndoTiles());
        run->play(1.5);
        expectLesson(booster);
    }
    constexpr int HOUSE = 30016;
    ASSERT_TRUE(player.openLevel(HOUSE));
    // Plays no move and lets the clock run down to below 25 seconds; hints that come then are
    // obeyed before the clock is tapped.
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() < 25; }, 1200));
    obeyHints();
    expectLesson(HelpersModel::CLOCK);
}

struct BombTest : LessonTest {
    static constexpr int HOUSE = 30004;

    /// In the second house, before the lesson.
    void SetUp() override
    {
        LessonTest::SetUp();
        Progress::reach(9);
        SetupMap::FIRST_RUN = false;
    }
    void playUntilLesson()
    {
        ASSERT_TRUE(player.openLevel(HOUSE));
        // Obeyed before the finger rests on the bomb, which at this point still has to be locked
        // and say so.
        obeyHints();
        EXPECT_FALSE(HelpersModel::current().bombIsUnlocked());
        expectText("tooltip_unlockHelper_bomb");
        ASSERT_TRUE(player.playUntil(
            [&] {
                // Asked before followHint, which would obey the lesson and use up the tap that the
                // test wants to make. So this step doesn't get into hints either.
                if (TutorialsModel::isTutorialDisplayed("poi_2_2_helper"))
                    return true;
                if (!followHint())
                    player.followWay();
                return false;
            },
            300));
        run->play(0.5);
    }
    /// A finger that rests on the bomb reads this.
    void expectText(const char* key)
    {
        // The finger is held for a second without lifting, so that the tooltip shows and the
        // booster isn't tapped. The text is compared with the language entry of the key, whatever
        // the language is.
        Touches::current().begin(1, placeOf(HelpersModel::BOMB));
        run->play(1);
        const auto* toolTip = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "helperToolTip"));
        ASSERT_TRUE(toolTip);
        EXPECT_TRUE(std::ranges::any_of(toolTip->children(), [key](const auto& child) {
            const auto* field = dynamic_cast<const TextField*>(child.get());
            return field && field->text() == LangManager::current().getLang(key);
        })) << key;
        Touches::current().end(1, placeOf(HelpersModel::BOMB));
        run->play(2);
    }
    // Knows only hints that went through followHint, so obeyHints has to run before it is asked.
    bool wasTold(const char* step) const { return std::ranges::find(hints, step) != hints.end(); }
};

TEST_F(BombTest, is_taught_in_the_second_house_by_one_tap_and_never_again)
{
    playUntilLesson();
    EXPECT_TRUE(wasTold("poi_2_1_helper"));
    const int coins = UserModel::current().coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
    player.tap(placeOf(HelpersModel::BOMB));
    run->play(0.3);
    EXPECT_EQ(GameModel::current().activeHelper, HelpersModel::BOMB);
    // More than before although one is in use, so the gift has to be larger than what the lesson
    // takes.
    EXPECT_GT(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs) << "some are given";
    obeyHints();
    EXPECT_TRUE(wasTold("level1_helper_bomb") && wasTold("level2_helper_bomb")) << "what to do with it";
    EXPECT_EQ(UserModel::current().coins(), coins);

    // An ordinary level, where an untaught bomb would bring its lesson by itself. Since it was
    // taught in the house, neither that hint nor a due lesson may be left, and the tooltip now
    // describes the booster.
    ASSERT_TRUE(player.openLevel(10));
    obeyHints();
    EXPECT_FALSE(wasTold("level_helper_bomb"));
    EXPECT_FALSE(TutorialsModel::lessonOf(HelpersModel::BOMB));
    expectText("helper_bomb_descr");
}

TEST_F(BombTest, comes_without_a_word_about_time_where_the_clock_is_off)
{
    // Given before the house is opened, so that the level already starts without a limit of time.
    ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, "2");
    playUntilLesson();
    EXPECT_TRUE(GameModel::current().isInfinityTime());
    // The test above expects this hint in the same house, so its absence here comes from the clock
    // being off.
    EXPECT_FALSE(wasTold("poi_2_1_helper"));
}

} // namespace
