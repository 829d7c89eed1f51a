/*
 * Runs the shower of flowers that follows a victory and checks its end, its score and its reaction
 * to a changed screen size. The function start writes the settings into static members of
 * FlowersTime, counts the end events and then creates the view, so each test has to call it first.
 * After that, time moves only through play, and touches and size changes reach the view through
 * Touches and the dispatcher.
 */
#include "view/game/FlowersTime.h"

#include "events/GameEvent.h"
#include "events/ScreenEvent.h"
#include "single/view/game/LevelViewTest.h"
#include "systems/board/PlainBoard.h"

namespace {

struct FlowersTimeTest : LevelViewTest {
    PlainBoard board{LevelVO(), {}}; // an empty board, since the flowers appear after the victory
    int endCount = 0;
    Ref<FlowersTime> flowers;

    // Needs a view made by start. In the last test the view has already been disposed when this
    // runs, so dispose is called twice on it.
    ~FlowersTimeTest() override { flowers->dispose(); }
    void start(FlowersTime::Range waves, FlowersTime::Range amount)
    {
        for (int kind = 1; kind <= 6; ++kind)
            assets.rawAssetManager().addTexture("flowers/flower" + std::to_string(kind),
                                                Texture::ofColor(80, 80, 0xffffff));
        // The settings are made before the view is created. Ranges with equal ends make the
        // numbers predictable: {2, 2} and {3, 3} give two waves of three flowers.
        FlowersTime::FLOWERS_DURATION = waves;
        FlowersTime::FLOWERS_AMOUNT = amount;
        FlowersTime::FLOWERS_SCORES = {7, 7};
        dispatcher.addListener<GameEvent>(GameEvent::END_FLOWERS_TIME, *this, [this](const GameEvent&) { ++endCount; });
        flowers = root->addChild(make<FlowersTime>(4, dispatcher));
    }
};

TEST_F(FlowersTimeTest, ends_when_the_last_flower_has_disappeared)
{
    start({2, 2}, {3, 3});
    play(1.9);
    EXPECT_EQ(flowers->childCount(), 1 + 6u); // the dark background and the flowers
    EXPECT_EQ(endCount, 0);
    play(25);
    EXPECT_EQ(endCount, 1);
    EXPECT_EQ(flowers->childCount(), 1u);
    EXPECT_EQ(game.score, 0) << "flowers that the player doesn't touch give no points";
}

TEST_F(FlowersTimeTest, a_moving_finger_collects_each_flower_once)
{
    start({1, 1}, {5, 5});
    play(0.1);
    press({1, 1});
    // Each sweep is a row of 81 points, and the rows are 5 apart, from 0 to 295, before they start
    // again at the top. A sweep lasts 0.081 seconds, so the loop gives up after about 16 seconds.
    for (int sweep = 0; sweep < 200 && endCount == 0; ++sweep)
        for (int x = 0; x <= 400; x += 5)
            Touches::current().move(1, {1.0 * x, 5.0 * (sweep % 60)}), play(0.001);
    EXPECT_EQ(endCount, 1);
    EXPECT_GT(game.score, 0);
    // Five flowers with 7 points each give at most 35. A higher score would mean that a flower was
    // counted twice.
    EXPECT_LE(game.score, 5 * 7);
    EXPECT_EQ(game.score % 7, 0);
}

TEST_F(FlowersTimeTest, also_ends_without_flowers)
{
    // No flower can disappear here, so the end must not depend on a last one.
    start({1, 1}, {0, 0});
    play(1.5);
    EXPECT_EQ(endCount, 1);
}

TEST_F(FlowersTimeTest, flowers_stay_on_the_screen_after_a_rotation)
{
    start({3, 3}, {5, 5});
    // Skips the first child, which is the background. The stage is read at each call, so the count
    // follows the new size.
    const auto countVisible = [this] {
        const Rect stage = AlignUtil::stageRect();
        return std::ranges::count_if(flowers->children(), [&](const Ref<DisplayObject>& child) {
            return child != flowers->children().front() && stage.contains(child->position());
        });
    };
    play(3);
    for (const Point size : {Point{300, 700}, Point{700, 300}}) {
        const auto before = countVisible();
        // Makes sure that enough flowers are visible for the comparison to mean something.
        ASSERT_GT(before, 3);
        AlignUtil::STAGE_WIDTH = size.x;
        AlignUtil::STAGE_HEIGHT = size.y;
        dispatcher.send(ScreenEvent::RESIZE);
        // No time has passed since the event, so the flowers must have been moved while it was
        // handled.
        EXPECT_EQ(countVisible(), before);
        play(0.2);
        // One flower may disappear in the normal way during this time.
        EXPECT_GE(countVisible(), before - 1);
    }
}

TEST_F(FlowersTimeTest, can_be_disposed_after_a_rotation_at_any_moment)
{
    // The moments range from before the first tick to the middle of the waves. The end event must
    // not arrive after dispose, whatever was still pending.
    for (const double moment : {0.0, 0.02, 0.5, 2.5}) {
        start({3, 3}, {3, 3});
        play(moment);
        dispatcher.send(ScreenEvent::RESIZE);
        flowers->dispose();
        endCount = 0;
        play(3);
        EXPECT_EQ(endCount, 0);
    }
}

} // namespace
