#include "view/bars/TasksBar.h"

#include "CurtainFaults.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "single/GameTest.h"
#include "view/screens/GameScreen.h"

namespace {

struct TasksBarTest : GameTest {
    static constexpr int WITH_GOLD = 7;
};

TEST_F(TasksBarTest, the_gems_of_the_pair_are_heard_as_they_land)
{
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(WITH_GOLD));
    ASSERT_TRUE(player.playUntil([&] { return GameModel::current().checkTaskDone(false) || !player.followWay(); }));
    const Ref<Container> counter = LevelPlayer::screen().taskCounter();
    int heard = 0;
    SoundsManager::current().onPlay = [&](const std::string& id, const SoundChannel&) {
        if (id != "collectFlower3")
            return;
        ++heard;
        EXPECT_TRUE(std::ranges::any_of(counter->children(), [](const Ref<DisplayObject>& gem) {
            return dynamic_cast<const Clip*>(gem.get()) && gem->position() == Point();
        }));
    };
    run->play(4);
    EXPECT_EQ(heard, 1);
}

/// Somebody else signs in, or the player has to begin anew, while they are on their way.
TEST_F(TasksBarTest, gems_lie_below_the_curtain_and_go_with_their_level)
{
    constexpr double MEETS = 1.9; // seconds until the gems of the pair fly
    LevelPlayer player([this](double seconds) { run->play(seconds); });
    ASSERT_TRUE(player.openLevel(WITH_GOLD));
    ASSERT_TRUE(player.playUntil([&] { return GameModel::current().checkTaskDone(false) || !player.followWay(); }));
    run->play(MEETS);
    const Ref<Container> counter = LevelPlayer::screen().taskCounter();
    ASSERT_GT(counter->childCount(), 0u);
    const Ref<DisplayObject> gem = counter->childAt(0);
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN});
    for (int moment = 0; moment < 40; ++moment) {
        run->play(0.1);
        EXPECT_EQ(CurtainFaults::find(), std::vector<std::string>());
    }
    EXPECT_TRUE(gem->isDisposed());
}

} // namespace
