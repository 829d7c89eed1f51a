/*
 * Plays moves on a board and checks the tiles, counters and events that result. The fixture is
 * itself the game screen that the board talks to: createBoard builds a board with chosen symbols,
 * tap and useBooster send touches and booster events, and listeners collect the answers by name in
 * `events`. Animations advance through play, so the waits between the steps decide whether a check
 * sees an animation running or finished. A test may build several boards, and each new one
 * replaces the one before.
 */
#include "codec/Json.h"
#include "display/Quad.h"
#include "events/BoardEvent.h"
#include "events/GameEvent.h"
#include "events/HelperEvent.h"
#include "events/ScoreEvent.h"
#include "events/TutorialEvent.h"
#include "model/Serializer.h"
#include "model/TutorialsModel.h"
#include "single/view/game/Lamp.h"
#include "single/view/game/LevelViewTest.h"
#include "sound/SoundClip.h"
#include "systems/board/BoardConfig.h"
#include "view/game/Board.h"
#include "view/game/BoardTaps.h"
#include "view/game/BoardTutorials.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>

namespace {

/// Plays on a board by tapping its tiles and using boosters.
struct BoardPlayTest : LevelViewTest, IGameScreen {
    Ref<Container> playgroundView = root->addChild(make<Container>());
    Ref<Board> board;
    std::vector<std::string> events; // names of the events that the board has sent, and of boosters that were used
    std::string recommendedBoosters;

    BoardPlayTest()
    {
        // The tests wait fixed numbers of seconds after using a booster, so the delay gets a fixed
        // value here too. A longer delay would need longer waits below.
        HelpersSystem::TUNING.change().effectDelay = 0.4;
        // This child stays for the whole test. It is the one view that may be left when the test
        // of disposal counts the children of the playground.
        playgroundView->addChild(make<Quad>(400, 300));
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_STABLE, *this,
                                           [this](const auto&) { events.push_back("stable"); });
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_STOP, *this,
                                           [this](const auto&) { events.push_back("stop"); });
        dispatcher.addListener<HelperEvent>(HelperEvent::HELPER_USED, *this,
                                            [this](const HelperEvent& event) { events.push_back(event.helper); });
    }

    Container& playground() override { return *playgroundView; }
    // The comma operator appends the name first and then returns true, so each hint counts as
    // shown. The text ends with a space, as in "undo ".
    bool showHelperHint(const std::string& helper) override { return recommendedBoosters += helper + " ", true; }
    std::array<Rect, 2> undoButtonTilesBounds() const override
    {
        return {Rect{350, 280, 20, 25}, Rect{375, 280, 20, 25}};
    }

    /// Creates a board. `symbols` begins with the lowest layer. "gold" stands for a golden tile.
    void createBoard(const std::string& layout, const std::vector<std::string>& symbols, const char* task = nullptr)
    {
        LevelVO level;
        // Tutorial triggers contain this number, such as "50_1" and "50_f" below, so changing it
        // here means changing them too.
        level.number = 50;
        level.mode = LevelVO::NORMAL_LEVEL;
        level.layout = Serializer::deserializeLayout(layout);
        // The game model outlives the boards of a test, so a task of an earlier board would
        // otherwise still apply to this one.
        game.tasks.clear();
        if (task)
            game.tasks[task] = std::make_shared<TaskVO>(TaskVO{.type = task});
        if (board)
            board->dispose();
        board = playgroundView->addChild(make<Board>(level, dispatcher, *this));
        for (size_t i = 0; i < symbols.size(); ++i)
            tile(i).reset();
        // Entry i goes to the tile with index i in the board's own order, which runs from left to
        // right and from top to bottom however the layout is written. Layouts here should list
        // their tiles in that order, and `symbols` must not be longer than the list of tiles.
        for (size_t i = 0; i < symbols.size(); ++i)
            if (symbols[i] == "gold")
                tile(i).setTask(ITile::Task::GOLD);
            else
                tile(i).setSymbol(symbols[i]);
        board->resetTiles();
        for (const Ref<Tile>& one : board->allTiles())
            one->setVisible(true);
        board->fitInto({0, 0, 400, 300});
        board->startBoard();
        // Drops the events that the start of the board sends at once, so tests count only what
        // follows. Events from the next 0.1 seconds would still be recorded.
        events.clear();
        play(0.1);
    }
    // The number is an index into the tiles that are still on the board, so it shifts after a
    // removal: once tiles 0 and 2 of four are gone, tile(0) is the former tile 1. To check a
    // removed tile, take a reference to it before the tap.
    Tile& tile(size_t number) const { return *board->allTiles()[number]; }
    // The centre is given in the coordinates of the tile's parent, so the conversion has to start
    // from the parent. It includes the scale that fitInto has set.
    Point positionOf(const Tile& tile) const { return tile.parent()->toGlobal(tile.center()); }
    // This overload hides the inherited one that takes a point, so that one must be called with
    // its class name.
    void tap(const Tile& tile) { StageTest::tap(positionOf(tile)); }
    void useBooster(const std::string& helper) { dispatcher.send(HelperEvent::ACTIVATE_HELPER, {.helper = helper}); }
    size_t eventCount(const std::string& name) const { return static_cast<size_t>(std::ranges::count(events, name)); }
};

TEST_F(BoardPlayTest, two_free_matching_tiles_are_removed)
{
    // A tile is two units wide. Steps of three leave a gap of one unit on each side, so all four
    // tiles are free.
    createBoard("0.0,3.0,6.0,9.0", {"11", "12", "11", "12"});
    Tile &one = tile(0), &other = tile(2);
    tap(one);
    EXPECT_TRUE(one.isSelected());
    // Separates the two taps. With a pause of only 0.24 seconds the second tap would count as a
    // repetition and leave the tile selected, as several_taps_on_a_tile_count_as_one shows.
    play(0.4);
    tap(one);
    EXPECT_FALSE(one.isSelected());
    tap(tile(1));
    tap(one); // doesn't match the selected tile, and is selected instead
    EXPECT_TRUE(one.isSelected());
    EXPECT_FALSE(tile(1).isSelected());
    tap(other);
    EXPECT_TRUE(one.removed() && other.removed());
    EXPECT_EQ(board->allTiles().size(), 2u);
    EXPECT_EQ(board->boardUtils().tilesLeft(), 2);
    EXPECT_EQ(game.levelUsedTiles, 2);
    EXPECT_EQ(eventCount("stable"), 0u);
    play(2);
    EXPECT_EQ(eventCount("stable"), 1u);
    EXPECT_FALSE(board->hasRemovedTiles());
    // One match, one tap on the tile that was already selected, and one tap that moved the
    // selection from tile 1 to another tile.
    EXPECT_EQ(std::tuple(game.match_clicks, game.deselect_clicks, game.deselect_other_tile_clicks),
              std::tuple(1, 1, 1));
}

TEST_F(BoardPlayTest, a_pair_makes_a_sound)
{
    sounds.loadSound("match1", make<SoundClip>(std::vector<float>(2 * 44'100)));
    createBoard("0.0,6.0", {"11", "11"});
    tap(tile(0));
    EXPECT_FALSE(sounds.isPlaying("match1"));
    tap(tile(1));
    EXPECT_TRUE(sounds.isPlaying("match1"));
}

TEST_F(BoardPlayTest, two_fingers_can_tap_a_pair_at_the_same_time)
{
    createBoard("0.0,6.0", {"11", "11"});
    // Both touches begin before any time passes, so the board has to handle them together and may
    // not lose the second.
    Touches::current().begin(1, positionOf(tile(0)));
    Touches::current().begin(2, positionOf(tile(1)));
    play(0.017);
    EXPECT_TRUE(board->allTiles().empty());
}

/// Taps must also count while tiles of earlier matches are still flying.
TEST_F(BoardPlayTest, quick_taps_are_not_lost)
{
    std::string layout;
    std::vector<std::string> symbols;
    for (int y = 0; y < 24; y += 3)
        for (int x = 0; x < 24; x += 3) {
            layout += (layout.empty() ? "" : ",") + std::to_string(x) + "." + std::to_string(y);
            // Gives neighbours in the list the same symbol, cycling through 11 to 19: entries 0
            // and 1 get 11, entries 16 and 17 get 19, and 18 and 19 get 11 again. The 64 tiles
            // make 32 pairs, so tiles 0 and 1 always match.
            symbols.push_back(std::to_string(11 + symbols.size() / 2 % 9));
        }
    createBoard(layout, symbols);
    const auto takePair = [this] {
        const size_t before = board->allTiles().size();
        // Holds both tiles before the first tap, because the indices change as soon as the pair is
        // removed.
        const Ref<Tile> one = &tile(0), other = &tile(1);
        tap(*one);
        tap(*other);
        EXPECT_EQ(board->allTiles().size(), before - 2);
    };
    takePair();
    play(3);
    // Counted after a first pair has come and gone, so views that the board keeps after a match
    // are already included and don't look like leftovers at the end.
    const size_t childCountAtRest = playgroundView->childCount();
    events.clear();
    // HasFailure ends the loop after a lost tap. Otherwise tiles that are never removed would keep
    // it running forever.
    while (!board->allTiles().empty() && !HasFailure())
        takePair();
    EXPECT_GE(eventCount("stop"), 1u);
    EXPECT_EQ(eventCount("stable"), 0u);
    play(3);
    EXPECT_GE(eventCount("stable"), 1u);
    EXPECT_EQ(playgroundView->childCount(), childCountAtRest) << "some views of removed tiles were not deleted";
}

/// A second or third tap on a tile must neither deselect it nor select the tile below, even at a low frame rate.
TEST_F(BoardPlayTest, several_taps_on_a_tile_count_as_one)
{
    for (const auto& [taps, frame] : {std::pair(2, 0.0), {3, 0.0}, {2, 1.0 / 12}, {3, 1.0 / 12}}) {
        application.setFrameDuration(frame);
        // The upper tiles 2 and 3 match and cover tiles 0 and 1. A tap too many on the place of a
        // removed tile would therefore reach the tile below and select it.
        createBoard("0.0,6.0|0.0,6.0", {"12", "13", "11", "11"});
        // Both positions are computed before the first tap. Looking up tile(3) after the pair is
        // gone would fail, as only two tiles are left then.
        for (const Point position : {positionOf(tile(2)), positionOf(tile(3))})
            for (int i = 0; i < taps; ++i) {
                StageTest::tap(position);
                play(0.24);
            }
        ASSERT_EQ(board->allTiles().size(), 2u) << taps;
        EXPECT_FALSE(tile(0).isSelected() || tile(1).isSelected()) << taps;
        EXPECT_EQ(game.deselect_clicks, 0) << taps;
    }
}

TEST_F(BoardPlayTest, a_blocked_tile_shakes_when_it_is_tapped)
{
    // The tiles touch each other, so the middle one has a neighbour on both sides and is blocked,
    // although its symbol matches.
    createBoard("0.0,2.0,4.0", {"11", "11", "11"});
    tap(tile(1));
    EXPECT_FALSE(tile(1).isSelected());
    EXPECT_EQ(game.unselectable_clicks, 1);
    // The shake moves the first child of the tile and not the tile itself, so the offset must be
    // read there.
    EXPECT_NE(static_cast<const Container&>(tile(1)).childAt(0)->x(), 0);
}

/// Touches are imprecise. Near a free tile and a blocked one, the free tile counts.
TEST_F(BoardPlayTest, a_touch_near_several_tiles_prefers_a_free_one)
{
    createBoard("4.0,6.0,8.0|12.4", {"11", "12", "13", "14"});
    const Tile &blocked = tile(1), &free = tile(2);
    EXPECT_EQ(board->tileAt(board->fromGlobal(positionOf(blocked))), &blocked);
    // Distances are in the board's own units, as fromGlobal removes its scale. At 20 units to the
    // right of the blocked tile's centre, the free neighbour already wins.
    EXPECT_EQ(board->tileAt(board->fromGlobal(positionOf(blocked)) + Point{20, 0}), &free);
    EXPECT_EQ(board->tileAt({-200, -200}), nullptr);
    // These two checks pin the edge of the reach: 56 units beside the centre of a free tile still
    // count as a touch, 57 don't.
    EXPECT_EQ(board->tileAt(board->fromGlobal(positionOf(free)) + Point{56, 0}), &free);
    EXPECT_EQ(board->tileAt(board->fromGlobal(positionOf(free)) + Point{57, 0}), nullptr);
}

TEST_F(BoardPlayTest, undo_is_recommended_if_another_match_would_have_been_better)
{
    HelpersSystem::TUNING.change().flashesUndo = true;
    for (const size_t other : {4, 2}) { // matching tile 4 frees the tile below, matching tile 2 frees none
        recommendedBoosters.clear();
        // Tile 3 covers tile 0, and tile 4 covers tile 1. The symbols 51, 53 and 54 differ but
        // match each other, so tile 3 can be matched with tile 2 as well as with tile 4.
        createBoard("0.0,4.0,8.0|0.0,4.0,12.0", {"12", "13", "53", "51", "54", "51"});
        tap(tile(3));
        tap(tile(other));
        play(0.3);
        EXPECT_EQ(recommendedBoosters, other == 4 ? "" : "undo ");
    }
}

TEST_F(BoardPlayTest, undo_restores_the_last_pair)
{
    createBoard("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
    // A copy, so that it can be compared after the tile has left the board and come back.
    const TilePlace place = tile(0).place;
    tap(tile(0));
    tap(tile(3));
    play(2);
    useBooster("undo");
    play(0.1);
    tap(tile(0)); // ignored, since the tile is still flying back
    EXPECT_FALSE(tile(0).isSelected());
    play(2.2);
    ASSERT_EQ(eventCount("undo"), 1u);
    EXPECT_EQ(board->boardUtils().tilesLeft(), 5);
    EXPECT_EQ(game.levelUsedTiles, 0);
    EXPECT_FALSE(board->boardUtils().hasUndoTiles());
    EXPECT_EQ(tile(0).place, place);
    EXPECT_EQ(tile(0).position(), tile(0).crd());
    tap(tile(0));
    tap(tile(3));
    EXPECT_EQ(board->allTiles().size(), 3u);
}

TEST_F(BoardPlayTest, after_a_shuffle_all_tiles_are_on_the_board)
{
    createBoard("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
    tap(tile(0));
    useBooster("shuffle");
    EXPECT_FALSE(tile(0).isSelected());
    useBooster("lamp"); // ignored, since another booster is still in use
    play(0.5);
    EXPECT_EQ(eventCount("stop"), 1u);
    // Long enough for the shuffle to end. The lamp must still be unused then: a booster that was
    // ignored is not kept for later.
    play(4);
    EXPECT_EQ(eventCount("shuffle"), 1u);
    EXPECT_EQ(eventCount("lamp"), 0u);
    for (const Ref<Tile>& one : board->allTiles()) {
        EXPECT_EQ(one->position(), one->crd());
        EXPECT_TRUE(one->isVisible());
    }
}

TEST_F(BoardPlayTest, the_lamp_stays_lit_after_each_other_booster)
{
    assets.rasterize("tovels/disabled", make<Quad>(1, 1).get());
    for (const char* other :
         {"shuffle", "extraTimeReshuffle", "undo", "magnifyingGlass", "clock", "extraTime", "bomb"}) {
        createBoard("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
        // Removes a pair first, so that undo has something to restore.
        tap(tile(0)), tap(tile(3));
        useBooster("lamp");
        play(1);
        EXPECT_TRUE(isLampOn(*board)) << other;
        useBooster(other);
        // A bomb is only armed by the event. It counts as used after a tap on a tile, so this
        // booster needs one more step than the others.
        if (board->helpers().isBombArmed())
            tap(tile(0));
        play(5);
        EXPECT_GE(eventCount(other), 1u);
        EXPECT_TRUE(isLampOn(*board)) << other;
    }
}

/// Special tiles contain extra time or a booster.
TEST_F(BoardPlayTest, a_single_tap_removes_special_tiles)
{
    createBoard("0.0,4.0,8.0,12.0", {"11", "11", "11", "11"});
    tile(1).convertToTimeTile();
    tile(2).setHelper(ITile::INCIDENTAL_BOMB);
    int pairs = 0;
    dispatcher.addListener<GameEvent::Pair>(GameEvent::MAKE_PAIR, *this, [&pairs](const auto&) { ++pairs; });
    const Ref<Tile> clock = &tile(1), bomb = &tile(2);
    tap(*clock);
    tap(*bomb);
    EXPECT_TRUE(clock->removed() && bomb->removed());
    // Each special tile is reported as a pair of its own, although it is removed alone.
    EXPECT_EQ(pairs, 2);
    EXPECT_FALSE(board->boardUtils().hasUndoTiles());
    play(0.3);
    EXPECT_EQ(eventCount("bomb"), 1u);
    play(2);
    EXPECT_GE(eventCount("stable"), 1u);
}

TEST_F(BoardPlayTest, a_bomb_is_used_on_the_next_tapped_tile_and_all_that_match_it)
{
    createBoard("0.0,4.0,8.0,12.0", {"51", "12", "53", "12"});
    useBooster("bomb");
    play(1);
    tap(tile(0));
    EXPECT_TRUE(tile(0).isHelper() && tile(2).isHelper());
    EXPECT_FALSE(tile(1).isHelper());
    play(0.3);
    EXPECT_EQ(eventCount("bomb"), 1u);
    tap(tile(1));
    EXPECT_TRUE(tile(1).isSelected()); // after the bomb, taps select tiles again
}

TEST_F(BoardPlayTest, a_bomb_stays_armed_while_other_boosters_are_used)
{
    createBoard("0.0,4.0,8.0,12.0,16.0,20.0", {"51", "12", "53", "12", "13", "13"});
    useBooster("bomb");
    for (const char* other : {"extraTime", "lamp", "magnifyingGlass", "shuffle"}) {
        useBooster(other);
        play(15);
        EXPECT_TRUE(board->helpers().isBombArmed()) << other;
    }
    // The tile is looked up again after the shuffle. Which symbol it has doesn't matter, only that
    // the tap still uses the bomb.
    tap(tile(0));
    EXPECT_TRUE(tile(0).isHelper());
    EXPECT_FALSE(board->helpers().isBombArmed());
}

/// The bomb has no effect on tiles with extra time, so tapping them must not use it.
TEST_F(BoardPlayTest, tiles_with_extra_time_can_be_removed_while_a_bomb_is_armed)
{
    createBoard("0.0,4.0,8.0,12.0", {"11", "11", "12", "12"});
    for (const size_t clock : {0, 1})
        tile(clock).convertToTimeTile();
    const Ref<Tile> clock = &tile(0);
    useBooster("bomb");
    // After this removal the other tile with extra time moves from index 1 to index 0, which the
    // next lookup relies on.
    tap(*clock);
    EXPECT_TRUE(clock->removed());
    EXPECT_TRUE(tile(0).extraTime()) << "the other tile with extra time stays";
    EXPECT_TRUE(board->helpers().isBombArmed());
}

/// A bomb can't be used on golden tiles or on tiles with boosters.
TEST_F(BoardPlayTest, a_bomb_that_fits_no_tile_stays_in_the_players_stock)
{
    std::string refused;
    dispatcher.addListener<HelperEvent>(HelperEvent::HELPER_REFUSED, *this,
                                        [&refused](const HelperEvent& event) { refused += event.helper + " "; });
    createBoard("0.0,4.0,8.0,12.0", {"gold", "gold", "12", "12"}, TaskVO::COLLECT_GOLDEN_TASK);
    useBooster("bomb");
    useBooster("bomb");
    // std::exchange returns the collected names and empties the string, so each check sees only
    // the refusals since the one before. The first bomb was accepted and left no entry.
    EXPECT_EQ(std::exchange(refused, ""), "bomb ") << "a second bomb is refused while one is armed";
    // Turns the last two tiles that the bomb could hit into boosters. The next check of the board
    // must hand back the armed bomb, and a new one must be refused at once.
    for (const size_t other : {2, 3})
        tile(other).setHelper(ITile::INCIDENTAL_BOMB);
    board->checkEndingAndReshuffle();
    EXPECT_EQ(std::exchange(refused, ""), "bomb ");
    useBooster("bomb");
    EXPECT_EQ(refused, "bomb ");
    tap(tile(0));
    EXPECT_TRUE(tile(0).isSelected()) << "without a bomb, taps select tiles again";
}

TEST_F(BoardPlayTest, a_magnifying_glass_shows_two_matches_one_after_the_other)
{
    createBoard("0.0,4.0,8.0,12.0,16.0,20.0", {"11", "12", "13", "11", "12", "13"});
    const auto hintedTiles = [this] {
        std::vector<Tile*> tiles;
        for (const Ref<Tile>& one : board->allTiles())
            if (one->isHinted())
                tiles.push_back(one.get());
        return tiles;
    };
    useBooster("magnifyingGlass");
    play(0.5);
    // There is no wait between the rounds, so the second pair has to be marked as soon as the
    // first one is tapped.
    for (int step = 0; step < 2; ++step) {
        const auto pair = hintedTiles();
        ASSERT_EQ(pair.size(), 2u) << step;
        EXPECT_TRUE(pair[0]->matches(*pair[1]));
        tap(*pair[0]);
        tap(*pair[1]);
    }
    EXPECT_TRUE(hintedTiles().empty());

    createBoard("0.0,4.0,8.0|8.0", {"11", "12", "11", "13"});
    tile(3).setHelper(ITile::INCIDENTAL_BOMB); // the only tile that can be removed, and it covers a tile of the pair
    const Ref<Tile> bomb = &tile(3);
    useBooster("magnifyingGlass");
    play(0.5);
    EXPECT_EQ(hintedTiles(), std::vector{bomb.get()});
    tap(*bomb);
    EXPECT_EQ(hintedTiles().size(), 2u) << "the second match";
}

TEST_F(BoardPlayTest, the_diamonds_of_the_golden_pair_are_counted_after_the_animation)
{
    createBoard("0.0,4.0,8.0", {"gold", "12", "gold"}, TaskVO::COLLECT_GOLDEN_TASK);
    TasksSystem& tasks = board->boardUtils().tasks();
    std::vector<ITile*> diamonds;
    // The listener has to start the animation itself. The callback then reports each golden tile
    // when its diamond is counted, between 0.9 and 1.2 seconds after the taps.
    dispatcher.addListener<ScoreEvent::Tasks>(ScoreEvent::TASKS_UPDATE, *this, [&](const ScoreEvent::Tasks& event) {
        tasks.showTasksAnimation(event.taskTypes, event.isFinish,
                                 [&](const TaskControl&, ITile* golden) { diamonds.push_back(golden); });
    });
    const Ref<Tile> one = &tile(0), other = &tile(2);
    // The right tile is tapped first, yet the diamonds are expected from left to right.
    tap(*other);
    tap(*one);
    EXPECT_TRUE(tasks.goldenAnimationRun() && tasks.isFinishTasksDone());
    EXPECT_TRUE(tasks.hasAnimation());
    EXPECT_EQ(eventCount("stop"), 1u);
    play(0.9);
    EXPECT_TRUE(diamonds.empty());
    play(0.3);
    EXPECT_EQ(diamonds, (std::vector<ITile*>{one.get(), other.get()}));
    EXPECT_FALSE(tasks.hasAnimation());
    play(0.8);
    EXPECT_EQ(eventCount("stable"), 2u);
}

TEST_F(BoardPlayTest, the_remaining_tiles_fly_away_from_the_highest_layer_on)
{
    createBoard("0.0,4.0|0.0|0.0", {"11", "12", "13", "14"});
    const Ref<Tile> highest = &tile(3), lowest = &tile(0);
    board->destroyLeftoverTiles();
    EXPECT_TRUE(board->allTiles().empty());
    EXPECT_EQ(game.finishedLevelTiles, 4);
    // After 0.1 seconds the highest tile has moved up, while the lowest still waits for its turn.
    play(0.1);
    EXPECT_LT(highest->y(), highest->crd().y);
    EXPECT_EQ(lowest->y(), lowest->crd().y);
    EXPECT_EQ(eventCount("stable"), 0u);
    play(1);
    EXPECT_EQ(eventCount("stable"), 1u);
    board->destroyLeftoverTiles();
    EXPECT_EQ(eventCount("stable"), 2u); // without tiles, the event comes immediately
}

TEST_F(BoardPlayTest, tutorials_are_triggered_when_the_board_is_stable)
{
    EventSender unusedDispatcher; // keeps the tutorials from reacting to events; the test only needs their table
    TutorialsModel tutorials{unusedDispatcher};
    tutorials.loadTutorials(*Json::read(R"([
        {"id": "level4_1_undo", "trigger": ["match", "50_1"]},
        {"id": "meet_flowers", "trigger": ["match", "50_f"]},
        {"id": "meet_incidental_time", "trigger": ["match", "t"]}])"));
    std::vector<std::string> triggers;
    dispatcher.addListener<TutorialEvent>(TutorialEvent::TRIGGER_TUTORIAL, *this, [&](const TutorialEvent& event) {
        triggers.push_back(event.trigger + " " + event.triggerValue.text());
    });

    const char* const ROW = "0.0,3.0,6.0,9.0,12.0,15.0";
    createBoard(ROW, {"11", "12", "13", "11", "12", "13"});
    tap(tile(0)), tap(tile(3));
    tap(tile(0)); // ignored, since a tutorial is about to open
    EXPECT_FALSE(tile(0).isSelected());
    play(2);
    EXPECT_FALSE(board->checkEndingAndReshuffle());
    EXPECT_EQ(triggers, std::vector<std::string>{"match 50_1"});
    tap(tile(0));
    EXPECT_TRUE(tile(0).isSelected());

    triggers.clear();
    createBoard(ROW, {"61", "62", "63", "64", "11", "11"});
    board->tutorials().checkMatchTutorial(true); // `true`: after the tiles have flown in
    EXPECT_EQ(triggers, std::vector<std::string>{"match 50_f"});

    triggers.clear();
    createBoard(ROW, {"11", "12", "13", "11", "12", "13"});
    tile(2).convertToTimeTile();
    board->tutorials().checkIncidentalHelperTutorial();
    EXPECT_EQ(triggers, std::vector<std::string>{"match t"});
    EXPECT_EQ(board->tutorials().getSpecialTilesForTutorial("t"), std::vector<Tile*>{&tile(2)});
}

TEST_F(BoardPlayTest, tutorials_find_the_tiles_that_they_highlight)
{
    // Tile 5 covers tile 0, and tile 1 is blocked between its neighbours. That leaves two pairs
    // that can be matched: 5 with 4, and the golden tiles 3 with 2.
    createBoard("0.0,2.0,4.0,9.0,14.0|0.0", {"11", "12", "gold", "gold", "13", "13"});
    const BoardTutorials& tutorials = board->tutorials();
    using Groups = std::vector<std::vector<Tile*>>;
    EXPECT_EQ(tutorials.getTilesForTutorial("all"), (Groups{{&tile(5), &tile(4)}, {&tile(3), &tile(2)}}));
    EXPECT_EQ(tutorials.getTilesForTutorial(TaskVO::COLLECT_GOLDEN_TASK), (Groups{{&tile(3), &tile(2)}}));
    const Rect bounds = tutorials.getTutorialBubblesForTiles({&tile(3)}).front();
    EXPECT_TRUE(bounds.contains(positionOf(tile(3))));
    EXPECT_NEAR(bounds.width, BoardConfig::TILE_WIDTH * board->scaleX(), 1e-9);
}

/// The board is disposed when the player leaves the level or the next stage begins.
TEST_F(BoardPlayTest, a_board_can_be_disposed_at_any_moment)
{
    const std::function<void()> moves[] = {
        [this] { tap(tile(0)), tap(tile(3)); },
        [this] { board->destroyLeftoverTiles(); },
        [this] { useBooster("shuffle"); },
        [this] { useBooster("lamp"); },
        [this] { useBooster("magnifyingGlass"); },
        [this] { useBooster("clock"); },
        [this] { useBooster("bomb"), tap(tile(0)); },
        [this] { tap(tile(0)), tap(tile(3)), play(0.5), useBooster("undo"); },
        [this] { dispatcher.send(GameEvent::GAME_STARTED); },
    };
    // Nine moves at seven moments make 63 boards, each disposed at a different point of an
    // animation.
    for (const auto& move : moves)
        for (const double moment : {0.0, 0.02, 0.2, 0.45, 0.9, 1.3, 1.9}) {
            createBoard("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
            move();
            play(moment);
            board->dispose();
            board = nullptr;
            EXPECT_EQ(playgroundView->childCount(), 1u);
            // Events sent up to the disposal are allowed. From here on, a callback that outlives
            // the board would show up as a new entry.
            events.clear();
            play(3);
            // The message is evaluated only if the check fails, and then `events` has a first
            // entry.
            EXPECT_TRUE(events.empty()) << events.front();
        }
}

} // namespace
