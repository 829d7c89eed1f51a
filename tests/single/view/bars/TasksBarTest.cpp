/*
 * Follows the gems that fly from the golden pair to the counter of the tasks. Both tests play the
 * solution of a level until its task is done and then look at the children of the counter: one
 * when the sound plays, the other while the map replaces the level. The order matters, since the
 * gems start to fly only some time after the pair was taken.
 */
#include "view/bars/TasksBar.h"

#include "CurtainFaults.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "single/GameTest.h"
#include "view/screens/GameScreen.h"

namespace {

struct TasksBarTest : GameTest {
    static constexpr int GOLD_LEVEL = 7;
};

TEST_F(TasksBarTest, a_sound_plays_when_the_gems_of_the_golden_pair_reach_the_bar)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(GOLD_LEVEL));
    ASSERT_TRUE(
        player.playUntil([&] { return GameModel::current().checkTaskDone(false) || !player.followSolution(); }));
    const Ref<Container> counter = LevelPlayer::gameScreen().taskCounter();
    int soundCount = 0;
    SoundsManager::current().onPlay = [&](const std::string& id, const SoundChannel&) {
        if (id != "collectFlower3")
            return;
        ++soundCount;
        // When the sound plays, at least one clip must be at the origin of the counter, which is
        // where the flight ends.
        EXPECT_TRUE(std::ranges::any_of(counter->children(), [](const Ref<DisplayObject>& gem) {
            return dynamic_cast<const Clip*>(gem.get()) && gem->position() == Point();
        }));
    };
    run->play(4);
    EXPECT_EQ(soundCount, 1);
}

/// The map can open while the gems are still flying, for example if another player signs in.
TEST_F(TasksBarTest, gems_stay_below_the_loading_curtain_and_are_disposed_with_the_level)
{
    constexpr double SECONDS_UNTIL_GEMS_FLY = 1.9; // seconds until the gems of the pair start to fly
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(GOLD_LEVEL));
    ASSERT_TRUE(
        player.playUntil([&] { return GameModel::current().checkTaskDone(false) || !player.followSolution(); }));
    run->play(SECONDS_UNTIL_GEMS_FLY);
    const Ref<Container> counter = LevelPlayer::gameScreen().taskCounter();
    ASSERT_GT(counter->childCount(), 0u);
    // The reference keeps the gem alive after the level has gone, so that its disposal can be
    // checked at the end.
    const Ref<DisplayObject> gem = counter->childAt(0);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    // Looks at the screen every tenth of a second for four seconds, since a gem above the curtain
    // could be visible for a short moment only.
    for (int moment = 0; moment < 40; ++moment) {
        run->play(0.1);
        EXPECT_EQ(CurtainFaults::find(), std::vector<std::string>());
    }
    EXPECT_TRUE(gem->isDisposed());
}

} // namespace
