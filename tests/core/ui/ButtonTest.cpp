#include "ui/Button.h"

#include "core/StageTest.h"
#include "ui/RadioGroup.h"

namespace {

struct ButtonTest : StageTest {
    int pressed = 0;
    std::function<void()> whenPressed;
    Ref<Button> button = add({100, 100});

    void SetUp() override { play(1); }

    Ref<Button> add(Point place)
    {
        const Ref<Button> made = root->addChild(Button::createButton(Texture::ofColor(60, 30, 0xffffff), [this] {
            ++pressed;
            if (whenPressed)
                whenPressed();
        }));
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
    play(0.5);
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
    whenPressed = [this] {
        button->dispose();
        button = nullptr;
    };
    tap({110, 110});
    play(0.5);
    EXPECT_EQ(pressed, 1);
}

/// Whoever taps before he can have seen it means what was there before.
TEST_F(ButtonTest, a_tap_means_what_the_button_was_when_there_was_time_to_see_it)
{
    const Ref<Container> panel = root->addChild(make<Container>());
    const Ref<Button> inside = add({100, 200});
    panel->addChild(inside);
    const struct {
        const char* what;
        std::function<void()> change;
        double look; // seconds that it needs
    } cases[] = {
        {"it was there", [] {}, 0},
        {"another label", [&] { inside->setLabel("0:59"); }, 0},
        {"switched on again", [&] { inside->setEnabled(false), inside->setEnabled(true); }, 0},
        {"added", [&] { inside->removeFromParent(), panel->addChild(inside); }, 0.3},
        {"shown", [&] { inside->setVisible(false), inside->setVisible(true); }, 0.3},
        {"faded in", [&] { inside->setAlpha(0), inside->setAlpha(0.1); }, 0.3},
        {"grown", [&] { inside->setScale(0), inside->setScale(1); }, 0.3},
        {"risen from a line", [&] { inside->setScaleY(0), inside->setScaleY(1); }, 0.3},
        {"all around it shown", [&] { panel->setVisible(false), panel->setVisible(true); }, 0.3},
        {"costs coins", [&] { inside->setPrice("90"); }, 1},
        {"the same price", [&] { inside->setPrice("90"); }, 0},
        {"another price", [&] { inside->setPrice("180"); }, 1},
        {"a film", [&] { inside->setPrice(Button::FILM); }, 1},
        {"free", [&] { inside->setPrice(""); }, 0.3},
    };
    const Point place{110, 210};
    const auto tapDuring = [&](const std::function<void()>& change) {
        pressed = 0;
        press(place);
        EXPECT_EQ(inside->currentState(), Button::DOWN_STATE);
        change();
        lift(place);
        return pressed == 1;
    };
    const auto tapAfter = [&](double seconds) {
        play(seconds);
        pressed = 0;
        press(place);
        const bool isDown = inside->currentState() == Button::DOWN_STATE;
        lift(place);
        EXPECT_EQ(isDown, pressed == 1) << "what it looks like is true";
        return pressed == 1;
    };
    for (const auto& [what, change, look] : cases) {
        SCOPED_TRACE(what);
        play(2);
        change();
        EXPECT_EQ(tapAfter(0.1), look == 0);
        EXPECT_EQ(tapAfter(0.5), look < 1);
        EXPECT_TRUE(tapAfter(1));
    }
    for (const auto& [what, change, look] : cases) {
        play(2);
        EXPECT_EQ(tapDuring(change), look == 0 && what != std::string("switched on again")) << what;
    }
}

/// Three quick taps are one, as two are.
TEST_F(ButtonTest, who_goes_on_tapping_has_not_looked)
{
    const struct {
        double pause; // between two taps, in seconds
        int taps, presses;
    } cases[] = {{0.16, 2, 0}, {0.16, 3, 0}, {0.2, 3, 1}, {0.35, 1, 1}, {0.35, 3, 3}};
    for (const auto& [pause, taps, presses] : cases) {
        play(2);
        button->renew();
        pressed = 0;
        for (int i = 0; i < taps; ++i) {
            play(pause);
            press({110, 110});
            lift({110, 110});
        }
        EXPECT_EQ(pressed, presses) << taps << " taps, one each " << pause << " s";
    }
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
