#include "view/game/FlowersTime.h"

#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "single/view/game/LevelStage.h"
#include "systems/board/PlainBoard.h"

namespace {

struct FlowersTimeTest : LevelStage {
    PlainBoard board{LevelVO(), {}}; // which is empty by now
    int ends = 0;
    Ref<FlowersTime> flowers;

    ~FlowersTimeTest() override { flowers->dispose(); }
    void start(FlowersTime::Range waves, FlowersTime::Range amount)
    {
        for (int kind = 1; kind <= 6; ++kind)
            assets.rawAssetManager().addTexture("flowers/flower" + std::to_string(kind),
                                                Texture::ofColor(80, 80, 0xffffff));
        FlowersTime::FLOWERS_DURATION = waves;
        FlowersTime::FLOWERS_AMOUNT = amount;
        FlowersTime::FLOWERS_SCORES = {7, 7};
        dispatcher.addListener<GameEvent>(GameEvent::END_FLOWERS_TIME, *this, [this](const GameEvent&) { ++ends; });
        flowers = root->addChild(make<FlowersTime>(4, dispatcher));
    }
};

TEST_F(FlowersTimeTest, waves_come_and_the_last_flower_ends_it)
{
    start({2, 2}, {3, 3});
    play(1.9);
    EXPECT_EQ(flowers->childCount(), 1 + 6u); // and the dim
    EXPECT_EQ(ends, 0);
    play(25);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(flowers->childCount(), 1u);
    EXPECT_EQ(game.score, 0) << "what nobody touches brings nothing";
}

TEST_F(FlowersTimeTest, a_finger_that_sweeps_over_flowers_takes_each_once)
{
    start({1, 1}, {5, 5});
    play(0.1);
    press({1, 1});
    for (int sweep = 0; sweep < 200 && ends == 0; ++sweep)
        for (int x = 0; x <= 400; x += 5)
            Touches::current().move(1, {1.0 * x, 5.0 * (sweep % 60)}), play(0.001);
    EXPECT_EQ(ends, 1);
    EXPECT_GT(game.score, 0);
    EXPECT_LE(game.score, 5 * 7);
    EXPECT_EQ(game.score % 7, 0);
}

TEST_F(FlowersTimeTest, ends_also_without_any_flower)
{
    start({1, 1}, {0, 0});
    play(1.5);
    EXPECT_EQ(ends, 1);
}

TEST_F(FlowersTimeTest, who_turns_the_device_still_sees_the_flowers)
{
    start({3, 3}, {5, 5});
    const auto countSeen = [this] {
        const Rect stage = AlignUtil::stageRect();
        return std::ranges::count_if(flowers->children(), [&](const Ref<DisplayObject>& child) {
            return child != flowers->children().front() && stage.contains(child->position());
        });
    };
    play(3);
    for (const Point size : {Point{300, 700}, Point{700, 300}}) {
        const auto before = countSeen();
        ASSERT_GT(before, 3);
        AlignUtil::STAGE_WIDTH = size.x;
        AlignUtil::STAGE_HEIGHT = size.y;
        dispatcher.send(ScreenEvent::RESIZE);
        EXPECT_EQ(countSeen(), before);
        play(0.2);
        EXPECT_GE(countSeen(), before - 1);
    }
}

TEST_F(FlowersTimeTest, can_go_and_be_turned_at_any_moment)
{
    for (const double moment : {0.0, 0.02, 0.5, 2.5}) {
        start({3, 3}, {3, 3});
        play(moment);
        dispatcher.send(ScreenEvent::RESIZE);
        flowers->dispose();
        ends = 0;
        play(3);
        EXPECT_EQ(ends, 0);
    }
}

} // namespace
