/*
 * Checks layout groups, a progress bar, a counting text field, touch callbacks and display
 * effects, each in a test of its own on the shared test stage. Layout results are read right after
 * a change, while animated ones are read after `play` has moved time on. Several tests interrupt
 * something that is still running, by a new target, new limits, disposal or removal, and check
 * that the old animation has no late effect.
 */
#include "core/StageTest.h"
#include "ui/Group.h"
#include "ui/LinearProgress.h"
#include "ui/TweenedTextField.h"
#include "utils/DisplayUtil.h"

namespace {

struct ControlsTest : StageTest {};

TEST_F(ControlsTest, a_group_closes_the_gap_when_a_child_is_removed)
{
    const Ref<Group> row = make<Group>(Group::HORIZONTAL_LAYOUT, 5);
    std::vector<Ref<Quad>> cards;
    for (const double width : {10.0, 20.0, 30.0})
        cards.push_back(row->addChild(make<Quad>(width, 10)));
    // The positions follow from the widths and the gap of 5: 0, then 10 + 5 = 15, then 15 + 20 + 5
    // = 40. Without the first card the last one moves to 20 + 5 = 25.
    EXPECT_EQ(cards[2]->x(), 40);
    row->removeChild(*cards[0]);
    EXPECT_EQ(cards[1]->x(), 0);
    EXPECT_EQ(cards[2]->x(), 25);
    cards[1]->dispose(); // also removes the card from the group, without a call of `removeChild`
    EXPECT_EQ(cards[2]->x(), 0);
}

TEST_F(ControlsTest, a_grid_centres_its_last_row)
{
    const Ref<Group> grid = make<Group>(Group::TILE_LAYOUT, 10, AlignUtil::ALIGN_CENTER);
    for (int i = 0; i < 4; ++i)
        grid->addChild(make<Quad>(20, 20));
    EXPECT_EQ(grid->childAt(2)->position(), (Point{60, 0}));
    // Three tiles fill the first row, which is 3 * 20 + 2 * 10 = 80 wide. The fourth is alone
    // below it, so it starts at (80 - 20) / 2 = 30, and its y is 20 + 10 = 30.
    EXPECT_EQ(grid->childAt(3)->position(), (Point{30, 30}));
}

TEST_F(ControlsTest, a_progress_bar_shows_values_within_its_limits)
{
    const Ref<LinearProgress> bar =
        make<LinearProgress>(Texture::ofColor(100, 10, 0), Texture::ofColor(100, 10, 0xffffff));
    bar->setLimits(0, 50);
    // Pairs of a value and the expected width of a meter that is 100 wide when full: 25 of 50
    // gives 50. Values beyond the limits stop at the ends, and `0.0 / 0.0`, which is not a number,
    // shows an empty bar.
    const std::pair<double, double> cases[] = {{25, 50}, {80, 100}, {-5, 0}, {0.0 / 0.0, 0}};
    for (const auto& [value, width] : cases) {
        bar->setValue(value);
        EXPECT_EQ(bar->meter().width(), width) << value;
    }
    // Equal limits leave a range of zero, which must give position 0 and not the result of a
    // division by zero.
    bar->setLimits(7, 7);
    EXPECT_EQ(bar->getValuePosition(7).x, 0);
    bar->setLimits(0, 50);
    bar->tweened = true;
    bar->setValue(10);
    bar->setValue(40); // replaces the first animation
    play(2);
    EXPECT_EQ(bar->value(), 40);
    bar->setValue(10);
    play(0.1);
    // Arrives while the bar is still moving from 40 to 10. If that animation went on, it could
    // carry the value past the new maximum of 5.
    bar->setLimits(0, 5, 5);
    play(2);
    EXPECT_EQ(bar->value(), 5) << "new limits end the running animation";
}

TEST_F(ControlsTest, a_counting_number_can_get_another_target)
{
    int ends = 0;
    const Ref<TextField> field = make<TextField>(100, 20);
    TweenedTextField score(field, TweenedTextField::DurationMode::FIXED, 1, {}, [&ends] { ++ends; });
    score.setText(1000.9);
    play(0.5);
    // Half of the fixed duration of one second has passed, so about half of the target is reached;
    // the tolerance leaves room for the exact frame.
    EXPECT_NEAR(static_cast<double>(score.currentValue), 500, 40);
    score.setText(-3);
    play(2);
    EXPECT_EQ(field->text(), "-3");
    // The count towards 1000.9 was replaced before its end, so only the count that reached -3
    // reports an end.
    EXPECT_EQ(ends, 1);
    score.setText(-3);
    play(0.1);
    EXPECT_EQ(ends, 2) << "counting ends immediately if the number is already shown";
}

TEST_F(ControlsTest, touch_actions_tell_a_release_inside_from_one_outside)
{
    // Collects one letter per callback and is not cleared between the steps, so each expectation
    // also proves that no extra callback came and that the order is right.
    std::string events;
    const Ref<Quad> sign = root->addChild(make<Quad>(50, 50));
    DisplayUtil::addTouchAction(*sign, {.onPress = [&](Point) { events += "p"; },
                                        .onRelease = [&](Point) { events += "r"; },
                                        .onReleaseOutSide = [&](Point) { events += "o"; }});
    tap({20, 20});
    EXPECT_EQ(events, "pr");
    play(0.5);
    press({20, 20});
    move({200, 200});
    lift({200, 200});
    EXPECT_EQ(events, "prpo");
    play(0.5);
    DisplayUtil::clearTouchActions(*sign);
    tap({20, 20});
    EXPECT_EQ(events, "prpo");
}

TEST_F(ControlsTest, objects_can_be_disposed_or_removed_during_their_animations)
{
    // The wrappers give effects with different parameters one common signature, so that a single
    // loop can run them.
    const std::vector<std::function<void(DisplayObject&)>> effects = {
        [](DisplayObject& target) { DisplayUtil::fade(target); },
        [](DisplayObject& target) { DisplayUtil::shrink(target); },
        [](DisplayObject& target) { DisplayUtil::jiggle(target, {}); },
        [](DisplayObject& target) { DisplayUtil::flicker(target, {}); },
        [](DisplayObject& target) { DisplayUtil::greyOut(target, 0.5); },
        [](DisplayObject& target) { DisplayUtil::brightnessIn(target, 0.5); },
    };
    for (const auto& effect : effects) {
        const Ref<Quad> target = root->addChild(make<Quad>(50, 50));
        effect(*target);
        play(0.1);
        // The local reference keeps the object in memory, so a leftover animation step would meet
        // a disposed object during the next `play`.
        target->dispose();
        play(0.5);
        const Ref<Quad> dropped = root->addChild(make<Quad>(50, 50));
        effect(*dropped);
        play(0.1);
        root->removeChild(*dropped);
    }
    play(1);
    // Also shows that the effects leave no helper objects behind on the root.
    EXPECT_EQ(root->childCount(), 5u) << "only the layers are left";
}

} // namespace
