#include "view/bars/TasksBar.h"

#include "CurtainFaults.h"
#include "events/ScreenEvent.h"
#include "managers/LayersManager.h"
#include "model/GameModel.h"
#include "single/GameTest.h"

namespace {

struct TasksBarTest : GameTest {};

/// Somebody else signs in, or the player has to begin anew, while they are on their way.
TEST_F(TasksBarTest, gems_lie_below_the_curtain_and_go_with_their_level)
{
    constexpr int WITH_GOLD = 7;
    constexpr double MEETS = 1.9; // seconds until the gems of the pair fly
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(WITH_GOLD));
    const Container& layer = *LayersManager::current().getLayer(LayersManager::BARS_LAYER);
    const size_t before = layer.childCount();
    ASSERT_TRUE(player.playUntil([&] { return GameModel::current().checkTaskDone(false) || !player.followWay(); }));
    run->play(MEETS);
    EXPECT_GT(layer.childCount(), before);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    for (int moment = 0; moment < 40; ++moment) {
        run->play(0.1);
        EXPECT_EQ(CurtainFaults::find(), std::vector<std::string>());
    }
    EXPECT_EQ(layer.childCount(), before);
}

} // namespace
