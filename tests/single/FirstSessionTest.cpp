// The first session of new players, from the first start to the first gate. The tests only tap on what is on the
// screen.
#include "Guidance.h"
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "Progress.h"
#include "RandomPlayer.h"
#include "events/MapInit.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/LangManager.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LivesModel.h"
#include "model/TutorialStep.h"
#include "model/TutorialsModel.h"
#include "services/CallsMap.h"
#include "single/GameTest.h"
#include "single/Setting.h"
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

// Adds to GameTest a player who obeys tutorials and a record of what was shown. The fixtures for
// careless players and for boosters build on it, so a change to followTutorial() also changes how
// their levels are played.
struct FirstSessionTest : GameTest {
    // GoogleTest runs the constructor before SetUp(), so the flag is already set when the base
    // prepares the game.
    FirstSessionTest() { showsTutorials = true; }

    // The callback looks up `run` at each call instead of keeping a pointer to it, so the player
    // can be constructed before the game exists.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    // Only direct repeats are merged: the steps a, a, b are stored as a, b, but a, b, a keeps its
    // three entries.
    std::vector<std::string> seenTutorials; // ids of the tutorials that were shown

    /// Reads the open tutorial and does what it says. False if there is none.
    bool followTutorial()
    {
        const TutorialPanel* panel = MapPlayer::shownTutorial();
        if (!panel)
            return false;
        // A copy, since the panel that owns the step may be gone after the pause below.
        const auto step = panel->initObj.as<TutorialInit>().step;
        if (seenTutorials.empty() || seenTutorials.back() != step.id)
            seenTutorials.push_back(step.id);
        // Game time passes in the next line, and the panel may be destroyed meanwhile. The weak
        // reference becomes null then, where a raw pointer would dangle.
        const Weak<const TutorialPanel> shown = panel;
        run->play(1.2);
        // Two cases count as closed: the panel no longer exists, or it still exists but its step
        // is not the displayed one any more. The result is still true, because there was a
        // tutorial, and callers then make no move of their own in this round.
        if (!shown || !TutorialsModel::isTutorialDisplayed(step.id))
            return true; // it has closed while it was read
        MapPlayer::followTutorial(*panel, player);
        run->play(0.5);
        return true;
    }

    // Plays the open level until the game screen is left, whether the level was won or not.
    // Callers have to check the result themselves.
    void playLevel()
    {
        const auto isOver = [] { return GameRun::screenName() != ScreensMap::GAME_SCREEN; };
        // The condition passed to playUntil() also does the playing: each time it is evaluated it
        // makes at most one move, and then reports whether the screen has changed.
        EXPECT_TRUE(player.playUntil(
            [&] {
                // The order matters. A tutorial has priority over a free move, and the board and
                // the playing state are checked before the playground is touched. If the solution
                // offers no move, any pair is taken instead. The result is ignored, because a move
                // that fails is simply tried again at the next evaluation.
                if (!followTutorial() && player.board() && GameModel::current().playing &&
                    LevelPlayer::gameScreen().playground().isTouchable())
                    static_cast<void>(player.followSolution() || player.takePair());
                return isOver();
            },
            300));
    }
};

// ---- up to the first gate

/// What new players do besides the steps that lead on.
enum class Habit { FOLLOWS_TUTORIALS, TAPS_EVERYWHERE, CLOSES_ALL };
struct NewPlayer {
    // Becomes part of the test's name, so it has to be unique and may contain only letters, digits
    // and underscores.
    const char* name;
    Habit habit;
    int width, height;
    // Handed to LevelPlayer::TAPS_PER_TARGET in SetUp(), so it also multiplies the taps that
    // tutorials ask for.
    int tapCount = 1;            // how often each thing is tapped
    double readingSeconds = 1.2; // how long the player looks at a tutorial before the next tap
};
// Rows that stop after the size use the defaults, one tap and 1.2 seconds. The sizes include
// portrait, such as 540 x 960, and landscape, such as 960 x 540, because the tutorials' layout is
// checked on each of them.
constexpr NewPlayer NEW_PLAYERS[] = {
    {"follows_every_tutorial", Habit::FOLLOWS_TUTORIALS, 540, 960},
    {"taps_everywhere", Habit::TAPS_EVERYWHERE, 540, 960},
    {"closes_all_that_can_be_closed", Habit::CLOSES_ALL, 960, 540},
    {"taps_twice_and_reads_quickly", Habit::FOLLOWS_TUTORIALS, 540, 960, 2, 0.2},
    {"taps_three_times_and_does_not_read", Habit::FOLLOWS_TUTORIALS, 1024, 768, 3, 0.05},
    {"reads_slowly", Habit::FOLLOWS_TUTORIALS, 768, 1024, 1, 8}};

/// KELMARA_SEED=7 plays with other random numbers.
struct FirstGateTest : GameTest, testing::WithParamInterface<NewPlayer> {
    // Has to stay above `random`, as does `levelPlayer`: members are initialised in the order of
    // their declaration, and `random` is constructed from both.
    const unsigned seed = static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 1));
    LevelPlayer levelPlayer{[this](double seconds) { run->play(seconds); }};
    RandomPlayer random{levelPlayer, seed};
    std::vector<std::string> completedTutorials; // ids of the tutorials that were completed and must not come again
    // Remembers which panel has been checked. With a raw pointer, a new panel that happens to get
    // the address of a destroyed one would be taken for the old one and skipped.
    Weak<const TutorialPanel> checkedTutorial;

    FirstGateTest() { showsTutorials = true; }
    // Starts the game itself instead of calling GameTest::SetUp(), so that the device gets the
    // size of the current row.
    void SetUp() override
    {
        run = std::make_unique<GameRun>(server.address(), folder, Device{GetParam().width, GetParam().height});
        TutorialsModel::TUTORIALS_ENABLED = true;
        // Both settings are static, so each row assigns them even if it uses the defaults.
        // Otherwise the values of a previous row could still be in force.
        LevelPlayer::TAPS_PER_TARGET = GetParam().tapCount;
        MapPlayer::TUTORIAL_READING_SECONDS = GetParam().readingSeconds;
        // The game's random numbers and those of `random` start from the same seed, so a failure
        // can be repeated with the seed that the message prints.
        Random::current().seed(seed);
        run->play(6);
        Context::dispatcher().addListener<TutorialEvent>(
            TutorialEvent::TRIGGER_TUTORIAL, run->game, [this](const TutorialEvent& event) {
                const std::string id = event.triggerValue.text();
                // Repeatable tutorials may come again, so they are left out. Any other id that is
                // closed twice is stored twice, which is what the test looks for at its end.
                if (event.trigger == "tutorialClosed" && !TutorialStep::find(id).isRepeatable)
                    completedTutorials.push_back(id);
            });
    }

    /// Checks that the highlighted things are on the screen, that the tutorial's text does not cover them, and that
    /// they react to the tap that it asks for.
    static void checkTutorial(const TutorialPanel& hint, const char* when)
    {
        const auto step = hint.initObj.as<TutorialInit>().step;
        const Rect stage = AlignUtil::stageRect();
        // Measured in stage coordinates, like the highlights and arrows that it is compared with.
        const Rect message = hint.childByName("tutorialMessage")->bounds(Context::stage());
        std::ostringstream where;
        where << step.id << when << ": on " << stage.width << "x" << stage.height << " the text at " << message.x
              << ", " << message.y << ", " << message.width << "x" << message.height;
        // Adds the step, the stage size and the place of the text to each failure below, since the
        // same check runs for many tutorials and screen sizes.
        SCOPED_TRACE(where.str());
        // The lower right corner is taken one unit inside the text. A text that starts at 0 and is
        // 540 wide on a stage of 540 is tested at 539, so it may fill the stage exactly.
        EXPECT_TRUE(stage.contains({message.x, message.y}) &&
                    stage.contains({message.right() - 1, message.bottom() - 1}));
        for (const ArrowVO& arrow : step.arrows)
            EXPECT_TRUE(stage.contains(arrow.position));
        // Only the centre has to be on the stage, so a highlight may extend beyond the edge.
        for (const BubbleVO& bubble : step.bubbles)
            EXPECT_TRUE(stage.contains(bubble.bounds.center()));
        constexpr size_t MANY_HIGHLIGHTS = 10; // then all tiles are highlighted
        // With ten or more highlights the text can't avoid them all, so covering is only checked
        // for up to nine.
        if (step.bubbles.size() < MANY_HIGHLIGHTS)
            for (const BubbleVO& bubble : step.bubbles) {
                constexpr double HIGHLIGHT_TO_MESSAGE_AREA_RATIO = 4, MAX_COVERED = 0.1;
                const double size = bubble.bounds.width * bubble.bounds.height;
                const Rect covered = intersect(message, bubble.bounds);
                // Large highlights are exempt, others may be covered by a tenth. For a text of 200
                // x 50, which is 10000, a highlight of more than 40000 passes in any case, while
                // one of 60 x 60, which is 3600, may have at most 360 covered.
                EXPECT_TRUE(size > HIGHLIGHT_TO_MESSAGE_AREA_RATIO * message.width * message.height ||
                            covered.width * covered.height <= MAX_COVERED * size)
                    << "the text covers the highlight at " << bubble.bounds.x << ", " << bubble.bounds.y;
            }
        // In a level, a step with an invisible bubble is checked against the pause button instead:
        // the text must leave it free, and a tap on its centre must reach it rather than something
        // that lies above it.
        if (const auto* level = ScreensManager::currentScreenAs<GameScreen>(); level && step.invisibleBubble) {
            const DisplayObject& pause = *level->pauseButton();
            const Rect place = pause.bounds(Context::stage());
            EXPECT_TRUE(intersect(message, place).isEmpty()) << "the text covers the pause button";
            const DisplayObject* hit = Context::stage().hitTest(place.center());
            EXPECT_TRUE(hit && hit->isDescendantOf(pause)) << "the pause button is highlighted, but can't be tapped";
        }
        // The checks below concern a tap that the player is forced to make on a visible highlight.
        // The test for an empty list also protects the call of front().
        if (step.type != TutorialVO::Type::FORCED_CLICK || step.bubbles.empty() || step.invisibleBubble)
            return;
        // exists() comes first, so the check simply passes where there is no HelpersSystem.
        EXPECT_FALSE(HelpersSystem::exists() && HelpersSystem::current().helperInProgress())
            << "the booster does not work before the tutorial closes";
        const Point aim = step.bubbles.front().bounds.center();
        // If the hit object belonged to the tutorial panel, the panel would catch the tap and the
        // player could not go on.
        const DisplayObject* hit = Context::stage().hitTest(aim);
        EXPECT_TRUE(hit && !hit->isDescendantOf(hint)) << "the highlighted thing can't be tapped";
    }
    // Checks each panel once, when it is first seen. Since it lets time pass, it looks up the
    // shown panel again after each pause before using it.
    void checkOpenTutorial()
    {
        const TutorialPanel* hint = MapPlayer::shownTutorial();
        if (!hint || hint == checkedTutorial.get())
            return;
        run->play(1.1); // a booster ignores taps for a second after the last one
        // The old pointer is only compared here. It is used again only if the same panel is still
        // shown.
        if (MapPlayer::shownTutorial() != hint)
            return;
        checkTutorial(*hint, "");
        // About three in ten tutorials are also checked after a rotation. The choice comes from
        // the seeded player, so the same seed rotates at the same places.
        if (random.randomBool(0.3)) {
            // Copied before the rotation, which may replace the panel. Afterwards the id is
            // compared, not the pointer.
            const std::string id = hint->initObj.as<TutorialInit>().step.id;
            random.rotateDevice();
            run->play(0.7);
            hint = MapPlayer::shownTutorial();
            // A failed ASSERT only leaves this method. The loop of the test stops because it asks
            // HasFatalFailure() in its condition.
            ASSERT_TRUE(hint && hint->initObj.as<TutorialInit>().step.id == id)
                << id << " has closed when the device was rotated";
            checkTutorial(*hint, ", rotated");
        }
        // After a rotation this is the panel that is shown now, so a replaced one is not checked a
        // second time.
        checkedTutorial = hint;
    }
    void actByHabit()
    {
        // Gives zero, one or two extra taps before the guided step.
        if (GetParam().habit == Habit::TAPS_EVERYWHERE)
            for (int taps = random.randomBelow(3); taps > 0; --taps)
                random.tapAnything();
        // Players of other habits are done here. Those who close everything skip about three in
        // ten steps, which gives the guided player a chance to get further before the next thing
        // is closed.
        if (GetParam().habit != Habit::CLOSES_ALL || random.randomBool(0.3))
            return;
        // Taps at the left edge, half way down, rather than on what the tutorial points at.
        if (MapPlayer::shownTutorial())
            return levelPlayer.tap(Point{5, AlignUtil::STAGE_HEIGHT / 2});
        // Returns after the first match, because the tap may remove the other buttons in the list.
        for (const Button* button : RandomPlayer::tappableButtons())
            if (button->name == "closeButton" || button->name == "cancelButton" || button->name == "skipButton")
                return levelPlayer.tap(*button);
        // Reached only without a tutorial and without such a button. Together with the skipped
        // steps this is 0.7 x 0.1, so the back key is pressed in about 7 % of those steps.
        if (random.randomBool(0.1))
            run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
    }
    /// The player has no lives left, and returns the next day.
    void waitForLives() { run->stayInBackground(10 * 3600); }
};

TEST_P(FirstGateTest, the_first_gate_is_reached_and_no_tutorial_comes_twice)
{
    MapPlayer player([this](double seconds) { run->play(seconds); });
    // The limit of 8000 steps turns a player who is stuck into a failure with a log instead of an
    // endless test.
    for (int step = 0; step < 8000 && !UserModel::current().isLockOpened(1) && !HasFatalFailure(); ++step) {
        // The check has to come before the habit and the guided step, since either of them may
        // close the tutorial.
        checkOpenTutorial();
        actByHabit();
        player.step();
        // Checked after each step, so the test stops at the moment when a booster has been used or
        // sold although its tutorial is still to come.
        for (const HelperVO* booster : HelpersModel::current().inGameHelpers())
            ASSERT_FALSE(booster->uses > 0 && TutorialsModel::unseenHelperTutorial(booster->name))
                << booster->name << " was sold before its tutorial";
        // Waits only on the map, so a level that is still being played is not interrupted by the
        // ten hours in the background.
        if (LivesModel::current().fullLives() == 0 && GameRun::screenName() == ScreensMap::MAP_SCREEN)
            waitForLives();
    }
    // Only the last 500 characters of the log are printed. The minimum keeps the unsigned
    // subtraction from wrapping around: a log of 1200 characters starts at 700, one of 300 at 0.
    EXPECT_TRUE(UserModel::current().isLockOpened(1))
        << "seed " << seed << ", stuck after level " << UserModel::current().maxCompletedLevel() << "\n"
        << random.log() << "\n"
        << player.log().substr(player.log().size() - std::min<size_t>(player.log().size(), 500));
    // Sorting brings equal ids together, so that adjacent_find() detects them: b, a, b becomes a,
    // b, b.
    std::ranges::sort(completedTutorials);
    EXPECT_EQ(std::ranges::adjacent_find(completedTutorials), completedTutorials.end())
        << *std::ranges::adjacent_find(completedTutorials);
    // Without this, the search for duplicates would also pass if the listener had recorded
    // nothing.
    EXPECT_GT(completedTutorials.size(), 5u);
}

INSTANTIATE_TEST_SUITE_P(Newcomers, FirstGateTest, testing::ValuesIn(NEW_PLAYERS),
                         [](const testing::TestParamInfo<NewPlayer>& player) { return player.param.name; });

// ---- the first three levels

/// What happens once at each tutorial, arrow or panel that tells these players what to do. Otherwise they only do what
/// the screen tells them.
enum class Interruption { NONE, BACK_KEY, KILL, ROTATION };
struct GuidedPlayer {
    const char* name;
    double tapInterval; // seconds between two taps
    int width, height;
    Interruption interruption = Interruption::NONE;
};
constexpr GuidedPlayer GUIDED_PLAYERS[] = {
    {"only_does_what_the_screen_tells", 1.2, 540, 960},
    {"does_so_on_a_wide_tablet", 1.2, 1024, 768},
    {"waits_ten_seconds", 10, 540, 960},
    {"waits_in_landscape", 10, 960, 540},
    {"closes_each_panel_once", 1.2, 540, 960, Interruption::BACK_KEY},
    {"is_killed_at_each_new_thing", 1.2, 540, 960, Interruption::KILL},
    {"rotates_the_device_at_each_new_thing", 1.2, 540, 960, Interruption::ROTATION}};

// Unlike the players above, these have no solution and no habits: they tap only the places that
// Guidance::find() returns. Time has to pass through play() of this fixture, because it measures
// how long the screen gives no instruction.
struct FirstLevelsTest : GameTest, testing::WithParamInterface<GuidedPlayer> {
    // Uses the fixture's play() and not run->play(), so the time that a tap takes also counts as
    // time with or without an instruction.
    LevelPlayer levelPlayer{[this](double seconds) { play(seconds); }};
    std::string log;
    double secondsWithoutInstruction = 0; // seconds since the screen last told what to do
    // Belongs to the fixture and not to the game, so it survives a restart. Otherwise KILL would
    // end the game at the same instruction again and again.
    std::set<std::string> seenInstructions;

    FirstLevelsTest() { showsTutorials = true; }
    void SetUp() override { begin(); }
    // Also called after a kill. The new game gets the same server and folder as the one before,
    // and the random numbers start again from the same seed.
    void begin()
    {
        run = std::make_unique<GameRun>(server.address(), folder, Device{GetParam().width, GetParam().height});
        TutorialsModel::TUTORIALS_ENABLED = true;
        Random::current().seed(1);
        run->play(6);
    }
    void interruptOnce(const std::string& seen)
    {
        // insert() reports false for a source that is already in the set, so each instruction
        // leads to one interruption at most. An empty source means that there is no instruction.
        if (seen.empty() || !seenInstructions.insert(seen).second)
            return;
        switch (GetParam().interruption) {
        case Interruption::NONE:
            return;
        case Interruption::BACK_KEY:
            // The back key is meant for panels only. For an arrow without a panel nothing is sent
            // or logged, but the arrow still counts as seen.
            if (PopUpManager::current().panelsNo() == 0)
                return;
            run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
            break;
        case Interruption::KILL:
            kill();
            begin();
            LivesModel::current().refillLives(); // each restart during a level has cost a life
            break;
        case Interruption::ROTATION:
            // Swaps the sides, so 540 x 960 becomes 960 x 540, and the next new instruction turns
            // it back.
            Window::current().resize(Window::current().height(), Window::current().width());
            break;
        }
        log += "interruption\n";
        // Goes through play(), so a screen that no longer tells what to do after the interruption
        // is noticed.
        wait(3);
    }
    /// Lets time pass. Fails if the screen does not tell for too long what to do; on a board it may take longer, since
    /// a pair only glows after some seconds.
    void play(double seconds)
    {
        constexpr double MAX_UNGUIDED_SECONDS_ON_BOARD = 10, MAX_SECONDS = 1.5;
        run->play(seconds);
        // Silence only counts while the game waits for the player. During animations, or while
        // something is shown to tap, the sum below returns to zero.
        const bool isSilent = Guidance::isWaitingForPlayer() && Guidance::find().source.empty();
        secondsWithoutInstruction = isSilent ? secondsWithoutInstruction + seconds : 0;
        const double most =
            GameRun::screenName() == ScreensMap::GAME_SCREEN ? MAX_UNGUIDED_SECONDS_ON_BOARD : MAX_SECONDS;
        // True only in the step that crosses the limit, so one long silence gives one failure.
        // With steps of one second and a limit of 1.5, the sums 1, 2, 3 report at 2, but not at 3,
        // since 2 was already above the limit.
        if (secondsWithoutInstruction > most && secondsWithoutInstruction - seconds <= most)
            ADD_FAILURE() << "nothing tells what to do after\n" << log;
    }
    double wait(double seconds)
    {
        // Short steps let play() look at the screen often enough to measure limits as small as 1.5
        // seconds.
        constexpr double STEP_SECONDS = 0.1;
        double time = 0;
        for (; time < seconds && !hasPassedLevel3(); time += STEP_SECONDS)
            play(STEP_SECONDS);
        // Less than was asked for if the third level was passed on the way.
        return time;
    }
    /// The third level is won, and the player is in the next level or in the first house.
    static bool hasPassedLevel3()
    {
        // The completed level alone isn't enough: the next game must have started too, so the way
        // from the won level back into a game is also covered.
        return GameModel::current().gameStarted() && UserModel::current().maxCompletedLevel() == 3;
    }
};

TEST_P(FirstLevelsTest, instructions_on_the_screen_lead_past_level_3)
{
    constexpr double MAX_PLAY_SECONDS = 20 * 60;
    double time = 0;
    // HasFailure() also sees the non-fatal failures that play() adds, so the test ends at the
    // first long silence.
    while (time < MAX_PLAY_SECONDS && !hasPassedLevel3() && !HasFailure()) {
        time += wait(GetParam().tapInterval);
        interruptOnce(Guidance::find().source);
        // Read again, because the interruption may have closed, moved or replaced what was found
        // before it.
        const Guidance next = Guidance::find();
        if (!next.source.empty())
            log += next.source + "\n";
        // Goes through the copy in `next`, so all places of this instruction are tapped even if
        // the first tap changes the screen.
        for (const Point& place : next.tapPositions)
            levelPlayer.tap(place);
    }
    EXPECT_TRUE(hasPassedLevel3()) << log;
}

INSTANTIATE_TEST_SUITE_P(Newcomers, FirstLevelsTest, testing::ValuesIn(GUIDED_PLAYERS),
                         [](const testing::TestParamInfo<GuidedPlayer>& player) { return player.param.name; });

// ---- careless players

/// Players who take any pair that they see, tap blocked tiles and read each tutorial for four seconds. Their boards
/// often have no pair left. `KELMARA_SEED=10` plays with ten others.
struct CarelessPlayerTest : FirstSessionTest, testing::WithParamInterface<unsigned> {
    // The parameters run from 31 to 40, so adding 10 gives the seeds 41 to 50, none of which is in
    // the default set. Has to stay above `random`, which is constructed from it.
    const unsigned seed = GetParam() + static_cast<unsigned>(numberFromEnvironment("KELMARA_SEED", 0));
    RandomPlayer random{player, seed};

    void SetUp() override
    {
        FirstSessionTest::SetUp();
        // Comes after the base's set-up, so random numbers that were drawn there do not influence
        // the game that follows.
        Random::current().seed(seed);
        MapPlayer::TUTORIAL_READING_SECONDS = 4;
    }
    void tapRandomTile(const TileGrid::Tiles& tiles)
    {
        // An empty list offers no index to draw, so nothing is tapped then.
        if (!tiles.empty())
            player.tap(static_cast<const Tile&>(
                *tiles[static_cast<size_t>(random.randomBelow(static_cast<int>(tiles.size())))]));
    }
    /// Takes a random pair and often taps two blocked tiles directly afterwards. If no pair is left, taps any free
    /// tile.
    void tapTiles()
    {
        // canChooseTile() lets two tutorials through that leave the choice of tiles open, so a
        // tutorial may be on the screen here.
        if (TutorialsModel::isTutorialDisplayed())
            run->play(MapPlayer::TUTORIAL_READING_SECONDS);
        const BoardUtils& utils = LevelPlayer::board()->boardUtils();
        const auto pairs = utils.getSelectablePairs();
        if (pairs.empty())
            return tapRandomTile(utils.grid().getSelectableTiles());
        const auto& pair = pairs[static_cast<size_t>(random.randomBelow(static_cast<int>(pairs.size())))];
        // Both weak references are made before the first tap. If that tap leads to the removal of
        // the second tile, its reference is null and the tile is skipped.
        for (const Weak<const Tile>& tile :
             {Weak(static_cast<const Tile*>(pair[0])), Weak(static_cast<const Tile*>(pair[1]))})
            if (tile)
                player.tap(*tile.get());
        // Half of the pairs are followed by two taps. The pair may have been the last one and
        // ended the level, so the board is asked for before each tap.
        for (int taps = random.randomBool(0.5) ? 2 : 0; taps > 0 && LevelPlayer::board(); --taps) {
            // Fetched anew in each round, since the tap before may have changed the tiles.
            const BoardUtils& left = LevelPlayer::board()->boardUtils();
            TileGrid::Tiles blocked = left.getAllVisibleTilesByArray();
            // Keeps the tiles that can't be selected although nothing lies on them. Free tiles and
            // those with others above them are dropped.
            std::erase_if(blocked, [&left](const ITile* tile) {
                return static_cast<const Tile*>(tile)->selectable() || !left.grid().above(*tile).empty();
            });
            tapRandomTile(blocked);
        }
    }
    /// The player may tap any tile: no panel is open, and no tutorial asks for certain tiles.
    static bool canChooseTile()
    {
        // Evaluated from left to right: the screen and the board are checked before the playground
        // is used. An active booster also excludes a free choice. The two tutorials named here are
        // the only ones during which any tile may be tapped.
        return GameRun::screenName() == ScreensMap::GAME_SCREEN && GameModel::current().playing &&
               LevelPlayer::board() && LevelPlayer::gameScreen().playground().isTouchable() &&
               PopUpManager::current().panelsNo() == 0 && GameModel::current().activeHelper.empty() &&
               (!TutorialsModel::isTutorialDisplayed() || TutorialsModel::isTutorialDisplayed("level1_2_match") ||
                TutorialsModel::isTutorialDisplayed("bad_tiles_click2"));
    }
};

TEST_P(CarelessPlayerTest, no_tutorial_locks_the_first_levels)
{
    // The limit applies to taps without progress and not to the whole test, so long levels do not
    // fail.
    constexpr int LAST_LEVEL = 11, MAX_TAPS_WITHOUT_PROGRESS = 400;
    // Does everything that canChooseTile() excludes: the map, the panels and the tutorials that
    // ask for certain tiles.
    MapPlayer guided([this](double seconds) { run->play(seconds); });
    const auto describeProgress = [] {
        return GameRun::screenName() + std::to_string(GameModel::current().levelNo()) + ", " +
               std::to_string(GameModel::current().tilesLeft()) + " tiles";
    };
    std::string progress;
    for (int taps = 0; taps < MAX_TAPS_WITHOUT_PROGRESS && UserModel::current().maxCompletedLevel() < LAST_LEVEL;
         ++taps) {
        if (canChooseTile())
            tapTiles(), run->play(0.1);
        else
            guided.step();
        // These players lose often. The refill keeps missing lives from being mistaken for a
        // tutorial that locks the game.
        if (LivesModel::current().fullLives() == 0)
            LivesModel::current().refillLives();
        // exchange() stores the new description and returns the previous one. If the tiles left go
        // from 40 to 38, the texts differ and the count starts again, while taps that change
        // nothing add up to the limit.
        if (const std::string now = describeProgress(); now != std::exchange(progress, now))
            taps = 0;
    }
    EXPECT_EQ(UserModel::current().maxCompletedLevel(), LAST_LEVEL)
        << progress << ", tutorial: " << TutorialsModel::displayedTutorialId();
}

// The end of the range is excluded, so this gives ten players with the seeds 31 to 40.
INSTANTIATE_TEST_SUITE_P(Seeds, CarelessPlayerTest, testing::Range(31u, 41u));

TEST_F(FirstSessionTest, the_first_level_teaches_how_to_match_tiles)
{
    ASSERT_TRUE(run->tap("Just play"));
    run->play(1);
    ASSERT_TRUE(run->tap("Select"));
    run->play(3);
    ASSERT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name));
    player.tap(AlignUtil::screenCenter()); // skips the story
    run->play(1);
    player.tap(AlignUtil::screenCenter());
    ASSERT_TRUE(player.playUntil([] { return MapPlayer::shownTutorial() != nullptr; }));
    EXPECT_EQ(GameRun::screenName(), ScreensMap::GAME_SCREEN);
    playLevel();
    // An ASSERT, because the next lines read the first two entries.
    ASSERT_GE(seenTutorials.size(), 2u);
    EXPECT_EQ(seenTutorials[0], "level1_1_match");
    EXPECT_EQ(seenTutorials[1], "level1_2_match");
    EXPECT_TRUE(UserModel::current().isLevelFinished(1));
    // The story was skipped before the level, and must not be open again after it.
    EXPECT_EQ(PopUpManager::current().getPanel(OpenPanelEvent::STORY_PANEL.name), nullptr);
}

// The server's options differ from the default in the running event, whose panel opens without a
// tap. Both tests rely on it.
struct AutomaticPanelsTest : GameTest {
    AutomaticPanelsTest() : GameTest({.contentFolder = CONTENT_FOLDER, .event = "merchant", .now = SERVER_OPTIONS.now})
    {
        showsTutorials = true;
    }
};

TEST_F(AutomaticPanelsTest, panels_that_open_by_themselves_come_before_a_tapped_level)
{
    constexpr int WON_LEVELS = 12;
    // Saved before start(), so the session begins with twelve won levels, and level 13 is the next
    // one on the map.
    for (int level = 1; level <= WON_LEVELS; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
    run->play(1);
    start();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(run->tap("startGameButton"));
    // Taps the next level at each evaluation as soon as there is a map, until some panel is open.
    // The first panel must then not be the one of the tapped level.
    ASSERT_TRUE(player.playUntil([&player] {
        if (const Map* map = MapScreen::shownMap())
            player.tap(map->node(WON_LEVELS + 1)->asTutorialBubble().front().bounds.center());
        return PopUpManager::current().panelsNo() > 0;
    }));
    EXPECT_FALSE(PopUpManager::current().getPanel(OpenPanelEvent::LEVEL_START_PANEL.name));
}

/// The merchant's panel opens first. The first house already has all its items, so its tutorial has to follow.
TEST_F(AutomaticPanelsTest, panels_that_open_by_themselves_come_before_tutorials)
{
    for (int level = 1; level <= 5; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
    // Gives the house what it requires, so that its tutorial is due at the same time as the
    // merchant's panel.
    for (const RequiredItem& item : LevelsModel::current().getLevel(30001)->requiredItems)
        ItemsModel::current().addItem(item.name, item.amount, "1");
    run->play(1);
    start();
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(run->tap("startGameButton"));
    ASSERT_TRUE(player.playUntil([] { return PopUpManager::current().panelsNo() > 0; }));
    for (int panels = 0; PopUpManager::current().panelsNo() > 0; ++panels) {
        // Allows five rounds. A panel that opens again each time it is closed fails here instead
        // of keeping the loop running.
        ASSERT_LT(panels, 5);
        // Long enough for a tutorial to show up wrongly on top of the open panel.
        run->play(4);
        EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
        PopUpManager::current().closeAllPanels();
        // Gives the next panel time to open before the loop's condition counts the panels again.
        run->play(0.5);
    }
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("poi1_advance"); }, 5));
    run->play(1);
    player.tap(MapScreen::shownMap()->node(30001)->asTutorialBubble().back().bounds.center()); // taps its items
    run->play(1);
    EXPECT_TRUE(PopUpManager::current().getPanel(OpenPanelEvent::POI_START_PANEL.name));
}

/// All levels before the first gate are won, but no house.
TEST_F(FirstSessionTest, the_map_still_leads_to_a_house_that_was_closed)
{
    for (int level = 1; level <= 20; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    SetupMap::FIRST_RUN = false;
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
    const auto isHouseOpen = [] { return PopUpManager::current().getPanel(OpenPanelEvent::POI_UNLOCK_PANEL.name); };
    // Brings the player back to the plain map and waits for one particular instruction there.
    const auto comeTo = [&](const std::string& guidance) {
        return player.playUntil([&] {
            // The back key is held back while a tutorial is displayed, so it only closes panels.
            if (PopUpManager::current().panelsNo() > 0 && !TutorialsModel::isTutorialDisplayed())
                run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
            return PopUpManager::current().panelsNo() == 0 && Guidance::find().source == guidance;
        });
    };
    // The first visit is led by a tutorial. The house is then closed without being won, so the
    // next two visits have to be led by an arrow.
    for (const char* guidance : {"poi2_have_to_pass", "an arrow", "an arrow"}) {
        ASSERT_TRUE(comeTo(guidance)) << guidance;
        run->play(1);
        player.tap(Guidance::find().tapPositions.front());
        ASSERT_TRUE(player.playUntil(isHouseOpen)) << guidance;
        ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("pois_find_items"); }));
        run->play(3);
        while (TutorialsModel::isTutorialDisplayed()) { // the player taps the tutorials away
            // Taps close to the corner, away from the middle of the screen. The house itself stays
            // open and is closed by comeTo() in the next round.
            player.tap(Point{5, 5});
            run->play(0.4);
        }
    }
}

/// All other levels and houses are won. The player closes the last house twice, and opens it again the next day.
TEST_F(FirstSessionTest, the_tutorial_about_the_last_key_comes_each_time_the_house_opens)
{
    UserModel& user = UserModel::current();
    for (int level = 1; level <= LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE; ++level)
        user.saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    // Houses before the third one are won. The third only gets its items, so it is the one that
    // remains to be opened.
    for (const LevelVO* house : LevelsModel::current().pois())
        if (house->number <= LevelsModel::THIRD_POI_LEVEL_NO) {
            if (house->number < LevelsModel::THIRD_POI_LEVEL_NO)
                user.saveUserScore("endSuccess", {.levelNo = house->number, .score = 500, .stars = 1});
            // Added one by one with a different string each: for `level` 3 and an amount of 2
            // these are "31" and "32". The strings of different houses stay apart as long as
            // amounts are below ten.
            for (const RequiredItem& item : house->requiredItems)
                for (int no = 1; no <= item.amount; ++no)
                    ItemsModel::current().addItem(item.name, 1, std::to_string(10 * house->level + no));
        }
    // Three openings: two in the same session, and one after a new start.
    for (const bool isNextDay : {false, false, true}) {
        if (isNextDay)
            start();
        MapPlayer willing([this](double seconds) { run->play(seconds); });
        // Also stops when a level begins. If the house is started without its tutorial, the next
        // check fails at once instead of after the full waiting time.
        ASSERT_TRUE(willing.playUntil(
            [] {
                return TutorialsModel::isTutorialDisplayed("poi3_start") ||
                       GameRun::screenName() == ScreensMap::GAME_SCREEN;
            },
            100));
        ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("poi3_start")) << willing.log();
        run->play(3);
        player.tap(*MapPlayer::shownTutorial()->childByName("tutorialMessage"));
        run->play(1);
        // The tap before has closed the tutorial. The back key now closes the house, so the next
        // round starts from the map.
        run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
        run->play(1);
    }
}

/// The player wins the house on another device while a tutorial on this one waits for a tap on it.
TEST_F(FirstSessionTest, a_tutorial_does_not_wait_for_a_house_that_was_won_elsewhere)
{
    using Levels = LevelsModel;
    // The cases build on one another in a single test: each keeps the levels, the house and the
    // key of the one before, so their order matters.
    const struct {
        const char* tutorial;
        int levels, house; // the levels that are won, and the house that is ready
    } cases[] = {{"poi1_advance", 5, Levels::FIRST_POI_LEVEL_NO},
                 {"poi2_advance", 10, Levels::SECOND_POI_LEVEL_NO},
                 {"poi3_have_to_pass_r", Levels::LAST_LEVEL_BEFORE_FIRST_GATE, Levels::THIRD_POI_LEVEL_NO}};
    const auto win = [](int level) { CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1}); };
    for (const auto& [tutorial, levels, house] : cases) {
        SCOPED_TRACE(tutorial);
        for (int level = 1; level <= levels; ++level)
            win(level);
        // A copy, since start() comes before its last use and may load the levels again.
        const LevelVO goal = *Levels::current().getLevel(house);
        for (const RequiredItem& item : goal.requiredItems)
            for (int no = 1; no <= item.amount; ++no)
                ItemsModel::current().addItem(item.name, 1, std::to_string(10 * goal.level + no));
        run->play(1);
        start();
        MapPlayer willing([this](double seconds) { run->play(seconds); });
        ASSERT_TRUE(
            willing.playUntil([tutorial = tutorial] { return TutorialsModel::isTutorialDisplayed(tutorial); }, 100))
            << willing.log();

        const Value record = Value::record();
        // The three lists belong together by position, so each gets one more entry: the number of
        // the house, its one star and its score of 500. Levels 1 to 5, for example, are then
        // followed by the first house.
        for (const auto& [list, value] : {std::pair("levelNums", house), {"levelStars", 1}, {"highScores", 500}}) {
            // Copied before the entry is added, so the stored record stays as it is and only the
            // server's next answer contains the win.
            const Value all = storedRecord()["userData"][list].copy();
            all.add(value);
            record.set(list, all);
        }
        server.changeGameStartResponses(Value::record({{"userData", record}}));
        run->suspend(660); // so long that the game loads the player's record again
        run->play(8);
        // Makes sure that the win from the other device has arrived. Without it, the checks below
        // would say nothing about this case.
        ASSERT_TRUE(UserModel::current().isLevelFinished(house));
        // Another tutorial may have taken the place of the old one. It is followed first, so that
        // it does not keep the map locked.
        if (const TutorialPanel* hint = MapPlayer::shownTutorial()) {
            MapPlayer::followTutorial(*hint, player);
            run->play(2);
        }
        EXPECT_FALSE(TutorialsModel::isTutorialDisplayed(tutorial));
        EXPECT_TRUE(MapScreen::mapTouchSheet()->enabled);
        // Takes the prepared answer back, so the next case does not receive this record again.
        server.changeGameStartResponses(Value::record());
        // Wins the house in the usual way too, together with its key, as the next case expects it
        // to be done.
        win(house);
        ItemsModel::current().addItem(ItemsModel::KEY, 1, std::to_string(goal.level));
    }
}

TEST_F(FirstSessionTest, the_first_booster_is_free_and_more_are_given)
{
    for (int level = 1; level < 7; ++level)
        UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
    SetupMap::FIRST_RUN = false;
    // Read before the level opens, so that the reward of the tutorial is not yet included.
    const int before = HelpersModel::current().getAmount(HelpersModel::MAG_GLASS);
    ASSERT_TRUE(player.openLevel(7));
    ASSERT_TRUE(player.playUntil([] { return TutorialsModel::isTutorialDisplayed("level2_1_helper"); }));
    run->play(0.5);
    EXPECT_TRUE(followTutorial());
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed());
    const int reward = HelpersModel::current().getHelper(HelpersModel::MAG_GLASS)->rewardNo();
    // The full reward is still there after the booster was used once, which shows that this use
    // was free.
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::MAG_GLASS), before + reward);
    run->play(2);
    EXPECT_TRUE(std::ranges::any_of(player.board()->allTiles(), &Tile::isHinted))
        << "the magnifying glass shows a pair";
}

struct BoosterTutorialTest : FirstSessionTest {
    static Point boosterPosition(const char* booster)
    {
        return LevelPlayer::gameScreen().getHelperAsTutorialBubble(booster).bounds.center();
    }
    /// Follows all tutorials until none has come for two seconds.
    void followTutorials()
    {
        int steps = 0;
        // The round with a tutorial sets the count to 0 and the loop raises it to 1, so three more
        // quiet rounds follow. With the half second at the end of each round this makes the two
        // seconds.
        for (int quiet = 0; quiet < 4; ++quiet, ++steps) {
            // A tutorial that keeps coming back fails here after 40 rounds.
            ASSERT_LT(steps, 40) << "after " << seenTutorials.back();
            if (followTutorial())
                quiet = 0;
            run->play(0.5);
        }
    }
    /// Checks that the first tap on a booster opens its tutorial, and the second one uses it for free.
    void expectTutorial(const char* booster)
    {
        SCOPED_TRACE(booster);
        const int coins = UserModel::current().coins();
        // An ASSERT, since the next line uses the result as a pointer.
        ASSERT_TRUE(TutorialsModel::unseenHelperTutorial(booster));
        // Copied now, because after the second tap the booster has no unseen tutorial left to ask
        // for.
        const std::string tutorial = TutorialsModel::unseenHelperTutorial(booster)->id;
        player.tap(boosterPosition(booster));
        run->play(0.5);
        EXPECT_TRUE(TutorialsModel::isTutorialDisplayed(tutorial));
        // The first tap must only open the explanation and not start the booster.
        EXPECT_NE(GameModel::current().activeHelper, booster);
        player.tap(boosterPosition(booster));
        run->play(0.3);
        EXPECT_EQ(GameModel::current().activeHelper, booster);
        EXPECT_FALSE(TutorialsModel::unseenHelperTutorial(booster));
        // Leaves time for the booster to finish, so coins that were charged late would also be
        // noticed.
        run->play(6);
        EXPECT_EQ(UserModel::current().coins(), coins);
    }
};

/// The player has won 40 levels without seeing any tutorial.
TEST_F(BoosterTutorialTest, no_booster_costs_coins_before_its_tutorial)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    Random::current().seed(1); // in some deals the first tile is removed by a single tap, which can't be undone
    ASSERT_TRUE(player.openLevel(41));
    followTutorials();
    EXPECT_NE(std::ranges::find(seenTutorials, "level_helper_bomb"), seenTutorials.end())
        << "the bomb's tutorial comes by itself";
    for (const char* booster :
         {HelpersModel::SHUFFLE, HelpersModel::MAG_GLASS, HelpersModel::LAMP, HelpersModel::UNDO}) {
        // Takes at least one pair before each booster, and goes on until there is something to
        // undo. UNDO, the last in the list, needs this.
        do // undo can't restore tiles that a bomb has hit, which are removed one by one
            ASSERT_TRUE(player.takePair());
        while (!BoardUtils::current().hasUndoTiles());
        run->play(1.5);
        expectTutorial(booster);
    }
    constexpr int HOUSE = 30016;
    ASSERT_TRUE(player.openLevel(HOUSE));
    // Plays until less than 25 is left of the house's time, so that the clock is tapped when time
    // is short.
    ASSERT_TRUE(player.playUntil([] { return GameModel::current().timeLeft() < 25; }, 1200));
    followTutorials();
    expectTutorial(HelpersModel::CLOCK);
}

struct BombTutorialTest : BoosterTutorialTest {
    static constexpr int HOUSE = 30004;

    /// The player has won all levels before the second house, where the bomb is taught.
    void SetUp() override
    {
        BoosterTutorialTest::SetUp();
        Progress::winLevelsUpTo(9);
        SetupMap::FIRST_RUN = false;
    }
    // Leaves the player in the second house with the bomb's tutorial open and not yet followed, so
    // that the test can make the decisive tap itself.
    void playUntilTutorial()
    {
        ASSERT_TRUE(player.openLevel(HOUSE));
        followTutorials();
        EXPECT_FALSE(HelpersModel::current().bombIsUnlocked());
        expectToolTip("tooltip_unlockHelper_bomb");
        ASSERT_TRUE(player.playUntil(
            [&] {
                // Has to be asked before followTutorial(), which would otherwise carry out this
                // tutorial as well.
                if (TutorialsModel::isTutorialDisplayed("poi_2_2_helper"))
                    return true;
                if (!followTutorial())
                    player.followSolution();
                return false;
            },
            300));
        run->play(0.5);
    }
    /// Holds a finger on the bomb and checks the text of its tooltip.
    void expectToolTip(const char* key)
    {
        // The finger stays down while time passes, since the tooltip belongs to a long touch and
        // not to a tap. The touch is ended below with the same id.
        Touches::current().begin(1, boosterPosition(HelpersModel::BOMB));
        run->play(1);
        const auto* toolTip = dynamic_cast<const Container*>(GameRun::find(Context::stage(), "helperToolTip"));
        ASSERT_TRUE(toolTip);
        // Compares with the text that LangManager returns for the key, so the check does not
        // depend on the wording.
        EXPECT_TRUE(std::ranges::any_of(toolTip->children(), [key](const auto& child) {
            const auto* field = dynamic_cast<const TextField*>(child.get());
            return field && field->text() == LangManager::current().getLang(key);
        })) << key;
        Touches::current().end(1, boosterPosition(HelpersModel::BOMB));
        // Gives the tooltip time to disappear before the test goes on.
        run->play(2);
    }
    // Knows only the tutorials that went through followTutorial(). One that a test answers with
    // its own tap is not in the list.
    bool hasSeen(const char* step) const { return std::ranges::find(seenTutorials, step) != seenTutorials.end(); }
};

TEST_F(BombTutorialTest, the_bomb_is_taught_once_in_the_second_house)
{
    playUntilTutorial();
    EXPECT_TRUE(hasSeen("poi_2_1_helper"));
    // Read before the tap, because the tutorial gives bombs at that moment, and the coins must be
    // the same at the end.
    const int coins = UserModel::current().coins(), bombs = HelpersModel::current().getAmount(HelpersModel::BOMB);
    player.tap(boosterPosition(HelpersModel::BOMB));
    run->play(0.3);
    EXPECT_EQ(GameModel::current().activeHelper, HelpersModel::BOMB);
    EXPECT_GT(HelpersModel::current().getAmount(HelpersModel::BOMB), bombs) << "the tutorial gives some bombs";
    followTutorials();
    EXPECT_TRUE(hasSeen("level1_helper_bomb") && hasSeen("level2_helper_bomb")) << "tutorials about throwing the bomb";
    EXPECT_EQ(UserModel::current().coins(), coins);

    ASSERT_TRUE(player.openLevel(10));
    followTutorials();
    // This is the tutorial that comes by itself to players who reach level 41 without having seen
    // one. Here the bomb has been taught in the house, so it must not come.
    EXPECT_FALSE(hasSeen("level_helper_bomb"));
    EXPECT_FALSE(TutorialsModel::unseenHelperTutorial(HelpersModel::BOMB));
    // The same touch showed the text about unlocking before the tutorial. Now it has to show the
    // description.
    expectToolTip("helper_bomb_descr");
}

TEST_F(BombTutorialTest, the_tutorial_about_time_is_skipped_if_there_is_no_time_limit)
{
    // Added before the house is opened, so that the level already starts without a time limit.
    ItemsModel::current().addItem(ItemsModel::INFINITY_TIME, 1, "2");
    playUntilTutorial();
    EXPECT_TRUE(GameModel::current().isInfinityTime());
    // playUntilTutorial() has followed the tutorials up to the bomb's, so a tutorial about time
    // would be in the list by now.
    EXPECT_FALSE(hasSeen("poi_2_1_helper"));
}

} // namespace
