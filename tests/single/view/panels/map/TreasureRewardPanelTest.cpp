/*
 * Plays through the reward of a full treasure: the fixture fills the treasure of zone 1, opens the
 * map and waits until the panel appears by itself. From there a tap opens the treasure, the claim
 * button pays it out, and either the next full treasure opens its panel or the map becomes
 * touchable again. The tests depend on this order and wait for conditions with playUntil where the
 * duration isn't fixed.
 */
#include "view/panels/map/TreasureRewardPanel.h"

#include "LevelPlayer.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "single/GameTest.h"
#include "view/map/Map.h"
#include "view/map/MapChest.h"
#include "view/screens/MapScreen.h"

namespace {

struct TreasureRewardPanelTest : GameTest {
    // The lambda looks up run when it is called, so the player can be constructed before SetUp has
    // started the game.
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};
    ZoneTreasureLevelVO treasure;

    /// Opens the map when the treasure of the first zone is full, so that the panel opens.
    void SetUp() override
    {
        GameTest::SetUp();
        Progress::winLevelsUpTo(8);
        const TreasuresModel& treasures = TreasuresModel::current();
        const UserModel& user = UserModel::current();
        // This is a copy, so the tests can still read the level and rewards of this treasure after
        // the model has moved on to the next one.
        treasure = *treasures.getTreasureByZoneAndKeys(1, user.getAllKeysByZone(1));
        const std::string item = LevelsModel::current().getLevel(1)->items.front().front().text();
        // The levels up to 8 are won already, so collecting goes on with 9. If three keys were
        // missing and each call gave one, the levels 9, 10 and 11 would be used. The keys are read
        // again in each round.
        for (int level = 9; user.getAllKeysByZone(1) < treasure.keys; ++level)
            treasures.collectItem(item, level);
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = 1}});
        ASSERT_TRUE(player.playUntil([] { return panel() != nullptr; }));
        EXPECT_EQ(panel()->alpha(), 1) << "the panel must replace the treasure on the map without a fade";
        run->play(2);
    }
    static TreasureRewardPanel* panel() { return PopUpManager::current().getPanel<TreasureRewardPanel>(); }
    void tapAnywhere()
    {
        // The tap opens the treasure. The claim button isn't on the screen before it and can be
        // tapped after these three seconds.
        player.tap(Point{100, 900});
        run->play(3);
    }
};

TEST_F(TreasureRewardPanelTest, a_treasure_is_claimed_once_and_the_next_one_appears)
{
    const int coins = UserModel::current().coins();
    EXPECT_FALSE(run->isOnScreen("claimButton"));
    tapAnywhere();
    ASSERT_TRUE(run->tap("claimButton"));
    run->tap("claimButton");
    EXPECT_EQ(UserModel::current().shownCoins(), coins) << "the coins are still flying to their bar";
    // The end of the panel alone isn't enough: the map must also accept touches again before its
    // next chest is examined.
    ASSERT_TRUE(player.playUntil([] { return !panel() && MapScreen::shownMap()->isTouchable(); }));
    run->play(4);
    EXPECT_EQ(UserModel::current().coins(), coins + treasure.rewards["coins"].integer());
    EXPECT_EQ(UserModel::current().coins(), UserModel::current().shownCoins());
    EXPECT_TRUE(TreasuresModel::current().zonesWithFullTreasure().empty());
    const MapChest& nextTreasure = *MapScreen::shownMap()->chest(1);
    EXPECT_EQ(nextTreasure.levelNo(), treasure.level + 1);
    EXPECT_TRUE(nextTreasure.isActive() && nextTreasure.chestView()->isVisible());
    EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0);
}

/// The map must not be touchable between the panels of two treasures.
TEST_F(TreasureRewardPanelTest, the_panel_of_the_next_full_treasure_opens_immediately)
{
    const TreasuresModel& treasures = TreasuresModel::current();
    for (const LevelVO* level : LevelsModel::current().getLevelsByZone(1, LevelVO::NORMAL_LEVEL))
        for (const auto& item : level->items)
            if (treasures.zonesWithFullTreasure().size() < 2)
                treasures.collectItem(item.front().text(), level->number);
    // The list has one entry for each full treasure and not for each zone, so two full treasures
    // in zone 1 give 1 twice.
    ASSERT_EQ(treasures.zonesWithFullTreasure(), std::vector({1, 1}));
    tapAnywhere();
    ASSERT_TRUE(run->tap("claimButton"));
    ASSERT_TRUE(player.playUntil([] { return !panel(); }));
    // This stops at whichever comes first, the next panel or a touchable map. If the map was
    // first, there is no panel and the last check fails.
    ASSERT_TRUE(player.playUntil([] { return panel() || MapScreen::shownMap()->isTouchable(); }));
    EXPECT_TRUE(panel());
}

TEST_F(TreasureRewardPanelTest, an_unclaimed_treasure_is_closed_and_full_after_an_absence)
{
    // The treasure is opened but not claimed. After the absence it must be closed again, so it
    // takes a second tap before the claim button can be used.
    tapAnywhere();
    run->application.deactivate();
    run->play(10);
    run->application.activate();
    run->play(1);
    ASSERT_TRUE(panel());
    EXPECT_FALSE(run->isOnScreen("claimButton"));
    tapAnywhere();
    EXPECT_TRUE(run->tap("claimButton"));
    run->play(1);
    EXPECT_TRUE(TreasuresModel::current().zonesWithFullTreasure().empty());
}

} // namespace
