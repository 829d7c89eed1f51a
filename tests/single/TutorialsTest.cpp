// Opens each tutorial in the running game, and tests what happens when the player reacts to it in different ways.
#include "DeviceRotation.h"
#include "LevelPlayer.h"
#include "MapPlayer.h"
#include "PanelFaults.h"
#include "Progress.h"
#include "codec/Pixels.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/LiveOpsEvent.h"
#include "events/MapEvent.h"
#include "events/MapInit.h"
#include "events/OpenAlertEvent.h"
#include "events/OpenPanelEvent.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/LiveOpsModel.h"
#include "model/LivesModel.h"
#include "model/MapMerchantModel.h"
#include "model/TutorialStep.h"
#include "services/CallsMap.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/game/Board.h"
#include "view/game/BoardTaps.h"
#include "view/game/BoardTutorials.h"
#include "view/map/Map.h"
#include "view/map/MapFlow.h"
#include "view/map/MapLevelPoi.h"
#include "view/panels/events/ExampleEvents.h"
#include "view/panels/level/LevelStartPanel.h"
#include "view/panels/tutorial/TutorialPanel.h"
#include "view/screens/GameScreen.h"
#include "view/screens/MapScreen.h"

#include <set>

namespace {

// The order of these values matters, because their numbers are used as well. SetUp picks the
// window with them, and the test of all worlds compares them with the remainder of a world's
// number. A new reaction needs an entry in REACTIONS, a window size at the same place and a case
// in testTutorial.
enum class Reaction {
    TAPS_HIGHLIGHT,
    TAPS_TEXT,
    TAPS_OUTSIDE,
    TAPS_REPEATEDLY,
    PRESSES_BACK,
    ROTATES_DEVICE,
    ROTATES_DURING_TAP,
    CLOSES_ALERT
};
// GoogleTest builds test names from the second element, so each has to be unique and made of
// letters, digits and underscores. The length of this array also decides how the later worlds are
// spread over the reactions.
constexpr std::pair<Reaction, const char*> REACTIONS[] = {
    {Reaction::TAPS_HIGHLIGHT, "taps_the_highlight"},
    {Reaction::TAPS_TEXT, "taps_the_text"},
    {Reaction::TAPS_OUTSIDE, "taps_outside"},
    {Reaction::TAPS_REPEATEDLY, "taps_repeatedly"},
    {Reaction::PRESSES_BACK, "presses_the_back_key"},
    {Reaction::ROTATES_DEVICE, "rotates_the_device"},
    {Reaction::ROTATES_DURING_TAP, "rotates_the_device_during_a_tap"},
    {Reaction::CLOSES_ALERT, "closes_an_alert_above_it"}};

/// The size of the window for each reaction, so that all tutorials are tested on phones and tablets, wide and upright.
constexpr std::pair<int, int> WINDOW_SIZES[] = {{540, 960},  {768, 1024}, {1024, 768}, {540, 960},
                                                {1170, 540}, {540, 1170}, {540, 960},  {960, 540}};

// Each test of this fixture runs once for every reaction. A test prepares some progress and calls
// playUntil, which alternates between looking for a new tutorial and letting MapPlayer do the next
// step. A tutorial goes through testTutorial only the first time its id comes up.
struct TutorialsTest : GameTest, testing::WithParamInterface<std::pair<Reaction, const char*>> {
    // The lambda reads run when it is called and not when the fixture is constructed, so the
    // player keeps working with the current run after a test has called SetUp again.
    LevelPlayer levelPlayer{[this](double seconds) { run->play(seconds); }};
    // Ids of the tutorials that testTutorial has received. SetUp doesn't clear them, so in a test
    // with several cases they add up, and a tutorial from an earlier case isn't tested again in a
    // later one.
    std::set<std::string> seenTutorials;

    TutorialsTest() { showsTutorials = true; }
    // Some tests also call this directly, to begin each of their cases with a new game.
    void SetUp() override
    {
        GameTest::SetUp();
        // With a fixed seed, the random choices are the same in each run, so a failure can be
        // repeated.
        Random::current().seed(1);
        // The reaction's number is the index: TAPS_OUTSIDE is 2, for example, and gets the window
        // of 1024 by 768.
        const auto& [width, height] = WINDOW_SIZES[static_cast<size_t>(GetParam().first)];
        Window::current().resize(width, height);
        UserModel::current().setLocale("de"); // the language with the longest texts
        run->play(1);
    }

    // Returns a copy, which stays usable when the panel is closed or replaced while the game plays
    // on.
    static TutorialVO stepOf(const TutorialPanel& tutorial) { return tutorial.initObj.as<TutorialInit>().step; }

    static Point textCenter(const TutorialPanel& tutorial)
    {
        return tutorial.childByName("tutorialMessage")->bounds(Context::stage()).center();
    }

    /// Whether the tutorial's text is on top. The tutorial before it may still be fading out.
    static bool isTextOnTop(const TutorialPanel& tutorial)
    {
        const DisplayObject* top = Context::stage().hitTest(textCenter(tutorial));
        // Climbs from the touched object through its parents until it meets a tutorial panel. Any
        // tutorial panel will do, not just the given one. If there is none, the climb ends with
        // null, which the caller gets as false.
        while (top && !dynamic_cast<const TutorialPanel*>(top))
            top = top->parent();
        return top;
    }

    /// Describes everything below a tutorial that a touch could change.
    static std::string describeGame()
    {
        // The result is only meant to be compared with an earlier one. On the game screen with 40
        // tiles, an empty activeHelper and five lives, it ends in ", 40 tiles, in hand: , lives:
        // 5". A reaction that takes tiles, opens a panel or costs a life therefore shows up as a
        // different text.
        std::string all = GameRun::screenName() + (ScreensManager::current().isChanging() ? " leaves" : "");
        // Tutorials are left out, since one that closes or is replaced is no change to the game
        // below it.
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* panel = dynamic_cast<const Panel*>(child.get());
                panel && panel->isVisible() && !dynamic_cast<const TutorialPanel*>(panel))
                all += ", " + panel->name;
        const GameModel& game = GameModel::current();
        if (GameRun::screenName() == ScreensMap::GAME_SCREEN)
            all += ", " + std::to_string(game.tilesLeft()) + " tiles, in hand: " + game.activeHelper +
                   (game.playing ? "" : ", over");
        return all + ", lives: " + std::to_string(LivesModel::current().fullLives());
    }

    /// Points on the screen where a touch reaches the highlighted things, and points where the tutorial takes it.
    static std::pair<std::vector<Point>, std::vector<Point>> findTouchPoints(const TutorialPanel& tutorial)
    {
        // Tries the centers of squares of 24 units: 12, 36, 60 and so on. A highlight narrower
        // than that can fall between the points. The columns are walked from left to right and
        // each from top to bottom, so the first point found is in the leftmost column.
        constexpr double GRID_STEP = 24;
        const std::vector<BubbleVO> open = stepOf(tutorial).touchAreas();
        std::vector<Point> highlighted, outside;
        for (double x = GRID_STEP / 2; x < AlignUtil::STAGE_WIDTH; x += GRID_STEP)
            for (double y = GRID_STEP / 2; y < AlignUtil::STAGE_HEIGHT; y += GRID_STEP) {
                const Point place{x, y};
                const DisplayObject* hit = Context::stage().hitTest(place);
                const auto bubble =
                    std::ranges::find_if(open, [place](const BubbleVO& each) { return each.contains(place); });
                // What decides is the object that really gets the touch. If it belongs to the
                // tutorial, the touch is blocked there, even if the place lies within a touch
                // area.
                const bool isTutorialHit = hit->isDescendantOf(tutorial);
                if (isTutorialHit) {
                    outside.push_back(place);
                    continue;
                }
                highlighted.push_back(place);
                // A touch that gets past the tutorial must lie in a touch area and reach that
                // area's target or something inside it. Otherwise the player could use other parts
                // of the game while the tutorial is open. The comparison with end() has to come
                // first, because bubble can't be read without a match.
                EXPECT_TRUE(bubble != open.end() && bubble->target && hit->isDescendantOf(*bubble->target.get()))
                    << "a touch at " << x << ", " << y << " reaches " << hit->name;
            }
        return {highlighted, outside};
    }

    /// Checks that the map shows no arrow besides the tutorial's, and that no house's sign is behind its items.
    static void checkArrowsAndSigns()
    {
        // Nothing is checked when no map is shown or while a panel is open.
        const Map* map = MapScreen::shownMap();
        if (!map || PopUpManager::current().panelsNo() > 0)
            return;
        EXPECT_FALSE(map->layer().childByName("arrow"));
        // The sign is measured in the coordinates of the map's layer, to be compared with the
        // slots of the house. Signs that are absent or hidden are passed over.
        for (const auto& [number, house] : map->pois())
            if (const DisplayObject* sign = house->childByName("sign"); sign && sign->isVisible())
                EXPECT_TRUE(intersect(sign->bounds(map->layer()), house->itemSlotsBounds()).isEmpty()) << number;
    }

    /// Checks that everything to which the tutorial's arrows point is on the screen, and not behind the message.
    static void checkArrowTargets(const TutorialPanel& tutorial)
    {
        // Message and arrows are compared in stage coordinates. Only the point to which an arrow
        // leads is checked, so the arrow's own picture may overlap the message.
        const Rect message = tutorial.childByName("tutorialMessage")->bounds(Context::stage());
        for (const auto& arrow : stepOf(tutorial).arrows)
            EXPECT_TRUE(AlignUtil::stageRect().contains(arrow.position) && !message.contains(arrow.position))
                << "an arrow points to " << arrow.position.x << ", " << arrow.position.y;
    }

    /// Checks that the message of a tutorial about a panel is on the screen, and that it covers neither the highlights
    /// nor a text of the panel. Labels of buttons don't count, since only highlighted buttons can be tapped.
    static void checkMessagePlace(const TutorialPanel& tutorial)
    {
        constexpr double SHADOW_WIDTH = 12;
        // Without a panel, the tutorial is about the map or the board, and the place of its
        // message isn't checked here.
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        if (!panel)
            return;
        const auto& view = dynamic_cast<const Container&>(*tutorial.childByName("tutorialMessage"));
        for (const std::string& fault : PanelFaults::find(view))
            ADD_FAILURE() << fault;
        // The bounds include the shadow, which may stick out or lie over a text. It is cut off on
        // all four sides: a picture at 20, 40 of 300 by 100 becomes a message at 32, 52 of 276 by
        // 76.
        const Rect picture = view.bounds(Context::stage());
        const Rect message{picture.x + SHADOW_WIDTH, picture.y + SHADOW_WIDTH, picture.width - 2 * SHADOW_WIDTH,
                           picture.height - 2 * SHADOW_WIDTH};
        // The union equals the stage only if the message lies completely within it. A message that
        // sticks out by 5 units at the left makes the union 5 units wider.
        EXPECT_EQ(unite(AlignUtil::stageRect(), message), AlignUtil::stageRect());
        for (const BubbleVO& bubble : stepOf(tutorial).bubbles)
            EXPECT_TRUE(intersect(message, bubble.bounds).isEmpty()) << "it covers a highlight";
        expectNoTextBelow(message, *panel);
    }
    // Walks through the view and everything in it. A hidden object or a button ends the walk for
    // its whole branch, so the texts inside them are never compared.
    static void expectNoTextBelow(const Rect& message, const DisplayObject& view)
    {
        if (!view.isVisible() || dynamic_cast<const Button*>(&view))
            return;
        if (const auto* text = dynamic_cast<const TextField*>(&view)) {
            // Compares the letters and not the whole text field, which can have empty space that
            // the message may cover. The matrix brings the letters from the field's own
            // coordinates into those of the message.
            const Rect letters = text->matrixTo(nullptr).boundsOf(PanelFaults::letterBounds(*text));
            EXPECT_TRUE(intersect(message, letters).isEmpty()) << "it covers " << text->text();
        }
        if (const auto* container = dynamic_cast<const Container*>(&view))
            for (const Ref<DisplayObject>& child : container->children())
                expectNoTextBelow(message, *child);
    }

    // Checks how the tutorial looks, describes the game, lets the player react once and compares.
    // The panel can disappear whenever the game plays on, so after each wait the code asks the
    // weak reference or the model before it relies on the panel.
    void testTutorial(const TutorialPanel& tutorial)
    {
        const TutorialVO step = stepOf(tutorial);
        // The id is recorded before anything is checked. A tutorial that closes by itself during
        // the first second therefore counts as seen too, and a second appearance is left to the
        // caller.
        if (!seenTutorials.insert(step.id).second)
            return;
        SCOPED_TRACE(step.id);
        const Reaction deed = GetParam().first;
        const Weak<const TutorialPanel> shown = &tutorial;
        // The patient reactions wait 1.1 seconds in all, and after the first 0.5 the text has to
        // be on top. A player who taps repeatedly begins at once, while the tutorial may still be
        // appearing.
        if (deed != Reaction::TAPS_REPEATEDLY) {
            run->play(0.5);
            EXPECT_TRUE(!shown || isTextOnTop(tutorial)) << "another view covers it";
            run->play(0.6);
        }
        if (!shown || !TutorialsModel::isTutorialDisplayed(step.id))
            return;
        checkArrowsAndSigns();
        checkMessagePlace(tutorial);
        checkArrowTargets(tutorial);
        // Taken after the wait and right before the reaction, so that a difference later on comes
        // from the reaction and not from something that was still opening.
        const std::string before = describeGame();
        const Point sentence = textCenter(tutorial);
        // Tutorials of this type only want to be read. A tap may close them, so the check at the
        // end doesn't demand that they stay open.
        const bool isRead = step.type == TutorialVO::Type::SIMPLE_CLICK;
        // The repeated taps all go to the text and need no other points. Skipping the search also
        // skips its expectations, which are meant for a tutorial that has finished opening.
        const auto [highlighted, outside] = deed == Reaction::TAPS_REPEATEDLY
                                                ? std::pair<std::vector<Point>, std::vector<Point>>()
                                                : findTouchPoints(tutorial);
        switch (deed) {
        case Reaction::TAPS_HIGHLIGHT: {
            // If the highlight belongs to the whole playground, the tutorial is about tiles. A
            // pair takes two taps, so the rule that one tap is enough can't be applied, and
            // following the tutorial is left to the player who runs the test.
            const bool isOfTiles = GameRun::screenName() == ScreensMap::GAME_SCREEN &&
                                   std::ranges::any_of(step.touchAreas(), [](const BubbleVO& place) {
                                       return place.target.get() == &LevelPlayer::gameScreen().playground();
                                   });
            if (isRead || isOfTiles)
                return;
            // A fatal failure only leaves this method. The loop in playUntil notices it through
            // HasFatalFailure and stops as well.
            ASSERT_FALSE(highlighted.empty()) << "no highlighted thing can be tapped";
            levelPlayer.tap(highlighted.front()); // a point at the edge
            run->play(0.6);
            EXPECT_FALSE(TutorialsModel::isTutorialDisplayed(step.id)) << "one tap has to be enough";
            return;
        }
        case Reaction::TAPS_TEXT:
            levelPlayer.tap(sentence);
            break;
        case Reaction::TAPS_OUTSIDE:
            ASSERT_FALSE(outside.empty());
            levelPlayer.tap(outside.front());
            break;
        case Reaction::TAPS_REPEATEDLY:
            // Seven taps with 0.35 seconds after each give the tutorial about 2.5 seconds to
            // close. The loop ends as soon as it has, so that no further tap hits the game below.
            for (int taps = 0; taps < 7 && TutorialsModel::isTutorialDisplayed(step.id); ++taps) {
                levelPlayer.tap(sentence);
                run->play(0.35);
            }
            EXPECT_FALSE(TutorialsModel::isTutorialDisplayed(step.id)) << "repeated taps have to close it";
            // Tutorials that give the player a helper are exempt, and may count as completed even
            // when they were tapped away.
            EXPECT_TRUE(!TutorialStep::find(step.id).givenHelper.empty() ||
                        !TutorialsModel::hasCompletedTutorial(step.id))
                << "an unread tutorial must not count as completed";
            return;
        case Reaction::PRESSES_BACK:
            run->application.send(KeyEvent::KEY_DOWN, {KeyEvent::BACK});
            break;
        case Reaction::ROTATES_DEVICE:
            // Goes through rotations with the game open and around a return to it, and ends with
            // the game open again. After each one, the message and the arrows have to fit the new
            // size of the window.
            for (const DeviceRotation::RotationMoment moment :
                 {DeviceRotation::WHILE_GAME_IS_OPEN, DeviceRotation::BEFORE_RETURN_TO_GAME,
                  DeviceRotation::AFTER_RETURN_TO_GAME, DeviceRotation::WHILE_GAME_IS_OPEN}) {
                DeviceRotation::rotate(moment);
                run->play(0.2);
                // The panel is looked up again, because a rotation can replace it, and the
                // reference given to this method would then be out of date.
                if (const TutorialPanel* rotated = MapPlayer::shownTutorial()) {
                    checkMessagePlace(*rotated);
                    checkArrowTargets(*rotated);
                }
            }
            break;
        case Reaction::ROTATES_DURING_TAP:
            if (highlighted.empty())
                return;
            // The touch has to begin when the highlighted thing accepts it, or the rotation
            // wouldn't interrupt a real tap.
            run->play(LevelPlayer::secondsUntilTappable(highlighted.front()));
            Touches::current().begin(1, highlighted.front());
            run->play(0.05);
            // This reaction starts with a window of 540 by 960, which becomes 960 by 540 while the
            // finger is down. The touch ends at the same coordinates, where something else may be
            // by now.
            Window::current().resize(Window::current().height(), Window::current().width());
            Touches::current().end(1, highlighted.front());
            run->play(0.6);
            // Both outcomes are fine: the tap worked and the tutorial is gone, or the tap was lost
            // and the game is as before. Only a tutorial that stays open over a changed game is
            // wrong.
            EXPECT_TRUE(!TutorialsModel::isTutorialDisplayed(step.id) || describeGame() == before)
                << "it must not cover what the tap has opened";
            return;
        case Reaction::CLOSES_ALERT:
            Context::dispatcher().send(OpenAlertEvent::MESSAGE_ALERT);
            run->play(1);
            EXPECT_FALSE(MapPlayer::shownTutorial()) << "an alert covers it";
            EventsMap::close(OpenAlertEvent::MESSAGE_ALERT.name);
            run->play(0.5);
            EXPECT_TRUE(MapPlayer::shownTutorial()) << "it has to come back after the alert";
            break;
        }
        run->play(0.2);
        const bool isClosedByTap = isRead || TutorialStep::find(step.id).isOptional;
        // Only the reactions that left the switch with break get here. A rotation or an alert must
        // never close a tutorial. Taps on the text or outside and the back key may close one that
        // is only to be read or is optional. If it has to stay, the game below must not have
        // changed either.
        if (deed == Reaction::ROTATES_DEVICE || deed == Reaction::CLOSES_ALERT || !isClosedByTap) {
            EXPECT_TRUE(TutorialsModel::isTutorialDisplayed(step.id)) << "it must stay open";
            EXPECT_EQ(describeGame(), before);
        }
    }

    /// Waits a few seconds for a tutorial that comes by itself, and tests it. False if no new one has come.
    bool testNextTutorial()
    {
        // The wait depends on what the game is doing. It is 9 seconds at the chests of level 2, 4
        // seconds outside of play or with a panel open, 1 second on a board without a match so
        // far, and 0.1 seconds after that, so that long levels don't take too long.
        constexpr double MAX_SECONDS_TO_TUTORIAL = 4, MAX_SECONDS_AT_CHESTS = 9;
        const Board* board = LevelPlayer::board();
        // This is only true if there is a board, which is why the choice below can ask the board
        // for its matches.
        const bool isPlaying = GameModel::current().playing && board && PopUpManager::current().panelsNo() == 0;
        const bool isAtFirstChests =
            GameModel::current().levelNo() == 2 && EventsMap::isPanelOpen(OpenPanelEvent::CHESTS_PANEL.name);
        const double most = isAtFirstChests                  ? MAX_SECONDS_AT_CHESTS
                            : !isPlaying                     ? MAX_SECONDS_TO_TUTORIAL
                            : board->taps().matchesNo() == 0 ? 1
                                                             : 0.1;
        for (double waited = 0; waited < most && !MapPlayer::shownTutorial(); waited += 0.1)
            run->play(0.1);
        const TutorialPanel* tutorial = MapPlayer::shownTutorial();
        // testTutorial reports nothing, so the growing set tells whether the tutorial was new. For
        // a known one the result is false, and playUntil then lets the player follow it instead of
        // waiting for it to close.
        const size_t before = seenTutorials.size();
        if (tutorial)
            testTutorial(*tutorial);
        return seenTutorials.size() > before;
    }
    /// Does what the game asks for, and tests each tutorial that comes.
    void playUntil(const std::function<bool()>& isTrue, int mostSteps = 6000)
    {
        // Each call has a player of its own, so the log in the failure message only tells of this
        // call.
        MapPlayer player([this](double seconds) { run->play(seconds); });
        for (int steps = 0; steps < mostSteps && !isTrue() && !HasFatalFailure(); ++steps) {
            // The player acts only if no new tutorial was tested. Tutorials that follow each other
            // directly are thus all tested before the player does what they ask.
            if (!testNextTutorial())
                player.step();
            // Lost levels cost lives, and running out of them must not end the test.
            if (LivesModel::current().fullLives() == 0)
                LivesModel::current().refillLives();
        }
        // Shows the last 500 characters of the log. For a log of 1200 it starts at 700, and for a
        // shorter one at 0, so the start never lies beyond the end.
        EXPECT_TRUE(isTrue()) << "stuck after level " << UserModel::current().maxCompletedLevel() << "\n"
                              << player.log().substr(player.log().size() - std::min<size_t>(player.log().size(), 500));
    }
    // Records the levels as won with one star each, without playing them. Only the numbers from 1
    // to the given one are saved. Houses have numbers of their own, and tests that need them won
    // save them separately.
    static void win(int levels)
    {
        for (int level = 1; level <= levels; ++level)
            UserModel::current().saveUserScore("endSuccess", {.levelNo = level, .score = 500, .stars = 1});
        SetupMap::FIRST_RUN = false;
    }
    static void openMap(int world = 1)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
    }
    // The items are added before the map opens, so that the house can be ready as soon as the map
    // appears.
    static void openMapWithItemsFor(int house)
    {
        for (const LevelVO* each : LevelsModel::current().pois()) // earlier houses use up some of the items
            if (each->number <= house)
                for (const RequiredItem& item : each->requiredItems)
                    ItemsModel::current().addItem(item.name, item.amount, "1");
        openMap();
    }
    /// Reports a tutorial as read after it was closed unread, so that the next one can come.
    static void reportAsRead(const std::string& tutorial)
    {
        // Does nothing while another tutorial is open, so the report can't interrupt one that has
        // already followed.
        if (!MapPlayer::shownTutorial())
            Context::dispatcher().send(TutorialEvent::TRIGGER_TUTORIAL,
                                       {.trigger = "tutorialClosed", .triggerValue = tutorial});
    }
    // True as soon as the tutorial has come up, whether or not the player has completed it.
    bool hasSeen(const std::string& id) const { return seenTutorials.contains(id); }
    /// Players who tap tutorials away unread don't get those that would follow them.
    static bool skipsTutorials() { return GetParam().first == Reaction::TAPS_REPEATEDLY; }
};

// Plays a new game from its start until the first gate is open, and only then checks which
// tutorials came on the way. The order in which they came doesn't matter.
TEST_P(TutorialsTest, tutorials_up_to_the_first_gate)
{
    playUntil([] { return UserModel::current().isLockOpened(LevelsModel::FIRST_GATE_NO); });
    for (const char* id :
         {"level1_1_match", "level1_2_match", "level2_2_advance", "level2_2_play", "level2_4_prize", "level2_5_advance",
          "poi1_meet", "poi1_advance", "poi1_start", "gate1_meet", "level2_1_helper", "poi2_advance", "poi2_start",
          "gate2_meet", "level4_1_undo", "level2_2_2_helper", "poi3_start"})
        EXPECT_TRUE(hasSeen(id) || skipsTutorials()) << id;
}

/// The player overlooks the golden pair and taps blocked tiles.
TEST_P(TutorialsTest, tutorials_after_mistakes_in_the_first_level)
{
    // std::ranges::includes needs both ranges sorted, which sets always are.
    const std::set<std::string> expected{"bad_tiles_click1", "bad_tiles_click2", "level1_goldenTiles"};
    ASSERT_TRUE(levelPlayer.openLevel(1));
    for (int steps = 0; steps < 60 && !std::ranges::includes(seenTutorials, expected); ++steps) {
        if (testNextTutorial()) {
            // The second tutorial about blocked tiles follows the first one only if that was read.
            // Some reactions close it in another way, so it is reported as read here.
            if (hasSeen("bad_tiles_click1"))
                reportAsRead("bad_tiles_click1");
            continue;
        }
        const Board* board = LevelPlayer::board();
        if (!board)
            break;
        // This tutorial leaves the choice of tiles to the player, so the loop goes on tapping
        // while it is open. Any other tutorial is followed as soon as there was time to read it.
        const bool mayChoose = TutorialsModel::isTutorialDisplayed("bad_tiles_click2");
        if (MapPlayer::shownTutorial() && !mayChoose) {
            run->play(4); // time to read it
            // Asked again, since the tutorial may have closed during the four seconds.
            if (const TutorialPanel* tutorial = MapPlayer::shownTutorial())
                MapPlayer::followTutorial(*tutorial, levelPlayer);
            continue;
        }
        const BoardUtils& utils = board->boardUtils();
        const auto pairs = utils.getSelectablePairs();
        // The first tile is enough to judge a pair, since its two tiles match. By taking other
        // pairs, the player leaves the golden one lying until the game points it out.
        const auto plain = std::ranges::find_if(pairs, [](const auto& pair) { return !pair[0]->isGolden(); });
        if (!hasSeen("bad_tiles_click1")) {
            // Taps every tile that is visible but can't be selected, which brings the first
            // tutorial about blocked tiles.
            for (const ITile* tile : utils.getAllVisibleTilesByArray())
                if (!std::ranges::count(utils.grid().getSelectableTiles(), tile))
                    levelPlayer.tap(static_cast<const Tile&>(*tile));
        } else if (plain != pairs.end()) {
            levelPlayer.tap(static_cast<const Tile&>(*(*plain)[0]));
            levelPlayer.tap(static_cast<const Tile&>(*(*plain)[1]));
        }
        run->play(0.5);
    }
    EXPECT_TRUE(std::ranges::includes(seenTutorials, expected) || skipsTutorials())
        << testing::PrintToString(seenTutorials);
}

// The player has the items for the house from the start, so 40 steps are enough. The low limit
// makes the test fail soon if the tutorials don't come.
TEST_P(TutorialsTest, tutorials_at_the_first_house)
{
    win(5);
    openMapWithItemsFor(LevelsModel::FIRST_POI_LEVEL_NO);
    playUntil([this] { return hasSeen("poi1_advance") && (hasSeen("poi1_start") || skipsTutorials()); }, 40);
}

TEST_P(TutorialsTest, tutorials_at_the_second_house)
{
    // The ten levels don't include the first house, which has to be won as well before the second
    // one is next.
    win(10);
    UserModel::current().saveUserScore("endSuccess",
                                       {.levelNo = LevelsModel::FIRST_POI_LEVEL_NO, .score = 500, .stars = 1});
    openMapWithItemsFor(LevelsModel::SECOND_POI_LEVEL_NO);
    playUntil([this] { return hasSeen("poi2_advance") && hasSeen("poi2_start"); }, 40);
}

TEST_P(TutorialsTest, tutorials_at_a_gate_whose_houses_are_not_won)
{
    win(LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE);
    openMap();
    // The two waits follow each other, because the player only comes to replay a level for its
    // item after learning that items are needed.
    playUntil([this] { return hasSeen("poi2_have_to_pass") && hasSeen("pois_find_items"); }, 200);
    playUntil([this] { return hasSeen("level_again_start_i"); }, 100);
}

TEST_P(TutorialsTest, tutorials_at_a_gate_whose_last_house_is_not_won)
{
    // The tutorial depends on whether the player already has the items for the third house. Both
    // cases expect different ids, so it does no harm that the seen ones are kept.
    for (const bool isReady : {false, true}) {
        SetUp();
        win(LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE);
        for (const int house : {LevelsModel::FIRST_POI_LEVEL_NO, LevelsModel::SECOND_POI_LEVEL_NO})
            UserModel::current().saveUserScore("endSuccess", {.levelNo = house, .score = 500, .stars = 1});
        if (isReady)
            openMapWithItemsFor(LevelsModel::THIRD_POI_LEVEL_NO);
        else
            openMap();
        playUntil(
            [&] {
                return isReady ? hasSeen("poi3_have_to_pass_r") && (hasSeen("poi3_start") || skipsTutorials())
                               : hasSeen("poi3_have_to_pass_l");
            },
            60);
    }
}

TEST_P(TutorialsTest, tutorials_when_only_stars_are_missing)
{
    win(LevelsModel::LAST_LEVEL_BEFORE_FIRST_GATE);
    openMap();
    // Gives the map time to open its own panels. They are closed before the event asks the map to
    // choose again what it points to.
    run->play(6);
    PopUpManager::current().closeAllPanels();
    Context::dispatcher().send(MapEvent::SET_FOCUS_AND_HIGHLIGHT);
    // Also waits until the tutorial is gone, so that the panel of the level doesn't open below it.
    playUntil([this] { return hasSeen("pois_find_stars") && !MapPlayer::shownTutorial(); }, 20);
    // Set before the panel opens, because the tutorial to expect depends on this value.
    LevelStartPanel::PLAY_AGAIN_ITEM = "s";
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 3);
    playUntil([this] { return hasSeen("level_again_start_s"); }, 5);
}

TEST_P(TutorialsTest, tutorials_about_tiles_that_need_only_one_tap)
{
    // Each case pairs a tutorial with a change that turns an ordinary tile into the one the
    // tutorial is about. This way the test doesn't depend on such a tile turning up by chance.
    const std::pair<const char*, std::function<void(Tile&)>> cases[] = {
        {"meet_incidental_bomb", [](Tile& tile) { tile.setHelper(ITile::INCIDENTAL_BOMB); }},
        {"meet_incidental_hint", [](Tile& tile) { tile.setHelper(ITile::INCIDENTAL_HINT); }},
        {"meet_incidental_time", [](Tile& tile) { tile.convertToTimeTile(); }}};
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    // These tutorials could come up in the same level and would take the place of the expected
    // one, so they count as completed from the start.
    TutorialsModel::current().loadCompletedTutorials(
        Value::record({{"level_helper_bomb", true}, {"level1_helper_bomb", true}}));
    for (const auto& [tutorial, change] : cases) {
        ASSERT_TRUE(levelPlayer.openLevel(30));
        run->play(3);
        PopUpManager::current().closeAllPanels(); // the panel with the level's goal
        const Board& board = *LevelPlayer::board();
        change(*static_cast<Tile*>(board.boardUtils().grid().getSelectableTiles().front()));
        // The tile was changed behind the game's back, so the board is asked directly to look for
        // a fitting tutorial.
        board.tutorials().checkMatchTutorial(true);
        playUntil([&] { return hasSeen(tutorial); }, 20);
    }
}

TEST_P(TutorialsTest, tutorials_when_the_player_finds_no_pair)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    // The first case only waits while pairs are left, until the game offers its help. In the
    // second one no free pair is left, and two other tutorials have to come.
    for (const bool isDeadEnd : {false, true}) {
        ASSERT_TRUE(levelPlayer.openLevel(30));
        for (int looks = 0; looks < 5; ++looks)
            testNextTutorial();
        // Tutorials from the start of the level are followed to their end, since one that is still
        // open would keep the expected ones away.
        while (MapPlayer::shownTutorial())
            MapPlayer::followTutorial(*MapPlayer::shownTutorial(), levelPlayer), run->play(1);
        PopUpManager::current().closeAllPanels(); // the panel with the level's goal
        if (isDeadEnd)
            LevelPlayer::leaveNoFreePair();
        const std::set<std::string> expected = isDeadEnd ? std::set<std::string>{"level3_1_helper", "level3_2_helper"}
                                                         : std::set<std::string>{"level_helper_shuffle"};
        // Waits at least 60 seconds of play in steps of 0.1, as the help comes only after the
        // player has been idle for a while.
        for (int looks = 0; looks < 600 && !std::ranges::includes(seenTutorials, expected); ++looks) {
            run->play(0.1);
            // The event makes the board look for free pairs again. It is held back while a
            // tutorial is open, so that it doesn't trigger anything below it.
            if (isDeadEnd && !MapPlayer::shownTutorial())
                Context::dispatcher().send(BoardEvent::BOARD_STABLE);
            const TutorialPanel* tutorial = MapPlayer::shownTutorial();
            if (!tutorial)
                continue;
            testTutorial(*tutorial);
            // Asked again, because the reaction in testTutorial may have closed or replaced the
            // panel.
            if (tutorial = MapPlayer::shownTutorial(); tutorial) {
                run->play(1.2);
                MapPlayer::followTutorial(*tutorial, levelPlayer);
            }
        }
        EXPECT_TRUE(std::ranges::includes(seenTutorials, expected)) << testing::PrintToString(seenTutorials);
    }
}

/// Tests the first world with each reaction, but each later world with only one of them.
TEST_P(TutorialsTest, tutorials_after_the_last_level_of_a_world)
{
    for (int world = 1; world <= SetupMap::MAPS; ++world) {
        // The remainder selects the reaction: with eight of them, world 2 is tested by tapping
        // outside, whose number is 2, and world 8 by tapping the highlight, whose number is 0.
        if (world > 1 && world % std::size(REACTIONS) != static_cast<size_t>(GetParam().first))
            continue;
        SCOPED_TRACE(world);
        SetUp();
        Progress::setLastReleasedLevel();
        const int last = LevelsModel::current().getMaxLevelForMap(world);
        Progress::winLevelsUpTo(last);
        // The houses in the zone of the last level are won too, so that none of them stands
        // between the player and the end of the world.
        for (const LevelVO* house :
             LevelsModel::current().getLevelsByZone(LevelsModel::current().getZone(last), LevelVO::POI_LEVEL))
            UserModel::current().saveUserScore("endSuccess", {.levelNo = house->number, .score = 500, .stars = 1});
        // Takes back the win of the last level only. The player then wins it during the test, and
        // this is what finishes the world.
        UserModel::current().user()->levels.erase(last);
        SetupMap::FIRST_RUN = false;
        openMap(world);
        // For world 1 the expected ids are finish_map_11 and finish_map_12, and then select_map_2.
        // After the last world there is none to select, so the loop ends after the first of them.
        const std::string finished = "finish_map_" + std::to_string(world);
        playUntil([&] { return hasSeen(finished + "1"); }, 200);
        if (world == SetupMap::MAPS)
            break;
        playUntil([&] { return hasSeen(finished + "2"); }, 200);
        playUntil([&] { return hasSeen("select_map_" + std::to_string(world + 1)) || skipsTutorials(); }, 200);
    }
}

TEST_P(TutorialsTest, tutorials_after_the_last_released_level)
{
    Progress::winLevelsUpTo(UserModel::lastReleasedLevel());
    SetupMap::FIRST_RUN = false;
    openMap(UserModel::current().maxMap());
    playUntil([this] { return hasSeen("more_level_coming_soon") && hasSeen("end_game_loop"); }, 100);
}

TEST_P(TutorialsTest, tutorials_after_the_last_released_level_if_a_house_is_not_won)
{
    // Moves the end of the game 30 levels back and wins everything before it. The last level is
    // really played, so the tutorials have to come when the player returns from it.
    const int released = UserModel::lastReleasedLevel() - 30;
    Progress::setLastReleasedLevel(released);
    Progress::winLevelsUpTo(released - 1);
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(released));
    ASSERT_TRUE(player.winLevel());
    playUntil([this] { return hasSeen("more_level_coming_soon") && hasSeen("end_game_loop"); }, 100);
    run->play(6);
    // Exactly one of the two may be there: a tutorial, or the map's own arrow. The double negation
    // turns the pointer into a bool for the comparison.
    EXPECT_NE(TutorialsModel::isTutorialDisplayed(), !!MapScreen::shownMap()->layer().childByName("arrow"));
}

TEST_P(TutorialsTest, warnings_before_the_stage_of_an_event_is_reset)
{
    // Each case pairs a warning with the way the player leaves the stage: by asking to exit, or by
    // getting stuck and closing the panel that comes then.
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"exit_reset_training_progress", [] { Context::dispatcher().send(OpenAlertEvent::EXIT_GAME_ALERT); }},
        {"fail_reset_training_progress", [this] {
             LevelPlayer::leaveNoFreePair();
             Context::dispatcher().send(BoardEvent::BOARD_STABLE);
             run->play(3);
             EXPECT_TRUE(run->tap("closeButton"));
         }}};
    for (const auto& [tutorial, leave] : cases) {
        SetUp();
        ExampleEvents::startEvent(ExampleEvents::TRAINING_ID, 5);
        LiveOpsModel::current().openEvent(ExampleEvents::TRAINING_ID);
        run->play(6);
        PopUpManager::current().closeAllPanels(); // the panel with the event's story
        // Without this, the tutorials about a board with no free pair would come first in the
        // second case.
        TutorialsModel::current().loadCompletedTutorials(
            Value::record({{"level3_1_helper", true}, {"level3_2_helper", true}, {"level_helper_bomb", true}}));
        LiveOpsModel::current().runEvent();
        // The player can only leave a game that has begun, so this waits until the board takes
        // touches.
        ASSERT_TRUE(levelPlayer.playUntil([] {
            return GameModel::current().gameStarted() && LevelPlayer::gameScreen().isGameActive() &&
                   LevelPlayer::gameScreen().playground().isTouchable();
        }));
        run->play(1);
        leave();
        testNextTutorial();
        EXPECT_TRUE(hasSeen(tutorial)) << tutorial;
    }
}

TEST_P(TutorialsTest, tutorials_in_a_repeated_level)
{
    constexpr int LEVEL = 9, LITTLE_TIME = 20;
    // Level 10 is won as well, so level 9 is an old one that the player opens again.
    win(LEVEL + 1);
    ItemsModel::current().addItem(LevelsModel::current().getLevel(LEVEL)->items.at(0).at(0).text(), 1,
                                  std::to_string(LEVEL));
    openMap();
    run->play(6);
    PopUpManager::current().closeAllPanels();
    run->play(1);
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, LEVEL);
    playUntil([this] { return hasSeen("level_passed_start") && hasSeen("level_passed_ready"); }, 60);
    playUntil([this] { return hasSeen("level22_1_collectGems"); }, 20);
    // Only the player who follows the highlight has to meet this tutorial. The other reactions may
    // miss it.
    EXPECT_TRUE(hasSeen("level_passed_task") || GetParam().first != Reaction::TAPS_HIGHLIGHT);
    // Brings the clock to 20 seconds, whatever is left. With 95 seconds left, the event carries
    // -75.
    Context::dispatcher().send(GameEvent::CHECK_EXTRA_TIME, {.seconds = LITTLE_TIME - GameModel::current().timeLeft()});
    playUntil([this] { return hasSeen("level_clock_helper"); }, 20);
}

TEST_P(TutorialsTest, tutorials_in_later_levels)
{
    // The first tutorial of each case has a special role: players who tap tutorials away need to
    // see only this one, since the others build on it.
    const struct {
        int level;
        std::vector<const char*> tutorials;
    } cases[] = {
        {LevelsModel::MIN_POI_NO + 4, {"poi_2_ready", "poi_2_2_helper", "level1_helper_bomb", "level2_helper_bomb"}},
        {LevelsModel::MIN_POI_NO + 7, {"poi_3_1_helper"}},
        {LevelsModel::MIN_POI_NO + 10, {"poi_3_2_helper"}},
        {6, {"level_helper_bomb", "meet_flowers", "meet_seasons"}},
        {13, {"level4_1_helper"}}};
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    for (const auto& [level, tutorials] : cases) {
        SCOPED_TRACE(level);
        // The cases share one game, so the tutorials are loaded again before each level.
        TutorialsModel::current().loadTutorials(LoadController::current().gameData()["TUTORIALS"]);
        ASSERT_TRUE(levelPlayer.openLevel(level));
        playUntil(
            [&] {
                return std::ranges::all_of(tutorials, [this](const char* id) { return hasSeen(id); }) ||
                       (skipsTutorials() && hasSeen(tutorials.front()));
            },
            80);
    }
}

// Makes one test per reaction out of each TEST_P, with names that end in "/taps_outside", for
// example, so that a single reaction can be run with a filter.
INSTANTIATE_TEST_SUITE_P(Who, TutorialsTest, testing::ValuesIn(REACTIONS),
                         [](const auto& deed) { return std::string(deed.param.second); });

// For tests that need no reaction. They check how tutorials appear, change and stay, and each runs
// only once.
struct TutorialDisplayTest : GameTest {
    TutorialDisplayTest() { showsTutorials = true; }
};

TEST_F(TutorialDisplayTest, a_tutorial_that_opens_right_after_a_pair_stays_open)
{
    constexpr int LEVEL_WITHOUT_TUTORIAL = 16;
    constexpr const char* TUTORIAL = "level4_1_helper";
    Progress::winLevelsUpTo(LEVEL_WITHOUT_TUTORIAL - 1);
    TutorialsModel::current().loadCompletedTutorials(Value::record({{"level_helper_bomb", true}}));
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(LEVEL_WITHOUT_TUTORIAL));
    ASSERT_TRUE(player.takePair());
    // Comes directly after the pair, with no play in between, so the tutorial opens while the game
    // is still busy with the two tiles.
    ASSERT_TRUE(TutorialsModel::showTutorialForEvent({.tutorialId = TUTORIAL}));
    run->play(2);
    EXPECT_TRUE(TutorialsModel::isTutorialDisplayed(TUTORIAL));
}

TEST_F(TutorialDisplayTest, the_background_stays_dark_between_two_tutorials_about_blocked_tiles)
{
    Progress::winLevelsUpTo(4);
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(5));
    run->play(3);
    // Collects every tutorial panel there is, including one that is fading out, which
    // shownTutorial alone wouldn't reveal.
    const auto tutorials = [] {
        std::vector<const TutorialPanel*> all;
        for (const Ref<DisplayObject>& child : PopUpManager::current().displayRoot().children())
            if (const auto* tutorial = dynamic_cast<const TutorialPanel*>(child.get()))
                all.push_back(tutorial);
        return all;
    };
    const Board& board = *LevelPlayer::board();
    // Looks for a tile that has nothing on top and still can't be selected. A tap reaches it
    // directly, and not a tile above it.
    const auto blocked = std::ranges::find_if(board.allTiles(), [&board](const Ref<Tile>& tile) {
        return !tile->selectable() && board.boardUtils().grid().above(*tile).empty();
    });
    for (int taps = 0; taps < 5 && tutorials().empty(); ++taps, run->play(1))
        player.tap(**blocked);
    ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("bad_tiles_click1"));
    run->play(5);
    Touches::current().begin(1, AlignUtil::screenCenter());
    Touches::current().end(1, AlignUtil::screenCenter());
    // Looks at every frame of the half second after the tap. Two panels at once would make the
    // background too dark, and none, or one that is partly transparent, would let it flash.
    for (int frame = 0; frame < 30; ++frame) {
        run->play(1.0 / 60);
        ASSERT_EQ(tutorials().size(), 1u) << frame;
        EXPECT_EQ(tutorials().front()->alpha(), 1) << frame;
    }
    EXPECT_TRUE(TutorialsModel::isTutorialDisplayed("bad_tiles_click2"));
}

TEST_F(TutorialDisplayTest, the_background_stays_dark_between_two_tutorials_about_the_lamp)
{
    Progress::winLevelsUpTo(14);
    SetupMap::FIRST_RUN = false;
    TutorialsModel::current().loadCompletedTutorials(Value::record({{"level_helper_bomb", true}}));
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(15));
    const auto brightness = [this] { // of a pixel beside the tiles
        const Pixels picture = run->application.picture();
        // Reads the red value of the first pixel in a row two thirds along the picture. A pixel
        // has four bytes, so in a picture of 540 by 960 this is row 640 and index 4 * 540 * 640 =
        // 1382400.
        return picture.rgba[4 * static_cast<size_t>(picture.width) * (static_cast<size_t>(picture.height) * 2 / 3)];
    };
    // Measured before the tutorial has darkened the screen, as the measure for the values that
    // follow.
    const int bright = brightness();
    run->play(3);
    ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("level2_2_1_helper"));
    const int dark = brightness();
    ASSERT_LT(dark, bright / 2);
    ASSERT_TRUE(run->tap("tutorialMessage"));
    // Measures 20 times within a second. With 200 for bright and 80 for dark, the value has to
    // stay below 140, so small changes are allowed but no flash.
    for (int moment = 0; moment < 20; ++moment, run->play(0.05))
        EXPECT_LT(brightness(), (dark + bright) / 2) << moment;
    EXPECT_TRUE(TutorialsModel::isTutorialDisplayed("level2_2_2_helper"));
}

/// The panel is replaced each time, since the positions of its highlights may have changed.
TEST_F(TutorialDisplayTest, a_tutorial_does_not_flash_when_the_player_returns_or_rotates_the_device)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(1));
    run->play(1);
    for (const DeviceRotation::RotationMoment moment : DeviceRotation::MOMENTS) {
        DeviceRotation::rotate(moment);
        // Follows the first 20 frames after each rotation, a third of a second. The panel is
        // looked up in every frame, because a new one can take its place at any time.
        for (int frame = 0; frame < 20; ++frame) {
            run->play(1.0 / 60);
            ASSERT_TRUE(MapPlayer::shownTutorial());
            EXPECT_EQ(MapPlayer::shownTutorial()->alpha(), 1) << moment << ", frame " << frame;
        }
    }
}

/// New players try other tiles before they understand which ones match.
TEST_F(TutorialDisplayTest, the_first_tutorial_stays_while_the_player_selects_other_tiles)
{
    constexpr int TAPS = 10;
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(1));
    const TileGrid::Tiles free = LevelPlayer::board()->boardUtils().grid().getSelectableTiles();
    // Finds a tile that doesn't match the first free one. Tapping the two in turn selects tiles
    // ten times without ever completing a pair, so the tutorial has no reason to close.
    const auto other = std::ranges::find_if(free, [&free](const ITile* tile) { return !tile->matches(*free.front()); });
    ASSERT_NE(other, free.end());
    for (int taps = 0; taps < TAPS; ++taps)
        player.tap(static_cast<const Tile&>(taps % 2 == 0 ? *free.front() : **other));
    run->play(1);
    EXPECT_TRUE(TutorialsModel::isTutorialDisplayed("level1_1_match"));
}

TEST_F(TutorialDisplayTest, the_highlight_follows_a_panel_that_moves)
{
    Progress::winLevelsUpTo(1);
    SetupMap::FIRST_RUN = false;
    run->loadPanelAssets();
    LivesModel::current().openLevelStartPanel(OpenPanelEvent::LEVEL_START_PANEL, 2);
    run->play(2);
    ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("level2_2_play"));
    auto* panel = PopUpManager::current().getPanel<LevelStartPanel>();
    // Moves the panel while the tutorial is open. The highlight was placed for the old position
    // and has to be 50 units further down afterwards.
    panel->setY(panel->y() + 50);
    run->play(0.3);
    ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("level2_2_play"));
    // The expected place is asked from the panel itself, and the highlight is read from the
    // tutorial that is shown now, since the earlier one may have been replaced.
    EXPECT_EQ(MapPlayer::shownTutorial()->initObj.as<TutorialInit>().step.bubbles.front().bounds,
              panel->getPlayButtonAsTutorialBubble().bounds);
}

/// The tutorial's text speaks of "this tile", so only one may be highlighted.
TEST_F(TutorialDisplayTest, a_tutorial_about_tiles_that_need_only_one_tap_highlights_one)
{
    Progress::winLevelsUpTo(40);
    SetupMap::FIRST_RUN = false;
    TutorialsModel::current().loadCompletedTutorials(
        Value::record({{"level_helper_bomb", true}, {"level22_1_collectGems", true}}));
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(30));
    run->play(3);
    PopUpManager::current().closeAllPanels(); // the panel with the level's goal
    const Board& board = *LevelPlayer::board();
    const TileGrid::Tiles free = board.boardUtils().grid().getSelectableTiles();
    // Two free tiles become candidates at the same time, which makes it possible that more than
    // one is highlighted.
    for (const size_t place : {0, 1})
        free.at(place)->convertToTimeTile();
    board.tutorials().checkMatchTutorial(true);
    run->play(2);
    ASSERT_TRUE(TutorialsModel::isTutorialDisplayed("meet_incidental_time"));
    const std::vector<BubbleVO> lit = MapPlayer::shownTutorial()->initObj.as<TutorialInit>().step.bubbles;
    ASSERT_EQ(lit.size(), 1u);
    // Taps the middle of the only highlight. This single tap has to reach the tile and close the
    // tutorial.
    player.tap(lit.front().bounds.center());
    run->play(1);
    EXPECT_FALSE(TutorialsModel::isTutorialDisplayed("meet_incidental_time"));
}

// The options start the game with the merchant's event, which the other fixtures don't have.
struct MerchantArrivalTest : GameTest {
    MerchantArrivalTest() : GameTest(optionsWithEvent("merchant")) { showsTutorials = true; }
};

/// After a restart, the merchant's first panel opens before the tutorial about the house.
TEST_F(MerchantArrivalTest, only_the_tutorials_arrow_points_at_a_ready_house)
{
    constexpr int WON_LEVELS = 10;
    // The progress is saved with the service and not in the model, so that the game finds it when
    // start() begins anew, as after a real restart.
    for (int level = 1; level <= WON_LEVELS; ++level)
        CallsMap::current().saveUserData({.levelNo = level, .score = 500, .stars = 1});
    CallsMap::current().saveUserData({.levelNo = LevelsModel::FIRST_POI_LEVEL_NO, .score = 500, .stars = 1});
    run->play(1);
    start();
    run->loadPanelAssets();
    // Three more of each item than the house needs, so that the house is still ready if some are
    // used elsewhere.
    for (const RequiredItem& item : LevelsModel::current().getLevel(LevelsModel::SECOND_POI_LEVEL_NO)->requiredItems)
        ItemsModel::current().addItem(item.name, item.amount + 3, "1");
    Context::dispatcher().send(LiveOpsEvent::CHECK_NEW_EVENTS);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    bool hasCome = false;
    // Waits up to 30 seconds for the tutorial. The merchant's panel is left through its button as
    // a player would do it, and all other panels are simply closed.
    for (int looks = 0; looks < 60 && !MapPlayer::shownTutorial(); ++looks) {
        run->play(0.5);
        if (EventsMap::isPanelOpen(OpenPanelEvent::MAP_MERCHANT_PANEL.name))
            hasCome = run->tap("Continue");
        else
            PopUpManager::current().closeAllPanels();
    }
    EXPECT_TRUE(hasCome);
    EXPECT_FALSE(MapMerchantModel::current().areParcelsFalling()) << "parcels must not fall behind the tutorial";
    // Gives the map time to add an arrow of its own, which would otherwise be missed by the check
    // below.
    run->play(2);
    EXPECT_TRUE(TutorialsModel::isTutorialDisplayed("poi2_advance"));
    EXPECT_FALSE(MapScreen::shownMap()->layer().childByName("arrow")) << "the tutorial has its own arrow";
}

} // namespace
