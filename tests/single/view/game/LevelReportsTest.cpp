// What reports tell of levels and houses that are played.
#include "LevelPlayer.h"
#include "app/Application.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "single/KeptReports.h"
#include "systems/difficulty/RigTables.h"
#include "utils/AlignUtil.h"
#include "view/bars/HelpersBar.h"
#include "view/bars/RigInformationBar.h"
#include "view/game/Game.h"
#include "view/screens/GameScreen.h"

namespace {

struct LevelReportsTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    void SetUp() override { enter(); }
    void enter()
    {
        GameTest::start();
        for (int level = 1; level <= 40; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        GameRun::command("ad none");
    }
    void useLamp()
    {
        HelpersModel::current().addHelpers(HelpersModel::LAMP, 1);
        player.tap(LevelPlayer::screen().helpersBar()->getHelperAsTutorialBubble(HelpersModel::LAMP).center());
        run->play(1);
    }
};

TEST_F(LevelReportsTest, an_attempt_tells_what_the_zone_still_needs)
{
    const KeptReports reports;
    const auto begin = [&](int level) {
        EXPECT_TRUE(player.openLevel(level));
        return reports.last("attempts")["additional_data"];
    };
    int giver = 1; // of something that a house asks for
    while (!begin(giver)["has_needed_item"] && giver < 20)
        ++giver;
    ASSERT_LT(giver, 20);
    EXPECT_FALSE(static_cast<bool>(begin(giver)["zone_items_completed"]));
    for (const std::string& item : ItemsModel::current().needItemsForZoneByLevel(giver))
        ItemsModel::current().addItem(item, 50, "");
    const Value info = begin(giver);
    EXPECT_TRUE(static_cast<bool>(info["zone_items_completed"]));
    EXPECT_FALSE(static_cast<bool>(info["has_needed_item"]));
}

TEST_F(LevelReportsTest, a_booster_is_told_with_the_stage_on_which_it_was_used)
{
    const KeptReports reports;
    int poi = 2;
    while (!LevelsModel::current().getPoiLevels(poi, 2))
        ++poi;
    ASSERT_TRUE(player.openLevel(LevelsModel::current().getPoiLevels(poi, 1)->number));
    const int second = LevelsModel::current().getPoiLevels(poi, 2)->number;
    ASSERT_TRUE(player.playUntil(
        [&] {
            if (LevelPlayer::board() && LevelPlayer::board()->boardUtils().levelVO().number == second)
                return true;
            player.followWay();
            return false;
        },
        120));
    run->play(4);
    useLamp();
    EXPECT_EQ(reports.last("helper")["helper_id"], "lamp0");
    EXPECT_EQ(reports.last("helper")["level_id"].whole(), second);
}

TEST_F(LevelReportsTest, a_shuffle_that_a_single_pile_gets_for_nothing_is_told)
{
    const KeptReports reports;
    ASSERT_TRUE(player.openLevel(41));
    Board& board = *LevelPlayer::board();
    const TileGrid& grid = board.boardUtils().grid();
    std::vector<Tile*> others;
    const ITile* kept = nullptr;
    for (const Ref<Tile>& tile : board.allTiles())
        if (!kept && !grid.below(*tile).empty())
            kept = tile.get();
    for (const Ref<Tile>& tile : board.allTiles())
        if (tile.get() != kept && tile.get() != grid.below(*kept).front())
            others.push_back(tile.get());
    board.destroyPair(others);
    run->play(8);
    EXPECT_EQ(reports.last("helper")["helper_id"], "Free_Stuck_Reshuffle");
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::SHUFFLE), 0);
    EXPECT_EQ(grid.getSelectableTiles().size(), 2u) << "side by side";
}

/// By them the game knows who has tried for long.
TEST_F(LevelReportsTest, the_first_and_the_last_start_of_a_level_survive_the_exit_and_the_next_day)
{
    const auto times = [] {
        const LevelResultVO& level = *UserModel::current().user()->level(41);
        return std::pair(level.firstStart, level.lastStart);
    };
    ASSERT_TRUE(player.openLevel(41));
    const int64_t first = times().first;
    EXPECT_GT(first, 0);
    kill();
    enter();
    EXPECT_EQ(times().first, first);
    run->play(60);
    ASSERT_TRUE(player.openLevel(41));
    EXPECT_EQ(times().first, first);
    EXPECT_GT(times().second, first + 50);
}

TEST_F(LevelReportsTest, who_drums_beside_the_tiles_has_tapped_once)
{
    ASSERT_TRUE(player.openLevel(41));
    const Point beside{AlignUtil::STAGE_WIDTH / 2, 0.85 * AlignUtil::STAGE_HEIGHT};
    for (int i = 0; i < 5; ++i)
        player.tap(beside);
    EXPECT_EQ(GameModel::current().empty_clicks, 1);
    run->play(1);
    player.tap(beside);
    EXPECT_EQ(GameModel::current().empty_clicks, 2);
}

TEST_F(LevelReportsTest, developers_win_lose_and_look_into_a_level)
{
    Context::config().set("SHOW_WIN_BUTTON", true);
    Context::config().set("SHOW_LOSE_BUTTON", true);
    Context::config().set("TESTING_MODE", true);
    Context::config().set("SHOW_TESTING_MODE_TEXT", true);
    SetupMap::DEBUG = true;
    ASSERT_TRUE(player.openLevel(41));
    run->application.send(KeyEvent::KEY_DOWN, {.code = 'd', .isCommand = true});
    const std::string state = LevelPlayer::screen().getGame()->traceInfo();
    for (const char* part :
         {"*****Board*****", "-ending system", "-helpers system", "-time system", "-prediction system"})
        EXPECT_NE(state.find(part), std::string::npos) << part;
    EXPECT_TRUE(run->tap("Lose"));
    run->play(1);
    EXPECT_TRUE(run->tap("helperButton")) << "it can be lost, or shuffled";
    run->play(5);
    EXPECT_TRUE(run->tap("Win"));
    EXPECT_TRUE(player.playUntil([] { return GameRun::screen() == ScreensMap::MAP_SCREEN; }));
    EXPECT_EQ(UserModel::current().user()->levels[41].stars, 3);
}

TEST_F(LevelReportsTest, a_pause_tells_developers_how_hard_the_level_is_but_hides_their_buttons)
{
    Context::config().set("SHOW_WIN_BUTTON", true);
    RigTables::SHOW_RIG_INFO = true;
    ASSERT_TRUE(player.openLevel(41));
    const auto isTold = [] {
        return dynamic_cast<const RigInformationBar*>(LevelPlayer::screen().children().back().get()) != nullptr;
    };
    ASSERT_TRUE(run->tap("settingsButton"));
    run->play(1);
    EXPECT_TRUE(isTold());
    EXPECT_FALSE(run->tap("Win"));
    run->play(1);
    EXPECT_FALSE(isTold());
    EXPECT_TRUE(run->tap("Win"));
}

} // namespace
