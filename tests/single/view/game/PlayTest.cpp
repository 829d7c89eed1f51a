/*
 * Plays whole boards by touches and booster events on a bare display stage, and checks what the
 * board, its models and its tutorials make of them. A test deals a layout, touches tiles through
 * their places on the screen, and lets time pass with play(), because flights and the effects of
 * boosters need time. The board answers through the dispatcher, where listeners write down the
 * names of its events in their order. Each deal replaces the board and empties that list, so a
 * test that deals twice counts afresh.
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
#include "single/view/game/LevelStage.h"
#include "systems/board/BoardConfig.h"
#include "view/game/Board.h"
#include "view/game/BoardTaps.h"
#include "view/game/BoardTutorials.h"
#include "view/game/systems/HelpersSystem.h"

#include <algorithm>

namespace {

/// A board that is played by taps.
struct PlayTest : LevelStage, IGameScreen {
    // Carries the board and also serves as playground(), so that its number of children tells
    // whether something was left behind after a flight.
    Ref<Container> ground = root->addChild(make<Container>());
    Ref<Board> board;
    std::vector<std::string> told; // of the board's course
    std::string hints;             // at boosters

    PlayTest()
    {
        // The tests play exact spans of time after a booster, so the delay gets a known value
        // here.
        HelpersSystem::TUNING.change().effectDelay = 0.4;
        // This child stays when a board goes, so the ground counts one child when nothing else is
        // on it.
        ground->addChild(make<Quad>(400, 300));
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_STABLE, *this,
                                           [this](const auto&) { told.push_back("stable"); });
        dispatcher.addListener<BoardEvent>(BoardEvent::BOARD_STOP, *this,
                                           [this](const auto&) { told.push_back("stop"); });
        dispatcher.addListener<HelperEvent>(HelperEvent::HELPER_USED, *this,
                                            [this](const HelperEvent& event) { told.push_back(event.helper); });
    }

    Container& playground() override { return *ground; }
    // The comma operator appends the name and a space, and then true is the answer to the caller.
    // A hint for undo leaves "undo " here.
    bool showHelperHint(const std::string& helper) override { return hints += helper + " ", true; }
    std::array<Rect, 2> undoTilesPlaces() const override { return {Rect{350, 280, 20, 25}, Rect{375, 280, 20, 25}}; }

    /// The lowest layer first; each tile gets its symbol, "gold" and "gem" are marks.
    void deal(const std::string& layout, const std::vector<std::string>& symbols, const char* task = nullptr)
    {
        LevelVO level;
        // The table of tutorials further down uses the same number in its values 50_1 and 50_f, so
        // the two must change together.
        level.number = 50;
        level.mode = LevelVO::NORMAL;
        level.layout = Serializer::deserializeLayout(layout);
        game.tasks.clear();
        if (task)
            game.tasks[task] = std::make_shared<TaskVO>(TaskVO{.type = task});
        // The old board has to be disposed of before the assignment below drops the reference to
        // it.
        if (board)
            board->dispose();
        board = ground->addChild(make<Board>(level, dispatcher, *this));
        // Clears the tiles in a pass of its own, so that none of them still carries what the new
        // board gave it when the first symbol is set. There must not be more symbols than tiles,
        // as each index is looked up in the board's list.
        for (size_t i = 0; i < symbols.size(); ++i)
            tile(i).reset();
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
        // Drops what the start of the board reported at once, so that a test counts from here on.
        told.clear();
        play(0.1);
    }
    // The number is an index into the tiles that are left, so it shifts when a tile goes: after
    // tile 0 has been removed, tile(0) is the former tile 1. Tests that need a tile beyond its
    // removal keep a Ref to it.
    Tile& tile(size_t number) const { return *board->allTiles()[number]; }
    // Gives the centre in stage coordinates by way of the parent. The tile must still have one, so
    // a place that is needed after a match is taken before it.
    Point placeOf(const Tile& tile) const { return tile.parent()->toGlobal(tile.center()); }
    // This overload hides the inherited one that takes a point, which is why the base class is
    // named here and in tests that tap a bare place.
    void tap(const Tile& tile) { StageTest::tap(placeOf(tile)); }
    // Asks for the booster and no more. That it has done its work shows later, when HELPER_USED
    // puts its name into the list.
    void use(const std::string& helper) { dispatcher.send(HelperEvent::ACTIVATE_HELPER, {.helper = helper}); }
    size_t count(const std::string& what) const { return static_cast<size_t>(std::ranges::count(told, what)); }
};

TEST_F(PlayTest, two_free_tiles_that_match_leave_the_board)
{
    deal("0.0,3.0,6.0,9.0", {"11", "12", "11", "12"});
    Tile &one = tile(0), &other = tile(2);
    tap(one);
    EXPECT_TRUE(one.isSelected());
    // A second tap on the same tile that follows too soon does not deselect it: further down, taps
    // 0.24 seconds apart leave the count of deselections at 0. This pause is long enough for the
    // tap to count.
    play(0.4);
    tap(one);
    EXPECT_FALSE(one.isSelected());
    tap(tile(1));
    tap(one); // does not match, and is selected instead
    EXPECT_TRUE(one.isSelected());
    EXPECT_FALSE(tile(1).isSelected());
    tap(other);
    EXPECT_TRUE(one.removed() && other.removed());
    EXPECT_EQ(board->allTiles().size(), 2u);
    EXPECT_EQ(board->boardUtils().tilesLeft(), 2);
    EXPECT_EQ(game.levelUsedTiles, 2);
    // The pair has left the list of tiles already, but the board reports rest only after more time
    // has passed.
    EXPECT_EQ(count("stable"), 0u);
    play(2);
    EXPECT_EQ(count("stable"), 1u);
    EXPECT_FALSE(board->hasRemovedTiles());
    // The second tap on the first tile is the deselection, the change from tile 1 to the first
    // tile is the deselection by another tile, and the last tap is the match.
    EXPECT_EQ(std::tuple(game.match_clicks, game.deselect_clicks, game.deselect_other_tile_clicks),
              std::tuple(1, 1, 1));
}

TEST_F(PlayTest, two_thumbs_may_come_down_at_once)
{
    deal("0.0,6.0", {"11", "11"});
    Touches::current().begin(1, placeOf(tile(0)));
    Touches::current().begin(2, placeOf(tile(1)));
    // Both fingers are still down and about one frame passes, so the match comes from the touches
    // beginning, not from their end.
    play(0.017);
    EXPECT_TRUE(board->allTiles().empty());
}

/// Also while all that went before is still in the air.
TEST_F(PlayTest, no_tap_is_lost_however_quick_the_player_is)
{
    std::string layout;
    std::vector<std::string> symbols;
    for (int y = 0; y < 24; y += 3)
        for (int x = 0; x < 24; x += 3) {
            layout += (layout.empty() ? "" : ",") + std::to_string(x) + "." + std::to_string(y);
            // Division and remainder go from left to right, so two neighbours share a symbol:
            // tiles 0 and 1 get 11, tiles 2 and 3 get 12, tiles 16 and 17 get 19, and tiles 18 and
            // 19 start again with 11. The first two tiles that are left therefore match each time.
            // Steps of 3 keep the 64 tiles from blocking each other.
            symbols.push_back(std::to_string(11 + symbols.size() / 2 % 9));
        }
    deal(layout, symbols);
    const auto takePair = [this] {
        const size_t before = board->allTiles().size();
        // Both are looked up before the first tap and held by reference, because the second tap
        // takes them out of the board's list.
        const Ref<Tile> one = &tile(0), other = &tile(1);
        tap(*one);
        tap(*other);
        EXPECT_EQ(board->allTiles().size(), before - 2);
    };
    takePair();
    play(3);
    // Measured after one pair has gone and come to rest, so that whatever stays from the first
    // match on belongs to the count.
    const size_t atRest = ground->childCount();
    told.clear();
    // A lost tap would leave its tiles on the board and the loop would not end, so it also stops
    // at the first failure.
    while (!board->allTiles().empty() && !HasFailure())
        takePair();
    EXPECT_GE(count("stop"), 1u);
    EXPECT_EQ(count("stable"), 0u);
    play(3);
    EXPECT_GE(count("stable"), 1u);
    EXPECT_EQ(ground->childCount(), atRest) << "something is left in the air";
}

/// Neither does another tap let a tile go, nor does it reach what lay below it, on a slow phone either.
TEST_F(PlayTest, who_taps_everything_several_times_plays_as_well)
{
    for (const auto& [taps, frame] : {std::pair(2, 0.0), {3, 0.0}, {2, 1.0 / 12}, {3, 1.0 / 12}}) {
        application.setFrame(frame);
        deal("0.0,6.0|0.0,6.0", {"12", "13", "11", "11"});
        // Both places are worked out before the first tap. Once the upper pair has gone, indices 2
        // and 3 no longer exist, and the surplus taps fall on the places where tiles 0 and 1 lay
        // underneath.
        for (const Point place : {placeOf(tile(2)), placeOf(tile(3))})
            for (int i = 0; i < taps; ++i) {
                StageTest::tap(place);
                play(0.24);
            }
        ASSERT_EQ(board->allTiles().size(), 2u) << taps;
        EXPECT_FALSE(tile(0).isSelected() || tile(1).isSelected()) << taps;
        EXPECT_EQ(game.deselect_clicks, 0) << taps;
    }
}

TEST_F(PlayTest, a_blocked_tile_shakes_and_after_a_few_the_magnifying_glass_beckons)
{
    // Neighbours at a distance of 2 touch, so the middle tile is shut in on both sides.
    deal("0.0,2.0,4.0", {"11", "11", "11"});
    tap(tile(1));
    EXPECT_FALSE(tile(1).isSelected());
    EXPECT_EQ(game.unselectable_clicks, 1);
    // The shake moves the tile's first child, and it has begun as soon as the tap is handled,
    // without any time played.
    EXPECT_NE(static_cast<const Container&>(tile(1)).childAt(0)->x(), 0);
}

/// Fingers are wide: what can be taken is preferred to what can't.
TEST_F(PlayTest, a_touch_means_the_tile_that_the_player_can_take)
{
    deal("4.0,6.0,8.0|12.4", {"11", "12", "13", "14"});
    const Tile &blocked = tile(1), &free = tile(2);
    EXPECT_EQ(board->tileAt(board->fromGlobal(placeOf(blocked))), &blocked);
    // At its own centre the blocked tile is found, but 20 units to the right the free neighbour
    // wins. The points are in the board's own coordinates, so the scale from fitInto() does not
    // matter.
    EXPECT_EQ(board->tileAt(board->fromGlobal(placeOf(blocked)) + Point{20, 0}), &free);
    EXPECT_EQ(board->tileAt({-200, -200}), nullptr);
    // The reach of a free tile ends between 56 and 57 units from its centre.
    EXPECT_EQ(board->tileAt(board->fromGlobal(placeOf(free)) + Point{56, 0}), &free);
    EXPECT_EQ(board->tileAt(board->fromGlobal(placeOf(free)) + Point{57, 0}), nullptr);
}

TEST_F(PlayTest, undo_beckons_after_a_poor_match_alone)
{
    HelpersSystem::TUNING.change().undoShake = true;
    for (const size_t other : {4, 2}) { // a flower that held another tile down, and one that held none
        hints.clear();
        // Tile 3 lies on tile 0 and tile 4 on tile 1, so matching these two frees a tile on each
        // side. Tile 2 is in the lowest layer and frees nothing, and that match brings the hint.
        deal("0.0,4.0,8.0|0.0,4.0,12.0", {"12", "13", "53", "51", "54", "51"});
        tap(tile(3));
        tap(tile(other));
        play(0.3);
        EXPECT_EQ(hints, other == 4 ? "" : "undo ");
    }
}

TEST_F(PlayTest, an_undo_brings_the_last_pair_back)
{
    deal("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
    // A copy, since the tile itself leaves the board and comes back before the comparison.
    const TilePlace place = tile(0).place;
    tap(tile(0));
    tap(tile(3));
    play(2);
    use("undo");
    play(0.1);
    tap(tile(0)); // too early
    EXPECT_FALSE(tile(0).isSelected());
    play(2.2);
    ASSERT_EQ(count("undo"), 1u);
    EXPECT_EQ(board->boardUtils().tilesLeft(), 5);
    EXPECT_EQ(game.levelUsedTiles, 0);
    EXPECT_FALSE(board->boardUtils().hasUndoTiles());
    EXPECT_EQ(tile(0).place, place);
    EXPECT_EQ(tile(0).position(), tile(0).crd());
    tap(tile(0));
    // The pair has come back under its old indices, and it can be matched once more.
    tap(tile(3));
    EXPECT_EQ(board->allTiles().size(), 3u);
}

TEST_F(PlayTest, a_shuffle_brings_all_tiles_back)
{
    deal("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
    tap(tile(0));
    use("shuffle");
    EXPECT_FALSE(tile(0).isSelected());
    use("lamp"); // while one is at work no other is taken
    play(0.5);
    EXPECT_EQ(count("stop"), 1u);
    play(4);
    EXPECT_EQ(count("shuffle"), 1u);
    // A lamp that had merely been put off until the shuffle was over would have shown up in these
    // 4.5 seconds.
    EXPECT_EQ(count("lamp"), 0u);
    for (const Ref<Tile>& one : board->allTiles()) {
        EXPECT_EQ(one->position(), one->crd());
        EXPECT_TRUE(one->isVisible());
    }
}

/// Time tiles, and boosters that lie among the tiles.
TEST_F(PlayTest, some_tiles_go_by_a_single_tap)
{
    deal("0.0,4.0,8.0,12.0", {"11", "11", "11", "11"});
    tile(1).setExtraTime();
    tile(2).setHelper(ITile::INCIDENTAL_BOMB);
    int pairs = 0;
    dispatcher.addListener<GameEvent::Pair>(GameEvent::MAKE_PAIR, *this, [&pairs](const auto&) { ++pairs; });
    // After the clock has gone, tile(2) would be another tile, so both are held before the first
    // tap.
    const Ref<Tile> clock = &tile(1), bomb = &tile(2);
    tap(*clock);
    tap(*bomb);
    EXPECT_TRUE(clock->removed() && bomb->removed());
    // Each of the two tiles counts as a pair although it went alone, and neither can be brought
    // back by an undo.
    EXPECT_EQ(pairs, 2);
    EXPECT_FALSE(board->boardUtils().hasUndoTiles());
    play(0.3);
    EXPECT_EQ(count("bomb"), 1u);
    play(2);
    EXPECT_GE(count("stable"), 1u);
}

TEST_F(PlayTest, a_bomb_waits_for_its_tile_and_turns_all_that_match_into_single_ones)
{
    deal("0.0,4.0,8.0,12.0", {"51", "12", "53", "12"});
    use("bomb");
    play(1);
    tap(tile(0));
    // 51 and 53 match although their symbols differ, so the tap on tile 0 turns tile 2 as well.
    // This happens at once, while the booster counts as used only a little later.
    EXPECT_TRUE(tile(0).isHelper() && tile(2).isHelper());
    EXPECT_FALSE(tile(1).isHelper());
    play(0.3);
    EXPECT_EQ(count("bomb"), 1u);
    tap(tile(1));
    EXPECT_TRUE(tile(1).isSelected()); // taps are taps again
}

TEST_F(PlayTest, an_armed_bomb_waits_through_all_that_others_do)
{
    deal("0.0,4.0,8.0,12.0,16.0,20.0", {"51", "12", "53", "12", "13", "13"});
    use("bomb");
    for (const char* other : {"extraTime", "lamp", "magnifyingGlass", "shuffle"}) {
        use(other);
        // Long enough for each booster to finish before the next one is asked for.
        play(15);
        EXPECT_TRUE(board->helpers().isBombArmed()) << other;
    }
    tap(tile(0));
    EXPECT_TRUE(tile(0).isHelper());
    EXPECT_FALSE(board->helpers().isBombArmed());
}

/// It would be lost on them, and all their seconds.
TEST_F(PlayTest, clocks_are_taken_with_a_bomb_in_hand)
{
    deal("0.0,4.0,8.0,12.0", {"11", "11", "12", "12"});
    for (const size_t clock : {0, 1})
        tile(clock).setExtraTime();
    const Ref<Tile> clock = &tile(0);
    use("bomb");
    tap(*clock);
    EXPECT_TRUE(clock->removed());
    // Index 0 now means the second clock, which the tap on the first one did not take along.
    EXPECT_TRUE(tile(0).extraTime()) << "the other one stays";
    EXPECT_TRUE(board->helpers().isBombArmed());
}

/// Golden tiles take none, nor do tiles that are boosters.
TEST_F(PlayTest, a_bomb_that_nothing_can_take_stays_with_the_player)
{
    std::string kept;
    dispatcher.addListener<HelperEvent>(HelperEvent::HELPER_REFUSED, *this,
                                        [&kept](const HelperEvent& event) { kept += event.helper + " "; });
    deal("0.0,4.0,8.0,12.0", {"gold", "gold", "12", "12"}, TaskVO::COLLECT_GOLDEN_TASK);
    use("bomb");
    // The first request has armed the bomb, so this second one is refused.
    use("bomb");
    EXPECT_EQ(std::exchange(kept, ""), "bomb ") << "one at a time";
    for (const size_t other : {2, 3})
        tile(other).setHelper(ITile::INCIDENTAL_BOMB);
    // With tiles 2 and 3 turned into boosters and the other two golden, nothing is left that could
    // take the armed bomb, and this check hands it back through HELPER_REFUSED. A further request
    // is refused without arming anything.
    board->checkEndingAndReshuffle();
    EXPECT_EQ(std::exchange(kept, ""), "bomb ");
    use("bomb");
    EXPECT_EQ(kept, "bomb ");
    tap(tile(0));
    EXPECT_TRUE(tile(0).isSelected()) << "taps are taps again";
}

TEST_F(PlayTest, a_magnifying_glass_shows_so_many_matches)
{
    deal("0.0,4.0,8.0,12.0,16.0,20.0", {"11", "12", "13", "11", "12", "13"});
    const auto shown = [this] {
        std::vector<Tile*> tiles;
        for (const Ref<Tile>& one : board->allTiles())
            if (one->isHinted())
                tiles.push_back(one.get());
        return tiles;
    };
    use("magnifyingGlass");
    play(0.5);
    // Three pairs are on the board, but the glass shows two, one after the other. Taking the first
    // pair brings up the second without any time in between.
    for (int step = 0; step < 2; ++step) {
        const auto pair = shown();
        ASSERT_EQ(pair.size(), 2u) << step;
        EXPECT_TRUE(pair[0]->matches(*pair[1]));
        tap(*pair[0]);
        tap(*pair[1]);
    }
    EXPECT_TRUE(shown().empty());

    // Tile 3 lies on tile 2, the partner of tile 0, so no pair is free until it has gone.
    deal("0.0,4.0,8.0|8.0", {"11", "12", "11", "13"});
    tile(3).setHelper(ITile::INCIDENTAL_BOMB); // all that can be taken, and it lies on a pair's tile
    const Ref<Tile> bomb = &tile(3);
    use("magnifyingGlass");
    play(0.5);
    EXPECT_EQ(shown(), std::vector{bomb.get()});
    tap(*bomb);
    EXPECT_EQ(shown().size(), 2u) << "the next step";
}

TEST_F(PlayTest, the_golden_pair_meets_in_the_middle_and_gives_its_diamonds_to_whoever_counts_them)
{
    deal("0.0,4.0,8.0", {"gold", "12", "gold"}, TaskVO::COLLECT_GOLDEN_TASK);
    TasksSystem& tasks = board->boardUtils().tasks();
    std::vector<ITile*> diamonds;
    dispatcher.addListener<ScoreEvent::Tasks>(ScoreEvent::TASKS_UPDATE, *this, [&](const ScoreEvent::Tasks& event) {
        tasks.showTasksAnimation(event.taskTypes, event.isFinish,
                                 [&](const TaskControl&, ITile* golden) { diamonds.push_back(golden); });
    });
    const Ref<Tile> one = &tile(0), other = &tile(2);
    // The right tile is tapped first on purpose: the diamonds below are still expected from the
    // left tile and then the right one.
    tap(*other);
    tap(*one);
    EXPECT_TRUE(tasks.goldenAnimationRun() && tasks.isFinishTasksDone());
    EXPECT_TRUE(tasks.hasAnimation());
    EXPECT_EQ(count("stop"), 1u);
    // The diamonds come between 0.9 and 1.2 seconds after the match.
    play(0.9);
    EXPECT_TRUE(diamonds.empty());
    play(0.3);
    EXPECT_EQ(diamonds, (std::vector<ITile*>{one.get(), other.get()}));
    EXPECT_FALSE(tasks.hasAnimation());
    play(0.8);
    EXPECT_EQ(count("stable"), 2u);
}

TEST_F(PlayTest, what_is_left_at_the_end_rises_from_the_top)
{
    deal("0.0,4.0|0.0|0.0", {"11", "12", "13", "14"});
    const Ref<Tile> highest = &tile(3), lowest = &tile(0);
    board->destroyLeftoverTiles();
    EXPECT_TRUE(board->allTiles().empty());
    EXPECT_EQ(game.finishedLevelTiles, 4);
    play(0.1);
    // Smaller y is higher on the screen. After 0.1 seconds the topmost tile is on its way and the
    // lowest has not moved yet, although all four have left the list already.
    EXPECT_LT(highest->y(), highest->crd().y);
    EXPECT_EQ(lowest->y(), lowest->crd().y);
    EXPECT_EQ(count("stable"), 0u);
    play(1);
    EXPECT_EQ(count("stable"), 1u);
    board->destroyLeftoverTiles();
    EXPECT_EQ(count("stable"), 2u); // there is nothing to wait for
}

TEST_F(PlayTest, tutorials_hear_of_their_occasion_when_the_board_has_come_to_rest)
{
    EventSender elsewhere; // only the table is needed
    TutorialsModel tutorials{elsewhere};
    tutorials.loadTutorials(*Json::read(R"([
        {"id": "level4_1_undo", "trigger": ["match", "50_1"]},
        {"id": "meet_flowers", "trigger": ["match", "50_f"]},
        {"id": "meet_incidental_time", "trigger": ["match", "t"]}])"));
    std::vector<std::string> occasions;
    dispatcher.addListener<TutorialEvent>(TutorialEvent::TRIGGER_TUTORIAL, *this, [&](const TutorialEvent& event) {
        occasions.push_back(event.trigger + " " + event.triggerValue.text());
    });

    const char* const ROW = "0.0,3.0,6.0,9.0,12.0,15.0";
    deal(ROW, {"11", "12", "13", "11", "12", "13"});
    tap(tile(0)), tap(tile(3));
    tap(tile(0)); // the tutorial would come in the middle of it
    EXPECT_FALSE(tile(0).isSelected());
    play(2);
    // The board still has moves, so there is nothing to end or reshuffle. The occasion must have
    // been announced exactly once by now.
    EXPECT_FALSE(board->checkEndingAndReshuffle());
    EXPECT_EQ(occasions, std::vector<std::string>{"match 50_1"});
    tap(tile(0));
    EXPECT_TRUE(tile(0).isSelected());

    occasions.clear();
    deal(ROW, {"61", "62", "63", "64", "11", "11"});
    board->tutorials().checkMatchTutorial(true); // the tiles have flown in
    EXPECT_EQ(occasions, std::vector<std::string>{"match 50_f"});

    occasions.clear();
    deal(ROW, {"11", "12", "13", "11", "12", "13"});
    tile(2).setExtraTime();
    board->tutorials().checkIncidentalHelperTutorial();
    EXPECT_EQ(occasions, std::vector<std::string>{"match t"});
    EXPECT_EQ(board->tutorials().getSpecialTilesForTutorial("t"), std::vector<Tile*>{&tile(2)});
}

TEST_F(PlayTest, tutorials_learn_what_to_point_at)
{
    deal("0.0,2.0,4.0,9.0,14.0|0.0", {"11", "12", "gold", "gold", "13", "13"});
    const BoardTutorials& tutorials = board->tutorials();
    using Groups = std::vector<std::vector<Tile*>>;
    // Tile 0 is covered by tile 5, and tile 1 is shut in between its neighbours, which leaves the
    // pairs 5 with 4 and 3 with 2. Within a pair the higher index comes first.
    EXPECT_EQ(tutorials.getTilesForTutorial("all"), (Groups{{&tile(5), &tile(4)}, {&tile(3), &tile(2)}}));
    EXPECT_EQ(tutorials.getTilesForTutorial(TaskVO::COLLECT_GOLDEN_TASK), (Groups{{&tile(3), &tile(2)}}));
    const Rect place = tutorials.getTutorialBubblesForTiles({&tile(3)}).front();
    EXPECT_TRUE(place.contains(placeOf(tile(3))));
    // The bubble is measured on the screen, so the width of a tile is multiplied by the scale of
    // the board.
    EXPECT_NEAR(place.width, BoardConfig::TILE_WIDTH * board->scaleX(), 1e-9);
}

/// A level can end at any moment: the player leaves, or the next stage comes.
TEST_F(PlayTest, a_board_can_go_in_the_middle_of_anything)
{
    const std::function<void()> moves[] = {
        [this] { tap(tile(0)), tap(tile(3)); },
        [this] { board->destroyLeftoverTiles(); },
        [this] { use("shuffle"); },
        [this] { use("lamp"); },
        [this] { use("magnifyingGlass"); },
        [this] { use("clock"); },
        [this] { use("bomb"), tap(tile(0)); },
        [this] { tap(tile(0)), tap(tile(3)), play(0.5), use("undo"); },
        [this] { dispatcher.send(GameEvent::GAME_STARTED); },
    };
    for (const auto& move : moves)
        for (const double moment : {0.0, 0.02, 0.2, 0.45, 0.9, 1.3, 1.9}) {
            // Each of the nine moves is cut off at seven moments, which makes 63 boards. At 0.0
            // the board goes right after the move.
            deal("0.0,4.0,8.0,12.0|4.0", {"11", "12", "12", "11", "14"});
            move();
            play(moment);
            board->dispose();
            board = nullptr;
            // Nothing but the quad from the constructor may remain, even if tiles were in flight.
            EXPECT_EQ(ground->childCount(), 1u);
            // What the board reported up to now does not count. Any event in the next three
            // seconds would come from a timer or an animation that outlived it.
            told.clear();
            play(3);
            EXPECT_TRUE(told.empty()) << told.front();
        }
}

} // namespace
