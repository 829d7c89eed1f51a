/*
 * Checks scrolling by touch, touch areas shaped by a picture, and moving an object between
 * containers. The scrolling tests run a whole application with a held clock: touches are reported
 * to the current Touches, and application.play() then lets time pass so that the list can react.
 * The other tests need no application and ask the display objects directly.
 */
#include "touch/ScrollContainer.h"

#include "app/Application.h"
#include "codec/Picture.h"
#include "display/Quad.h"
#include "touch/HitArea.h"
#include "touch/Touches.h"

#include <gtest/gtest.h>

namespace {

/// A list with 20 rows of 30 units, of which 100 units are visible.
struct ScrollContainerTest : testing::Test, Owner {
    Application application{{.title = "test", .width = 200, .height = 200, .isClockHeld = true}};
    Renderer renderer{[] { return make<Container>(); }, {0, 0, 200, 200}};
    Ref<ScrollContainer> list;
    std::string phases; // the touch phases that the first row has received

    void SetUp() override
    {
        renderer.start();
        application.play(0.1);
        // The cast is valid because the renderer's root is made by the function above, which
        // returns a Container.
        list = static_cast<Container&>(*renderer.root()).addChild(make<ScrollContainer>(100, 100));
        for (int row = 0; row < 20; ++row)
            list->content().addChild(make<Quad>(100, 30))->setY(30 * row);
        // Only the first row is observed, so the touches of a test must begin at a y below 30 if
        // it checks `phases`.
        listen(*list->content().childAt(0), TouchEvent::TOUCH, &ScrollContainerTest::onRow);
    }
    // The members are destroyed before the Owner base class, so the callbacks must go first;
    // onRow() uses `list` and `phases`.
    void TearDown() override { removeCallbacks(); }
    void onRow(const TouchEvent& event)
    {
        const Touch* const touch = event.findTouch(*list->content().childAt(0));
        // The phase serves as an index into the letters, and "-" marks an event in which the row
        // has no touch any more.
        phases += touch ? "hbme"[static_cast<int>(touch->phase)] : '-';
    }
    // Each step takes 0.02 seconds, which together with the distance gives the finger its speed.
    void touch(void (Touches::*what)(int, Point, double), double y)
    {
        (Touches::current().*what)(1, {50, y}, Clock::current().seconds());
        application.play(0.02);
    }
};

TEST_F(ScrollContainerTest, a_row_receives_a_tap)
{
    touch(&Touches::begin, 20); // the finger then moves a little, as in many taps
    // The finger moves 16 units here, which is not yet enough to scroll.
    touch(&Touches::move, 4);
    touch(&Touches::end, 4);
    EXPECT_EQ(phases, "bme");
    EXPECT_EQ(list->scroll(), 0);
}

TEST_F(ScrollContainerTest, a_row_loses_the_touch_when_the_list_scrolls)
{
    touch(&Touches::begin, 29);
    // 18 units are enough to start scrolling. The list follows from this place on, so the way from
    // 11 to 1 scrolls by 10 and not by 28.
    touch(&Touches::move, 11);
    touch(&Touches::move, 1);
    EXPECT_EQ(phases, "bm-");
    EXPECT_EQ(list->scroll(), 10);
    // The row has lost the touch, so its end adds nothing to `phases`.
    touch(&Touches::end, 1);
    EXPECT_EQ(phases, "bm-");
}

TEST_F(ScrollContainerTest, scrolls_on_after_a_swipe_and_stops_at_its_ends)
{
    touch(&Touches::begin, 90);
    touch(&Touches::move, 70);
    touch(&Touches::move, 20);
    touch(&Touches::end, 20);
    const double released = list->scroll();
    application.play(1);
    // 20 rows of 30 units are 600, of which 100 are visible.
    EXPECT_EQ(list->maxScroll(), 500);
    EXPECT_GT(list->scroll(), released + 100);
    list->setScroll(9000);
    EXPECT_EQ(list->scroll(), 500);
    list->setScroll(-20);
    EXPECT_EQ(list->scroll(), 0);
}

TEST_F(ScrollContainerTest, does_not_scroll_on_if_the_finger_rests_before_it_is_lifted)
{
    touch(&Touches::begin, 90);
    touch(&Touches::move, 70);
    touch(&Touches::move, 20);
    // The pause lets the speed of the swipe expire, so the list stays at 50, the way from 70 to
    // 20.
    application.play(0.2);
    touch(&Touches::end, 20);
    application.play(1);
    EXPECT_EQ(list->scroll(), 50);
}

/// The device reports touches 120 times a second, while frames can be longer and of different lengths.
TEST_F(ScrollContainerTest, a_swipe_scrolls_equally_far_at_every_frame_rate)
{
    constexpr int MOVEMENTS = 16;
    constexpr double PAUSE = 1.0 / 120, STEP = 4;
    double expected = 0;
    // The last entry mixes frames of different lengths, which the loop below uses in turn.
    for (const std::vector<double>& frames : std::vector<std::vector<double>>{
             {1.0 / 60}, {1.0 / 120}, {1.0 / 20}, {1.0 / 12}, {1.0 / 12, 1.0 / 60, 1.0 / 30}})
        for (int phase = 0; phase < 10; ++phase) {
            application.setFrameDuration(0);
            application.play(0.1);
            list->setScroll(0);
            application.setFrameDuration(frames.front());
            application.play(phase * PAUSE);
            Touches::current().begin(1, {50, 90});
            for (int report = 1; report <= MOVEMENTS; ++report) {
                application.setFrameDuration(frames[static_cast<size_t>(report) % frames.size()]);
                application.play(PAUSE);
                // 16 steps of 4 units move the finger from 90 to 26 in 16/120 s.
                Touches::current().move(1, {50, 90 - STEP * report});
            }
            Touches::current().end(1, {50, 90 - STEP * MOVEMENTS});
            application.play(1);
            // The first run, with 60 frames a second and phase 0, sets the measure for all the
            // others.
            expected = expected == 0 ? list->scroll() : expected;
            EXPECT_NEAR(list->scroll(), expected, 0.1 * expected) << frames.front() << " s per frame, phase " << phase;
        }
    // The finger itself moves only 64 units, so the list must have scrolled on; this also rules
    // out that all runs agree on 0.
    EXPECT_GT(expected, 120);
}

TEST_F(ScrollContainerTest, the_scroll_thumb_is_visible_while_the_list_moves)
{
    const Ref<Quad> thumb = make<Quad>(5, 5);
    list->setThumb(thumb);
    // The pauses of 0.1 s between the movements are too short for the thumb to fade.
    for (int notch = 1; notch <= 20; ++notch) {
        list->setScroll(10 * notch);
        application.play(0.1);
        ASSERT_EQ(thumb->alpha(), 1) << notch;
    }
    application.play(1);
    EXPECT_EQ(thumb->alpha(), 0);
}

TEST_F(ScrollContainerTest, does_not_scroll_content_that_fits)
{
    list->content().removeChildren();
    list->content().addChild(make<Quad>(100, 30));
    touch(&Touches::begin, 20);
    touch(&Touches::move, 90);
    EXPECT_EQ(list->scroll(), 0);
}

TEST(HitAreaTest, can_only_be_touched_where_the_picture_is_opaque)
{
    // Two pixels in RGBA order: the first is opaque, the second has an alpha of 20 and counts as
    // transparent.
    Pixels shape{2, 1, {0, 0, 0, 255, 0, 0, 0, 20}};
    const std::string file = Picture::writePng(shape);
    // The shape must work equally from pixels and from an encoded file.
    for (const auto& area : {make<HitArea>(shape), make<HitArea>(HitArea::Shape::fromFile(file))}) {
        const auto parent = make<Container>();
        parent->addChild(area);
        area->setScale(10);
        // An invisible area can still be touched.
        area->setAlpha(0);
        EXPECT_EQ(parent->hitTest({9, 9}), area.get());
        // At a scale of 10, the first pixel covers x from 0 to 10, so 11 lies on the second.
        EXPECT_EQ(parent->hitTest({11, 9}), nullptr);
        EXPECT_EQ(parent->hitTest({-1, 9}), nullptr);
        // The area is 10 units high and its lower edge does not belong to it.
        EXPECT_EQ(parent->hitTest({9, 10}), nullptr);
    }
    EXPECT_FALSE(HitArea::Shape::fromFile("no picture"));
    // A file that breaks off gives an area that can be created but not touched.
    const auto damaged = make<HitArea>(HitArea::Shape::fromFile(file.substr(0, file.size() - 20)));
    EXPECT_EQ(damaged->hitTest({0, 0}), nullptr);
}

TEST(ContainerTest, adopt_does_not_move_the_object_on_the_display)
{
    const auto root = make<Container>(), from = root->addChild(make<Container>()),
               to = root->addChild(make<Container>());
    // Position, rotation, scale and pivot all differ from their defaults, so a conversion that
    // forgets one of them would move the card.
    from->setPosition(10, 20);
    from->setRotation(0.5);
    to->setScale(3);
    to->setX(-7);
    const auto card = from->addChild(make<Quad>(40, 20));
    card->setPivot(20, 10);
    card->setPosition(5, 6);
    const Rect before = card->bounds(*root);
    to->addChildKeepingPosition(*card);
    const Rect after = card->bounds(*root);
    EXPECT_EQ(card->parent(), to.get());
    EXPECT_NEAR(before.x, after.x, 1e-9);
    EXPECT_NEAR(before.y, after.y, 1e-9);
    EXPECT_NEAR(before.width, after.width, 1e-9);
}

} // namespace
