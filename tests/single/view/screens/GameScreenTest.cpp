// Tests the views around the board of a level, and the start and end of a level.
#include "view/screens/GameScreen.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "app/Window.h"
#include "events/GameInit.h"
#include "events/ScreenEvent.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "time/Random.h"
#include "utils/AlignUtil.h"
#include "view/bars/TimeLeftBar.h"
#include "view/game/Board.h"
#include "view/game/Game.h"
#include "view/game/elements/TileClips.h"

#include <fstream>

namespace {

constexpr double FRAME_SECONDS = 1.0 / 60;

struct GameScreenTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// Tells whether the gate covers the whole screen and is centered.
    static bool isGateClosed()
    {
        const DisplayObject* gate = GameRun::find(Context::stage(), "gate");
        if (!gate)
            return false;
        const Rect stage = AlignUtil::stageRect(), gateBounds = gate->bounds(Context::stage());
        const Rect seen = intersect(gateBounds, stage);
        // The visible part must be as large as the stage, and the middle may be off by less than
        // 2. A gate of width 700 on a stage of width 540 that is shifted by 50 still covers it,
        // but counts as not closed.
        return seen.width >= stage.width && seen.height >= stage.height &&
               (gateBounds.center() - stage.center()).length() < 2;
    }
    static void rotate()
    {
        Window& window = Window::current();
        window.resize(window.height(), window.width());
    }
};

TEST_F(GameScreenTest, every_house_starts_with_a_gate_that_covers_the_screen)
{
    for (const LevelVO* house : LevelsModel::current().pois()) {
        if (house->order != 1)
            continue;
        GameModel::current().setMapStarted(true);
        LevelsModel::SELECTED_MAP = house->map;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{house->number}});
        // The number is compared too, because the closed gate of the previous house could
        // otherwise satisfy the condition.
        EXPECT_TRUE(player.playUntil([&] { return GameModel::current().levelNo() == house->number && isGateClosed(); }))
            << house->number;
        // Rotates only for levels divisible by 20. The window is not turned back, so the following
        // houses start in the other orientation.
        if (house->level % 20 != 0)
            continue;
        rotate();
        EXPECT_TRUE(player.playUntil(isGateClosed, 3)) << house->number << " after a rotation";
    }
}

TEST_F(GameScreenTest, the_next_board_of_a_house_is_hidden_until_its_gate_is_closed)
{
    Progress::winLevelsUpTo(12);
    ASSERT_TRUE(player.openLevel(30016));
    const Weak<Board> first = LevelPlayer::board();
    // A marker counts as active when its second child has no filter. The marker must be on the
    // stage when this is called.
    const auto isMarkerActive = [](const char* marker) {
        return !dynamic_cast<const Container&>(*GameRun::find(Context::stage(), marker)).childAt(1)->filter();
    };
    EXPECT_TRUE(isMarkerActive("marker1"));
    EXPECT_FALSE(isMarkerActive("marker2"));
    // The condition also does the work: each check calls `followSolution`, and the board is only
    // looked at once there is no step left. Thus the wait ends when the first board is gone and
    // the second has not come.
    ASSERT_TRUE(player.playUntil([&] { return !player.followSolution() && !LevelPlayer::board(); }, 200));
    const auto isBoardVisible = [] { return LevelPlayer::board() && LevelPlayer::board()->isVisible(); };
    // Advances one frame at a time to stop at the first frame that shows the new board. With
    // longer steps, the gate could already be open again when it is checked.
    for (double time = 0; time < 5 && !isBoardVisible(); time += FRAME_SECONDS)
        run->play(FRAME_SECONDS);
    EXPECT_TRUE(isBoardVisible());
    EXPECT_TRUE(isGateClosed());
    EXPECT_TRUE(isMarkerActive("marker2"));
}

TEST_F(GameScreenTest, each_star_appears_when_its_score_is_reached)
{
    ASSERT_TRUE(player.openLevel(3));
    // Jumps to the score of the third star, so that all three stars are due at once, and sends the
    // event by hand to make the views read the new score.
    GameModel::current().score = LevelsModel::current().getLevelThreshold(3, 3);
    Context::dispatcher().send(ScoreEvent::SCORE_UPDATE);
    run->play(1);
    for (const char* star : {"star1", "star2", "star3"})
        EXPECT_GT(dynamic_cast<const Clip&>(*GameRun::find(Context::stage(), star)).frame(), 1) << star;
}

TEST_F(GameScreenTest, no_bar_is_visible_between_two_boards_of_a_house)
{
    constexpr double BAR_HIDE_SECONDS = 0.8;
    // `rotate()` is the last step of each round, so the second round runs in the other orientation
    // and the window ends as it began.
    for (int orientation = 0; orientation < 2; ++orientation, rotate()) {
        Progress::winLevelsUpTo(12);
        ASSERT_TRUE(player.openLevel(30016));
        ASSERT_TRUE(player.playUntil([&] { return !player.followSolution() && !LevelPlayer::board(); }, 200));
        run->play(BAR_HIDE_SECONDS);
        for (const Ref<DisplayObject>& bar : LevelPlayer::gameScreen().children())
            if (bar.get() != &LevelPlayer::gameScreen().playground())
                EXPECT_TRUE(intersect(bar->bounds(Context::stage()), AlignUtil::stageRect()).isEmpty())
                    << (AlignUtil::isLandscape() ? "wide " : "upright ") << bar->name;
    }
}

TEST_F(GameScreenTest, a_house_continues_if_the_player_leaves_the_game_between_two_boards)
{
    Progress::winLevelsUpTo(12);
    ASSERT_TRUE(player.openLevel(30016));
    ASSERT_TRUE(player.playUntil([&] { return !player.followSolution() && !LevelPlayer::board(); }, 200));
    run->play(0.1);
    Application::current().deactivate();
    run->play(1);
    Application::current().activate();
    EXPECT_FALSE(GamePause::isOn()) << "there is no button to end a pause at this moment";
    EXPECT_TRUE(player.playUntil([] { return LevelPlayer::board() && LevelPlayer::gameScreen().isGameActive(); }, 100));
}

TEST_F(GameScreenTest, there_is_no_gap_above_the_bars_on_a_phone_with_a_notch)
{
    // The stream is a temporary object and closes the file at the end of this statement, so that
    // `start()` finds it complete.
    std::ofstream(folder.path() + "/device.json") << R"({"model": "iPhone 14"})";
    start();
    for (int orientation = 0; orientation < 2; ++orientation) {
        ASSERT_TRUE(player.openLevel(3));
        const DisplayObject* sheet = GameRun::find(Context::stage(), "topSheet");
        ASSERT_TRUE(sheet);
        EXPECT_LT(sheet->bounds(Context::stage()).y, -1) << "in portrait, then in landscape";
        rotate();
        run->play(2);
    }
}

TEST_F(GameScreenTest, the_board_moves_only_when_its_size_changes)
{
    Progress::winLevelsUpTo(43);
    for (const int level : {19, 43}) {
        ASSERT_TRUE(player.openLevel(level));
        const Board& board = *LevelPlayer::board();
        for (int pair = 1; pair <= 20; ++pair) {
            // Both values are copied before the move. Only one case fails below: another position
            // with the same scale.
            const Point position = board.position();
            const double scale = board.scaleX();
            ASSERT_TRUE(player.takePair());
            run->play(0.7);
            EXPECT_TRUE(board.position() == position || board.scaleX() != scale) << level << ", pair " << pair;
        }
    }
}

TEST_F(GameScreenTest, the_remaining_tiles_of_a_won_level_are_on_the_screen_after_a_rotation)
{
    Progress::winLevelsUpTo(11);
    ASSERT_TRUE(player.openLevel(12));
    std::vector<Ref<Tile>> tiles;
    // Keeps the last list that was not empty. If the board reports 4, 2 and then 0 tiles, `tiles`
    // still holds the 2, so they can be examined after the board has given them up.
    while (player.followSolution())
        tiles = LevelPlayer::board()->allTiles().empty() ? tiles : LevelPlayer::board()->allTiles();
    ASSERT_TRUE(player.playUntil([] { return LevelPlayer::board()->allTiles().empty(); }));
    rotate();
    run->play(0.1);
    size_t visibleCount = 0;
    // The board no longer lists these tiles but may still display them; only those are checked.
    for (const Ref<Tile>& tile : tiles)
        if (tile->isDescendantOf(*LevelPlayer::board())) {
            const Point position = tile->bounds(Context::stage()).center();
            EXPECT_TRUE(AlignUtil::stageRect().contains(position)) << position.x << ", " << position.y;
            ++visibleCount;
        }
    // Without this, the test would pass with no tile checked.
    EXPECT_GT(visibleCount, 2u);
}

TEST_F(GameScreenTest, a_lost_board_stays_visible_until_the_curtain_closes_but_without_buttons)
{
    Progress::winLevelsUpTo(12);
    ASSERT_TRUE(player.openLevel(30001));
    // The button must be seen first, or its absence after the loss would prove nothing.
    ASSERT_TRUE(player.playUntil([] { return GameRun::isOnScreen("clockButton"); }, 600));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    ASSERT_TRUE(player.playUntil([] { return GameRun::screenName() != ScreensMap::GAME_SCREEN; }));
    EXPECT_FALSE(GameRun::isOnScreen("clockButton"));
    run->play(0.2); // the curtain closes in 0.3 seconds, and `playUntil` checks its condition every tenth of a second
    EXPECT_GT(LevelPlayer::gameScreen().getGame()->childCount(), 0u);
}

/// A tap on a tile below the button would buy time.
TEST_F(GameScreenTest, the_clock_button_of_a_house_covers_no_tile)
{
    constexpr int HOUSE = 30007; // the board of this house has the full height
    Progress::winLevelsUpTo(14);
    ASSERT_TRUE(player.openLevel(HOUSE));
    for (const char* orientation : {"upright", "wide"}) {
        ASSERT_TRUE(player.playUntil([] { return GameRun::isOnScreen("clockButton"); }, 600)) << orientation;
        run->play(1.5); // waits until the button has slid in
        const Rect clock = GameRun::find(Context::stage(), "clockButton")->bounds(Context::stage());
        // Tests two opposite corners. The 1 is subtracted because `right()` and `bottom()` lie
        // just behind the last pixel: a button from 440 to 540 on a stage of width 540 ends at
        // 539.
        EXPECT_TRUE(AlignUtil::stageRect().contains({clock.x, clock.y}) &&
                    AlignUtil::stageRect().contains({clock.right() - 1, clock.bottom() - 1}))
            << orientation;
        for (const Ref<Tile>& tile : player.board()->allTiles()) {
            const Rect hidden = intersect(clock, tile->bounds(Context::stage()));
            EXPECT_FALSE(hidden.width > 0 && hidden.height > 0) << orientation;
        }
        rotate();
    }
}

TEST_F(GameScreenTest, the_highlighted_area_of_the_time_contains_all_parts_of_the_bar)
{
    ASSERT_TRUE(player.openLevel(30004));
    const Rect highlightedArea = LevelPlayer::gameScreen().getTutorialBubblesForTimeLeft().bounds;
    int partCount = 0;
    for (const Ref<DisplayObject>& view : LevelPlayer::gameScreen().children())
        if (const auto* bar = dynamic_cast<const TimeLeftBar*>(view.get()))
            for (const Ref<DisplayObject>& part : bar->children()) {
                // Parts that are hidden or completely outside the area are skipped. For the
                // others, equal areas mean that nothing is cut off: a part of 100 by 20 that
                // sticks out sideways by 10 has 1800 instead of 2000 and fails.
                const Rect bounds = part->bounds(Context::stage()), highlighted = intersect(bounds, highlightedArea);
                if (!part->isVisible() || highlighted.isEmpty())
                    continue;
                EXPECT_NEAR(highlighted.width * highlighted.height, bounds.width * bounds.height, 1)
                    << "part " << partCount;
                ++partCount;
            }
    // Catches an area that misses whole parts, which the loop skips.
    EXPECT_GE(partCount, 5) << "the progress bar with its background, the time with its background, and the key";
}

/// After a match, the game shows which match would have been better.
TEST_F(GameScreenTest, a_better_match_is_only_shown_to_players_who_can_undo)
{
    SetupMap::FIRST_RUN = false;
    for (const auto& [won, hasUndo] : {std::pair(1, false), {20, true}}) {
        Progress::winLevelsUpTo(won);
        int shownCount = 0;
        for (unsigned deal = 1; deal <= 8; ++deal) {
            // Seeded before the level opens, so that both players get the same eight deals and
            // only the number of won levels differs.
            Random::current().seed(deal);
            ASSERT_TRUE(player.openLevel(1));
            for (int pairs = 0; pairs < 4 && player.takePair(); ++pairs) {
                run->play(0.3);
                // The clip has a parent only while it is displayed. At most 32 moments are
                // counted, 4 in each of 8 deals; one is enough for the second player, while the
                // first must have none.
                shownCount += TileClips::current().bestMatchClip()->parent() != nullptr;
            }
        }
        EXPECT_EQ(shownCount > 0, hasUndo) << won << " levels won, " << shownCount << " times";
    }
}

} // namespace
