// Tests the statistics reports about levels and houses, and the tools for developers in a level.
#include "LevelPlayer.h"
#include "app/Application.h"
#include "model/GameModel.h"
#include "model/HelpersModel.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/attempt/RigTables.h"
#include "single/GameTest.h"
#include "single/StoredReports.h"
#include "utils/AlignUtil.h"
#include "view/bars/HelpersBar.h"
#include "view/bars/RigInformationBar.h"
#include "view/game/Game.h"
#include "view/screens/GameScreen.h"

namespace {

struct LevelReportsTest : GameTest {
    // The function reads run when it is called and not when the player is built, which is before
    // SetUp has started the game.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    void SetUp() override { startGame(); }
    void startGame()
    {
        GameTest::start();
        // Leaves level 41 without stars, as the next level to win. The tests below rely on that.
        for (int level = 1; level <= 40; ++level)
            UserModel::current().user()->levels[level].stars = 3;
        SetupMap::FIRST_RUN = false;
        GameRun::command("ad none");
    }
    void useLamp()
    {
        // With a lamp in the stock, the tap uses it at once and no purchase gets in between.
        HelpersModel::current().addHelpers(HelpersModel::LAMP, 1);
        player.tap(LevelPlayer::gameScreen().helpersBar()->getHelperAsTutorialBubble(HelpersModel::LAMP).center());
        run->play(1);
    }
};

TEST_F(LevelReportsTest, the_report_of_an_attempt_contains_the_items_that_the_zone_needs)
{
    const StoredReports reports;
    // Each call starts a new attempt, and the latest report is the one that this start has
    // written.
    const auto startLevel = [&](int level) {
        EXPECT_TRUE(player.openLevel(level));
        return reports.latestReport("attempts")["additional_data"];
    };
    int levelWithItem = 1; // number of a level with an item that a house needs
    // Opens one level after the other until a report names a needed item. The limit of 20 keeps
    // the loop finite, and the assertion after it tells a failed search from a hit.
    while (!startLevel(levelWithItem)["has_needed_item"] && levelWithItem < 20)
        ++levelWithItem;
    ASSERT_LT(levelWithItem, 20);
    EXPECT_FALSE(static_cast<bool>(startLevel(levelWithItem)["zone_items_completed"]));
    // Adds 50 of each item, which is meant to be more than the zone asks for. The same level is
    // then started again, and both values in its report must have flipped.
    for (const std::string& item : ItemsModel::current().needItemsForZoneByLevel(levelWithItem))
        ItemsModel::current().addItem(item, 50, "");
    const Value info = startLevel(levelWithItem);
    EXPECT_TRUE(static_cast<bool>(info["zone_items_completed"]));
    EXPECT_FALSE(static_cast<bool>(info["has_needed_item"]));
}

TEST_F(LevelReportsTest, a_booster_is_reported_with_the_stage_on_which_it_was_used)
{
    const StoredReports reports;
    int house = 2;
    // Looks for a house that has a second stage. Each stage has a level number of its own, which
    // is what the report is compared with.
    while (!LevelsModel::current().getPoiLevels(house, 2))
        ++house;
    ASSERT_TRUE(player.openLevel(LevelsModel::current().getPoiLevels(house, 1)->number));
    const int secondStage = LevelsModel::current().getPoiLevels(house, 2)->number;
    ASSERT_TRUE(player.playUntil(
        [&] {
            // The board can be missing while the stages change, so it is tested before its level
            // is read. The second stage is reached as soon as its number appears.
            if (LevelPlayer::board() && LevelPlayer::board()->boardUtils().levelVO().number == secondStage)
                return true;
            player.followSolution();
            return false;
        },
        120));
    // Gives the new stage time to get ready before the booster is tapped.
    run->play(4);
    useLamp();
    EXPECT_EQ(reports.latestReport("helper")["helper_id"], "lamp0");
    EXPECT_EQ(reports.latestReport("helper")["level_id"].integer(), secondStage);
}

TEST_F(LevelReportsTest, a_free_shuffle_for_the_last_pile_of_tiles_is_reported)
{
    const StoredReports reports;
    ASSERT_TRUE(player.openLevel(41));
    Board& board = *LevelPlayer::board();
    const TileGrid& grid = board.boardUtils().grid();
    std::vector<Tile*> otherTiles;
    const ITile* upperTile = nullptr;
    // Finds the first tile that lies on another one. The level must have such a tile, since
    // upperTile is dereferenced in the next loop.
    for (const Ref<Tile>& tile : board.allTiles())
        if (!upperTile && !grid.below(*tile).empty())
            upperTile = tile.get();
    // Keeps only this tile and the first one below it. The upper tile blocks the lower one, so no
    // pair can be taken and the game has to help.
    for (const Ref<Tile>& tile : board.allTiles())
        if (tile.get() != upperTile && tile.get() != grid.below(*upperTile).front())
            otherTiles.push_back(tile.get());
    // Takes the whole list at once, not just two tiles.
    board.destroyPair(otherTiles);
    run->play(8);
    EXPECT_EQ(reports.latestReport("helper")["helper_id"], "Free_Stuck_Reshuffle");
    // The stock was empty and stays empty, so the shuffle was neither taken from it nor added to
    // it.
    EXPECT_EQ(HelpersModel::current().getAmount(HelpersModel::SHUFFLE), 0);
    EXPECT_EQ(grid.getSelectableTiles().size(), 2u) << "the tiles are no longer above each other";
}

/// The game makes a level easier if the player has been trying to win it for a long time.
TEST_F(LevelReportsTest, the_times_of_the_first_and_last_start_of_a_level_are_stored)
{
    // Returns copies and looks the level up again at each call, so the values from before the
    // restart can be compared with those after it.
    const auto startTimes = [] {
        const LevelResultVO& level = *UserModel::current().user()->level(41);
        return std::pair(level.firstStartTime, level.lastStartTime);
    };
    ASSERT_TRUE(player.openLevel(41));
    const int64_t first = startTimes().first;
    EXPECT_GT(first, 0);
    kill();
    startGame();
    // The time of the first start must survive the restart, and also the second opening of the
    // level below.
    EXPECT_EQ(startTimes().first, first);
    // Puts a minute between the two starts. The check asks for more than 50 seconds and so leaves
    // some room.
    run->play(60);
    ASSERT_TRUE(player.openLevel(41));
    EXPECT_EQ(startTimes().first, first);
    EXPECT_GT(startTimes().second, first + 50);
}

TEST_F(LevelReportsTest, several_quick_taps_beside_the_tiles_count_as_one)
{
    ASSERT_TRUE(player.openLevel(41));
    // The point must stay free of tiles in level 41, otherwise the taps would select something.
    const Point beside{AlignUtil::STAGE_WIDTH / 2, 0.85 * AlignUtil::STAGE_HEIGHT};
    // No time is played between these taps, so they belong together. After the pause of one second
    // below, a tap counts again.
    for (int i = 0; i < 5; ++i)
        player.tap(beside);
    EXPECT_EQ(GameModel::current().empty_clicks, 1);
    run->play(1);
    player.tap(beside);
    EXPECT_EQ(GameModel::current().empty_clicks, 2);
}

TEST_F(LevelReportsTest, developers_can_win_lose_and_inspect_a_level)
{
    // The switches are set before the level is opened, so that they are in place when its screen
    // is built.
    Context::config().set("SHOW_WIN_BUTTON", true);
    Context::config().set("SHOW_LOSE_BUTTON", true);
    Context::config().set("TESTING_MODE", true);
    Context::config().set("SHOW_TESTING_MODE_TEXT", true);
    SetupMap::DEBUG = true;
    ASSERT_TRUE(player.openLevel(41));
    run->application.send(KeyEvent::KEY_DOWN, {.code = 'd', .isCtrlShiftPressed = true});
    const std::string state = LevelPlayer::gameScreen().getGame()->traceInfo();
    for (const char* part :
         {"*****Board*****", "-ending system", "-helpers system", "-time system", "-prediction system"})
        EXPECT_NE(state.find(part), std::string::npos) << part;
    // The defeat is not final: the alert offers a shuffle, and after its button was tapped the
    // same attempt goes on and can still be won.
    EXPECT_TRUE(run->tap("Lose"));
    run->play(1);
    EXPECT_TRUE(run->tap("helperButton")) << "the button has opened the alert that offers a shuffle";
    run->play(5);
    EXPECT_TRUE(run->tap("Win"));
    EXPECT_TRUE(player.playUntil([] { return GameRun::screenName() == ScreensMap::MAP_SCREEN; }));
    // startGame gave stars only up to level 40, so these three come from the victory.
    EXPECT_EQ(UserModel::current().user()->levels[41].stars, 3);
}

TEST_F(LevelReportsTest, a_pause_shows_the_difficulty_to_developers_and_hides_their_buttons)
{
    Context::config().set("SHOW_WIN_BUTTON", true);
    RigTables::SHOW_RIG_INFO = true;
    ASSERT_TRUE(player.openLevel(41));
    // The bar is looked for as the last child, which is the one drawn on top. For any other view
    // the cast gives null.
    const auto isInfoShown = [] {
        return dynamic_cast<const RigInformationBar*>(LevelPlayer::gameScreen().children().back().get()) != nullptr;
    };
    ASSERT_TRUE(run->tap("settingsButton"));
    run->play(1);
    EXPECT_TRUE(isInfoShown());
    // The tap must fail during the pause. It is the only action between the two checks of the bar,
    // and a second later the bar is gone and the button works again.
    EXPECT_FALSE(run->tap("Win"));
    run->play(1);
    EXPECT_FALSE(isInfoShown());
    EXPECT_TRUE(run->tap("Win"));
}

} // namespace
