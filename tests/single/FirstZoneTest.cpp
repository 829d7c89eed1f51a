// Plays the first zone, from the start screen to the first level behind its gate. The player only follows what the game
// shows.
#include "MapPlayer.h"
#include "model/ItemsModel.h"
#include "model/LevelsModel.h"
#include "model/TreasuresModel.h"
#include "single/MapContents.h"
#include "single/PlayerSummary.h"

namespace {

constexpr int ZONE = 1, GATE = 1, LEVEL_BEHIND_GATE = 21;

struct FirstZoneTest : GameTest {
    static UserModel& user() { return UserModel::current(); }
    /// The first level behind the gate is won, and all treasures have opened. They open only when nothing else happens
    /// on the map.
    static bool isZonePassed()
    {
        return user().isLevelFinished(LEVEL_BEHIND_GATE) && TreasuresModel::current().zonesWithFullTreasure().empty();
    }

    /// The player's progress, without what depends on random numbers.
    static std::string progress()
    {
        const ItemsModel& items = ItemsModel::current();
        std::string text = "keys " + items.getItem(ItemsModel::KEY)->info + "\nchest keys " +
                           std::to_string(user().getAllKeysByZone(ZONE)) + "\nchests waiting " +
                           items.getItem(ItemsModel::CHEST)->info + "\nwon";
        for (const LevelVO* level : LevelsModel::current().getLevelsByZone(ZONE))
            if (user().isLevelFinished(level->number))
                text += " " + std::to_string(level->number);
        return text;
    }
    void expectSameRecords()
    {
        run->play(3);
        EXPECT_EQ(deviceSummary(), summarize(storedRecord()));
    }
    MapPlayer createPlayer()
    {
        return MapPlayer([this](double seconds) { run->play(seconds); });
    }
};

/// After each victory, the map is opened again or the game is closed and started again. Both have to show the same as
/// before.
TEST_F(FirstZoneTest, the_zone_can_be_finished_even_if_the_game_is_killed_often)
{
    for (int victories = 0; !isZonePassed(); ++victories) {
        const std::string before = progress();
        MapPlayer player = createPlayer();
        ASSERT_TRUE(player.playUntil([&before] {
            return isZonePassed() || (progress() != before && isMapWaitingForPlayer());
        })) << player.log();
        const auto leaveAndReturn = [&] { victories % 2 == 0 ? reopenMap() : start(); };
        EXPECT_EQ(differencesAfter(run, leaveAndReturn), ScreenContents::List()) << progress();
    }
    EXPECT_TRUE(user().isLockOpened(GATE));
    expectSameRecords();
    const std::string withoutKills = progress();
    run.reset();
    std::filesystem::remove_all(folder.path()); // starts again as a new player
    std::filesystem::create_directories(folder.path());
    start();
    ASSERT_NE(progress(), withoutKills);
    while (!isZonePassed()) {
        const std::string before = progress();
        MapPlayer player = createPlayer();
        ASSERT_TRUE(player.playUntil([&before] { return progress() != before || isZonePassed(); })) << player.log();
        kill();
        start();
    }
    expectSameRecords();
    EXPECT_EQ(progress(), withoutKills);
}

} // namespace
