#include "ui/Button.h"

#include "core/StageTest.h"
#include "ui/RadioGroup.h"

namespace {

struct ButtonTest : StageTest {
    int pressed = 0;
    Ref<Button> button = add({100, 100});

    Ref<Button> add(Point place)
    {
        const Ref<Button> made =
            root->addChild(Button::createButton(Texture::ofColor(60, 30, 0xffffff), [this] { ++pressed; }));
        made->setPosition(place);
        return made;
    }
};

TEST_F(ButtonTest, acts_when_the_finger_is_lifted_on_it_or_near_it)
{
    const struct {
        std::vector<Point> way;
        int presses;
    } cases[] = {
        {{{110, 110}}, 1},
        {{{110, 110}, {205, 110}}, 1},             // 45 beside it
        {{{110, 110}, {220, 110}}, 0},             // 60 beside it
        {{{110, 110}, {220, 110}, {110, 110}}, 0}, // it had let go
        {{{90, 110}, {110, 110}}, 0},              // came down elsewhere
    };
    for (const auto& [way, presses] : cases) {
        pressed = 0;
        press(way.front());
        for (const Point place : way)
            move(place);
        lift(way.back());
        play(0.2);
        EXPECT_EQ(pressed, presses) << way.back().x << " after " << way.size() << " steps";
        EXPECT_EQ(button->currentState(), Button::UP_STATE);
    }
}

TEST_F(ButtonTest, two_fingers_press_one_button_only)
{
    add({200, 100});
    press({110, 110}, 1);
    press({210, 110}, 2);
    lift({110, 110}, 1);
    lift({210, 110}, 2);
    EXPECT_EQ(pressed, 1);
    play(0.2);
    tap({210, 110});
    EXPECT_EQ(pressed, 2);
}

TEST_F(ButtonTest, a_disabled_one_does_nothing)
{
    button->setEnabled(false);
    tap({110, 110});
    EXPECT_EQ(pressed, 0);
    EXPECT_EQ(button->currentState(), Button::DISABLED_STATE);
    play(0.1);
    EXPECT_EQ(button->container().alpha(), 0.5);
}

TEST_F(ButtonTest, a_touch_that_the_system_takes_away_is_no_press)
{
    press({110, 110});
    Touches::current().cancelAll();
    play(0.1);
    EXPECT_EQ(pressed, 0);
    EXPECT_EQ(button->currentState(), Button::UP_STATE);
}

TEST_F(ButtonTest, may_dispose_itself_in_its_action)
{
    button->action = [this] {
        ++pressed;
        button->dispose();
        button = nullptr;
    };
    tap({110, 110});
    play(0.5);
    EXPECT_EQ(pressed, 1);
}

TEST_F(ButtonTest, one_of_a_radio_group_is_always_chosen)
{
    std::vector<Ref<Button>> buttons;
    for (int i = 0; i < 3; ++i) {
        buttons.push_back(root->addChild(
            Button::createToggleButton(Texture::ofColor(30, 30, 0), Texture::ofColor(30, 30, 0xffffff))));
        buttons.back()->setPosition(100.0 * i, 200);
    }
    int changes = 0;
    RadioGroup group(
        buttons, [&changes] { ++changes; }, 0);
    const struct {
        double x;
        int selected, changes;
    } taps[] = {{210, 2, 1}, {210, 2, 1}, {10, 0, 2}};
    for (const auto& [x, selected, expected] : taps) {
        tap({x, 210});
        play(0.2);
        EXPECT_EQ(group.selectedIndex(), selected);
        EXPECT_EQ(changes, expected);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(buttons[static_cast<size_t>(i)]->isSelected(), i == selected);
    }
}

} // namespace
