// What is seen of a level at its edges, and of those that come and go.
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

constexpr double FRAME = 1.0 / 60;

struct GameScreenTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    /// It covers the screen, with its lock in the middle.
    static bool isGateClosed()
    {
        const DisplayObject* gate = GameRun::find(Context::stage(), "gate");
        if (!gate)
            return false;
        const Rect stage = AlignUtil::stageRect(), place = gate->bounds(Context::stage());
        const Rect seen = intersect(place, stage);
        return seen.width >= stage.width && seen.height >= stage.height &&
               (place.center() - stage.center()).length() < 2;
    }
    static void turn()
    {
        Window& window = Window::current();
        window.resize(window.height(), window.width());
    }
};

TEST_F(GameScreenTest, each_house_opens_with_a_gate_that_covers_the_screen)
{
    for (const LevelVO* house : LevelsModel::current().pois()) {
        if (house->order != 1)
            continue;
        GameModel::current().setMapStarted(true);
        LevelsModel::SELECTED_MAP = house->map;
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::GAME_SCREEN, GameInit{house->number}});
        EXPECT_TRUE(player.playUntil([&] { return GameModel::current().levelNo() == house->number && isGateClosed(); }))
            << house->number;
        if (house->level % 20 != 0)
            continue;
        turn();
        EXPECT_TRUE(player.playUntil(isGateClosed, 3)) << house->number << " turned";
    }
}

TEST_F(GameScreenTest, the_next_board_of_a_house_is_not_seen_before_its_gate)
{
    Progress::reach(12);
    ASSERT_TRUE(player.openLevel(30016));
    const Weak<Board> first = LevelPlayer::board();
    const auto isNumberLit = [](const char* marker) {
        return !dynamic_cast<const Container&>(*GameRun::find(Context::stage(), marker)).childAt(1)->filter();
    };
    EXPECT_TRUE(isNumberLit("marker1"));
    EXPECT_FALSE(isNumberLit("marker2"));
    ASSERT_TRUE(player.playUntil([&] { return !player.followWay() && !LevelPlayer::board(); }, 200));
    const auto isSeen = [] { return LevelPlayer::board() && LevelPlayer::board()->isVisible(); };
    for (double time = 0; time < 5 && !isSeen(); time += FRAME)
        run->play(FRAME);
    EXPECT_TRUE(isSeen());
    EXPECT_TRUE(isGateClosed());
    EXPECT_TRUE(isNumberLit("marker2"));
}

TEST_F(GameScreenTest, each_star_lights_when_its_points_are_reached)
{
    ASSERT_TRUE(player.openLevel(3));
    GameModel::current().score = LevelsModel::current().getLevelThreshold(3, 3);
    Context::dispatcher().send(ScoreEvent::SCORE_UPDATE);
    run->play(1);
    for (const char* star : {"star1", "star2", "star3"})
        EXPECT_GT(dynamic_cast<const Clip&>(*GameRun::find(Context::stage(), star)).frame(), 1) << star;
}

TEST_F(GameScreenTest, between_the_boards_of_a_house_its_room_is_empty)
{
    constexpr double BARS_LEAVE = 0.8;
    for (int held = 0; held < 2; ++held, turn()) {
        Progress::reach(12);
        ASSERT_TRUE(player.openLevel(30016));
        ASSERT_TRUE(player.playUntil([&] { return !player.followWay() && !LevelPlayer::board(); }, 200));
        run->play(BARS_LEAVE);
        for (const Ref<DisplayObject>& bar : LevelPlayer::screen().children())
            if (bar.get() != &LevelPlayer::screen().playground())
                EXPECT_TRUE(intersect(bar->bounds(Context::stage()), AlignUtil::stageRect()).isEmpty())
                    << (AlignUtil::isLandscape() ? "wide " : "upright ") << bar->name;
    }
}

TEST_F(GameScreenTest, whoever_looks_away_between_the_boards_of_a_house_comes_back_to_the_next_one)
{
    Progress::reach(12);
    ASSERT_TRUE(player.openLevel(30016));
    ASSERT_TRUE(player.playUntil([&] { return !player.followWay() && !LevelPlayer::board(); }, 200));
    run->play(0.1);
    Application::current().deactivate();
    run->play(1);
    Application::current().activate();
    EXPECT_FALSE(GamePause::isOn()) << "the button that ends a pause is not there";
    EXPECT_TRUE(player.playUntil([] { return LevelPlayer::board() && LevelPlayer::screen().isGameActive(); }, 100));
}

TEST_F(GameScreenTest, nothing_shows_above_the_bars_of_a_phone_with_a_notch)
{
    std::ofstream(folder.path() + "/device.json") << R"({"model": "iPhone 14"})";
    start();
    for (int held = 0; held < 2; ++held) {
        ASSERT_TRUE(player.openLevel(3));
        const DisplayObject* sheet = GameRun::find(Context::stage(), "topSheet");
        ASSERT_TRUE(sheet);
        EXPECT_LT(sheet->bounds(Context::stage()).y, -1) << "upright, then wide";
        turn();
        run->play(2);
    }
}

TEST_F(GameScreenTest, the_board_moves_only_to_become_larger)
{
    Progress::reach(43);
    for (const int level : {19, 43}) {
        ASSERT_TRUE(player.openLevel(level));
        const Board& board = *LevelPlayer::board();
        for (int pair = 1; pair <= 20; ++pair) {
            const Point place = board.position();
            const double scale = board.scaleX();
            ASSERT_TRUE(player.takePair());
            run->play(0.7);
            EXPECT_TRUE(board.position() == place || board.scaleX() != scale) << level << ", pair " << pair;
        }
    }
}

TEST_F(GameScreenTest, what_is_left_of_a_won_level_turns_with_the_device)
{
    Progress::reach(11);
    ASSERT_TRUE(player.openLevel(12));
    std::vector<Ref<Tile>> tiles;
    while (player.followWay())
        tiles = LevelPlayer::board()->allTiles().empty() ? tiles : LevelPlayer::board()->allTiles();
    ASSERT_TRUE(player.playUntil([] { return LevelPlayer::board()->allTiles().empty(); }));
    turn();
    run->play(0.1);
    size_t seen = 0;
    for (const Ref<Tile>& tile : tiles)
        if (tile->isInside(*LevelPlayer::board())) {
            const Point place = tile->bounds(Context::stage()).center();
            EXPECT_TRUE(AlignUtil::stageRect().contains(place)) << place.x << ", " << place.y;
            ++seen;
        }
    EXPECT_GT(seen, 2u);
}

TEST_F(GameScreenTest, a_lost_board_lies_there_until_the_curtain_covers_it_but_nothing_offers_help)
{
    Progress::reach(12);
    ASSERT_TRUE(player.openLevel(30001));
    ASSERT_TRUE(player.playUntil([] { return GameRun::sees("clockButton"); }, 600));
    GameModel::current().endGame(GameModel::END_TIMEOUT);
    ASSERT_TRUE(player.playUntil([] { return GameRun::screen() != ScreensMap::GAME_SCREEN; }));
    EXPECT_FALSE(GameRun::sees("clockButton"));
    run->play(0.2); // the curtain takes 0.3, and the last look was a tenth of a second ago
    EXPECT_GT(LevelPlayer::screen().getGame()->childCount(), 0u);
}

/// Whoever means the tile below it would pay for time.
TEST_F(GameScreenTest, the_clock_booster_of_a_house_hides_no_tile)
{
    constexpr int HOUSE = 30007; // its board takes all the height there is
    Progress::reach(14);
    ASSERT_TRUE(player.openLevel(HOUSE));
    for (const char* way : {"upright", "wide"}) {
        ASSERT_TRUE(player.playUntil([] { return GameRun::sees("clockButton"); }, 600)) << way;
        run->play(1.5); // it slides in
        const Rect clock = GameRun::find(Context::stage(), "clockButton")->bounds(Context::stage());
        EXPECT_TRUE(AlignUtil::stageRect().contains({clock.x, clock.y}) &&
                    AlignUtil::stageRect().contains({clock.right() - 1, clock.bottom() - 1}))
            << way;
        for (const Ref<Tile>& tile : player.board()->allTiles()) {
            const Rect hidden = intersect(clock, tile->bounds(Context::stage()));
            EXPECT_FALSE(hidden.width > 0 && hidden.height > 0) << way;
        }
        turn();
    }
}

TEST_F(GameScreenTest, the_light_on_a_house_s_clock_cuts_no_part_of_its_bar)
{
    ASSERT_TRUE(player.openLevel(30004));
    const Rect light = LevelPlayer::screen().getTutorialBubblesForTimeLeft().place;
    int lit = 0;
    for (const Ref<DisplayObject>& view : LevelPlayer::screen().children())
        if (const auto* bar = dynamic_cast<const TimeLeftBar*>(view.get()))
            for (const Ref<DisplayObject>& part : bar->children()) {
                const Rect whole = part->bounds(Context::stage()), seen = intersect(whole, light);
                if (!part->isVisible() || seen.isEmpty())
                    continue;
                EXPECT_NEAR(seen.width * seen.height, whole.width * whole.height, 1) << "part " << lit;
                ++lit;
            }
    EXPECT_GE(lit, 5) << "the way and its board, the time on its plate, and the key";
}

/// After a pair that another tile would have bettered.
TEST_F(GameScreenTest, only_whoever_can_undo_is_shown_what_he_missed)
{
    SetupMap::FIRST_RUN = false;
    for (const auto& [won, hasUndo] : {std::pair(1, false), {20, true}}) {
        Progress::reach(won);
        int shown = 0;
        for (unsigned deal = 1; deal <= 8; ++deal) {
            Random::current().seed(deal);
            ASSERT_TRUE(player.openLevel(1));
            for (int pairs = 0; pairs < 4 && player.takePair(); ++pairs) {
                run->play(0.3);
                shown += TileClips::current().bestMatch()->parent() != nullptr;
            }
        }
        EXPECT_EQ(shown > 0, hasUndo) << won << " levels won, " << shown << " times";
    }
}

} // namespace
