/*
 * Checks the display tree without a window and without drawing: geometry, parents, events, hit
 * tests and disposal. Box supplies a fixed rectangle in its own coordinates, so the expected
 * bounds can be worked out by hand. Bounds are given in the coordinates of the parent unless
 * another object is passed.
 */
#include "display/Container.h"
#include "display/Stage.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <numbers>

namespace {

constexpr double NOT_A_NUMBER = std::numeric_limits<double>::quiet_NaN();
constexpr double QUARTER_TURN = std::numbers::pi / 2;

/// An invisible object with a size.
struct Box : DisplayObject {
    Rect rect;
    explicit Box(double width, double height) : rect{0, 0, width, height} {}
    Rect transformedBounds(const Matrix& space) const override { return space.boundsOf(rect); }
    void draw(Painter&) override {}
};

struct TestEvent {
    static constexpr EventType<TestEvent> SENT{"shout"};
};

void expectNear(const Rect& a, const Rect& b)
{
    EXPECT_NEAR(a.x, b.x, 1e-9);
    EXPECT_NEAR(a.y, b.y, 1e-9);
    EXPECT_NEAR(a.width, b.width, 1e-9);
    EXPECT_NEAR(a.height, b.height, 1e-9);
}

TEST(DisplayTree, bounds_depend_on_pivot_scale_rotation_and_skew)
{
    const Ref<Box> box = make<Box>(100, 50);
    box->setPosition(10, 20);
    expectNear(box->bounds(), {10, 20, 100, 50});
    // The pivot is the point of the box that lies on its position, so the left edge moves to 10 -
    // 100 = -90.
    box->setPivot(100, 0);
    expectNear(box->bounds(), {-90, 20, 100, 50});
    // The box is mirrored about its pivot: its left edge, 100 to the left of the pivot, is now 100
    // to the right, and the box covers 10 to 110 again.
    box->setScaleX(-1);
    expectNear(box->bounds(), {10, 20, 100, 50});
    box->setScaleX(1);
    box->setPivot(0, 0);
    // A quarter turn maps (x, y) to (-y, x), so the height of 50 now reaches from x = 10 to the
    // left.
    box->setRotation(QUARTER_TURN);
    expectNear(box->bounds(), {-40, 20, 50, 100});
    box->setRotation(0);
    // atan(1) is 45 degrees, whose sine and cosine are both sqrt(0.5). The lower edge moves left
    // by 50 * sqrt(0.5) and the height shrinks to the same amount.
    box->setSkewX(std::atan(1));
    expectNear(box->bounds(), {10 - 50 * std::sqrt(0.5), 20, 100 + 50 * std::sqrt(0.5), 50 * std::sqrt(0.5)});
}

TEST(DisplayTree, setting_a_size_changes_the_scale)
{
    const Ref<Box> box = make<Box>(100, 50);
    box->setWidth(250);
    EXPECT_DOUBLE_EQ(box->scaleX(), 2.5);
    box->setScaleX(0);
    EXPECT_EQ(box->width(), 0);
    // The current width is 0 and can't be used to find the factor. The unscaled width of 100 gives
    // 50 / 100 = 0.5.
    box->setWidth(50);
    EXPECT_DOUBLE_EQ(box->scaleX(), 0.5);

    // An empty container has no width to scale, so the scale must stay as it is.
    const Ref<Container> empty = make<Container>();
    empty->setWidth(100);
    EXPECT_EQ(empty->scaleX(), 1);
}

TEST(DisplayTree, ignores_NaN)
{
    const Ref<Box> box = make<Box>(10, 10);
    box->setPosition(3, 4);
    // A stored NaN would spread into the matrices and bounds calculated from it, so the setters
    // keep the old value.
    box->setX(NOT_A_NUMBER);
    box->setAlpha(NOT_A_NUMBER);
    box->setWidth(NOT_A_NUMBER);
    EXPECT_EQ(box->position(), (Point{3, 4}));
    EXPECT_EQ(box->alpha(), 1);
    EXPECT_EQ(box->scaleX(), 1);
}

TEST(DisplayTree, can_be_set_by_a_matrix)
{
    const Ref<Box> box = make<Box>(10, 10);
    // With a pivot other than 0 the position can't simply be tx and ty; it must make up for the
    // pivot.
    box->setPivot(5, 5);
    // The first matrix is a quarter turn with the scales 2 and 3. The axes of the second are not
    // perpendicular, so it needs a skew as well.
    const Matrix turned{0, 2, -3, 0, 40, 50}, skewed{1, 0.5, 0.2, 2, 7, 8};
    for (const Matrix& matrix : {turned, skewed}) {
        box->setMatrix(matrix);
        expectNear(box->bounds(), matrix.boundsOf({0, 0, 10, 10}));
        EXPECT_NEAR(box->matrix().tx, matrix.tx, 1e-9);
        EXPECT_NEAR(box->matrix().c, matrix.c, 1e-9);
    }
}

TEST(DisplayTree, converts_bounds_to_other_coordinate_systems)
{
    const Ref<Container> root = make<Container>();
    const Ref<Container> left = root->addChild(make<Container>()), right = root->addChild(make<Container>());
    left->setPosition(100, 0);
    left->setScale(2);
    right->setPosition(0, 50);
    right->setRotation(QUARTER_TURN);
    const Ref<Box> box = left->addChild(make<Box>(10, 20));
    expectNear(box->bounds(*root), {100, 0, 20, 40});
    // On the root the box covers x 100 to 120 and y 0 to 40. Undoing the position and turn of the
    // right container gives x = 0 - 50 = -50 and y = -120, with width and height exchanged.
    expectNear(box->bounds(*right), {-50, -120, 40, 20});
    expectNear(root->bounds(), {100, 0, 20, 40});
}

TEST(DisplayTree, a_child_has_one_parent_and_cannot_contain_it)
{
    const Ref<Container> a = make<Container>(), b = make<Container>();
    const Ref<Box> first = a->addChild(make<Box>(1, 1)), second = a->addChild(make<Box>(1, 1));
    b->addChild(first);
    EXPECT_EQ(a->childCount(), 1u);
    EXPECT_EQ(first->parent(), b.get());
    a->addChild(b);
    // This would close a circle, as b is already inside a, so the call must have no effect.
    b->addChild(a);
    EXPECT_EQ(a->parent(), nullptr) << "a container must not become a child of its own child";
    // The order is now first, second, b. After moveToTop it is second, b, first, and after the
    // swap first, b, second.
    a->addChildAt(first, 0);
    EXPECT_EQ(a->indexOf(*first), 0u);
    a->moveToTop(*first);
    EXPECT_EQ(a->indexOf(*first), 2u);
    a->swapChildren(*first, *second);
    EXPECT_EQ(a->childAt(0), first.get());
    EXPECT_EQ(a->childAt(3), nullptr);
}

TEST(DisplayTree, sends_events_when_it_is_added_to_the_stage_or_removed)
{
    struct View : Container {
        // Goes up and down, so an event sent twice would show as 2 or -1.
        int onStage = 0;
        View()
        {
            listen(*this, DisplayEvent::ADDED_TO_STAGE, &View::onAdded);
            listen(*this, DisplayEvent::REMOVED_FROM_STAGE, &View::onRemoved);
        }
        void onAdded() { ++onStage; }
        void onRemoved() { --onStage; }
    };
    const Ref<Stage> stage = make<Stage>(768, 1366);
    const Ref<Container> group = make<Container>();
    const Ref<View> view = group->addChild(make<View>());
    EXPECT_EQ(view->onStage, 0);
    // Just the group is added here, but the view inside it must be told too.
    stage->addChild(group);
    EXPECT_EQ(view->onStage, 1);
    EXPECT_EQ(view->stage(), stage.get());
    group->removeFromParent();
    EXPECT_EQ(view->onStage, 0);
}

TEST(DisplayTree, hitTest_finds_the_topmost_touchable_object)
{
    const Ref<Container> root = make<Container>(), group = root->addChild(make<Container>());
    // The low box is added later but at index 0, so it lies below the group.
    const Ref<Box> low = root->addChildAt(make<Box>(100, 100), 0), high = group->addChild(make<Box>(50, 50));
    EXPECT_EQ(root->hitTest({10, 10}), high.get());
    EXPECT_EQ(root->hitTest({60, 60}), low.get());
    // An invisible alpha does not stop touches, unlike setTouchable(false) on a parent.
    high->setAlpha(0);
    EXPECT_EQ(root->hitTest({10, 10}), high.get());
    group->setTouchable(false);
    EXPECT_EQ(root->hitTest({10, 10}), low.get());
    group->setTouchable(true);
    group->setClip(Rect{0, 0, 5, 5});
    EXPECT_EQ(root->hitTest({10, 10}), low.get());
    EXPECT_EQ(root->hitTest({4, 4}), high.get());
    high->setScaleX(0);
    EXPECT_EQ(root->hitTest({4, 4}), low.get()) << "an object with a width of 0 can't be touched";
    low->setMask(make<Box>(20, 20));
    EXPECT_EQ(root->hitTest({30, 30}), nullptr);
    EXPECT_EQ(root->hitTest({10, 10}), low.get());
}

TEST(DisplayTree, a_disposed_object_is_removed_and_can_still_be_used)
{
    const Ref<Container> root = make<Container>(), group = root->addChild(make<Container>());
    const Ref<Box> box = group->addChild(make<Box>(10, 10));
    group->dispose();
    // A second call must do no harm.
    group->dispose();
    EXPECT_TRUE(box->isDisposed());
    EXPECT_EQ(root->childCount(), 0u);
    EXPECT_EQ(box->width(), 10);
    // A disposed object still answers questions about its size but is not accepted as a child
    // again.
    root->addChild(box);
    EXPECT_EQ(root->childCount(), 0u);
}

TEST(DisplayTree, an_event_bubbles_even_if_a_listener_removes_its_target)
{
    struct Parent : Container {
        int events = 0;
        Parent() { listen(*this, TestEvent::SENT, &Parent::onTestEvent); }
        void onTestEvent()
        {
            ++events;
            // Takes the target out of the tree while its event is still being handled.
            removeChildren();
        }
    };
    const Ref<Parent> parent = make<Parent>();
    Ref<Box> box = parent->addChild(make<Box>(1, 1));
    box->bubble(TestEvent::SENT);
    EXPECT_EQ(parent->events, 1);
    EXPECT_EQ(parent->childCount(), 0u);
}

} // namespace
