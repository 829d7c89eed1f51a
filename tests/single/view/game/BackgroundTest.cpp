/*
 * Checks which picture lies behind the board on a level, first from a table of level bounds, then
 * by opening levels and looking at the loaded textures. The table is static, so the first test
 * sets its own values before it asks for pictures.
 */
#include "view/game/Background.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "managers/AssetsManager.h"
#include "single/GameTest.h"

namespace {

TEST_F(GameTest, the_picture_behind_the_board_depends_on_the_level)
{
    // Each number is the last level of a picture: 20 still gets back1, 21 gets back2. The repeated
    // 60 leaves back3 without levels, so 61 gets back4, and 101, beyond the last bound, gets
    // back1.
    Background::BACKGROUNDS = {20, 60, 60, 100};
    for (const auto& [level, picture] :
         {std::pair(1, "back1"), {20, "back1"}, {21, "back2"}, {60, "back2"}, {61, "back4"}, {101, "back1"}})
        EXPECT_EQ(Background::getBackgroundForLevel(level, "normal"), picture) << level;
    EXPECT_EQ(Background::getBackgroundForLevel(61, "poi"), "backPoi");
    Background::BACKGROUNDS = std::vector<int>();
    EXPECT_EQ(Background::getBackgroundForLevel(61, "normal"), "back1");
}

TEST_F(GameTest, after_ten_levels_the_light_changes_also_without_a_network)
{
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    Progress::winLevelsUpTo(9);
    run->command("network off");
    ASSERT_TRUE(player.openLevel(10));
    EXPECT_TRUE(AssetsManager::current().hasTexture("back1"));
    ASSERT_TRUE(player.winLevel());
    ASSERT_TRUE(player.openLevel(11));
    EXPECT_TRUE(AssetsManager::current().hasTexture("back2"));
    EXPECT_FALSE(AssetsManager::current().hasTexture("back1")) << "a level keeps only its own picture in memory";
}

/// A level whose picture is missing closes at once.
TEST_F(GameTest, a_level_of_each_light_in_each_world_opens)
{
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    for (const int level : *Background::BACKGROUNDS)
        ASSERT_TRUE(player.openLevel(level)) << level;
    EXPECT_GE(Background::BACKGROUNDS->size(), 250u);
}

} // namespace
