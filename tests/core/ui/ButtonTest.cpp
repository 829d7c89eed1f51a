/*
 * Checks which touches count as a press of a button, by sending scripted touches to a test stage
 * and letting time pass with `play`. The fixture puts one 60 by 30 button at (100, 100) and counts
 * presses in `pressCount`, a counter shared by the buttons that tests add with `addButton`. Timing
 * matters as much as position, because a button that has just appeared or changed its price
 * ignores taps for a while. The last test leaves that counter aside and follows the selection in a
 * radio group through a callback of its own.
 */
#include "ui/Button.h"

#include "core/StageTest.h"
#include "ui/RadioGroup.h"

namespace {

struct ButtonTest : StageTest {
    int pressCount = 0;
    // Runs inside the button's action, after the press was counted, so a test can do something in
    // the middle of a press. While it is empty, a press is just counted.
    std::function<void()> onPressed;
    // Members are initialised in the order of their declaration and after the base class, so
    // `root`, the counter and the callback exist before this call needs them.
    Ref<Button> button = addButton({100, 100});

    // Gives the button more time on the stage than the 0.3 seconds during which a newly added one
    // ignores taps. Without it the first press of a test could be lost.
    void SetUp() override { play(1); }

    Ref<Button> addButton(Point place)
    {
        // The action captures the fixture and not the button, so it keeps working when a test
        // drops its reference to the button.
        const Ref<Button> made = root->addChild(Button::createButton(Texture::ofColor(60, 30, 0xffffff), [this] {
            ++pressCount;
            if (onPressed)
                onPressed();
        }));
        made->setPosition(place);
        return made;
    }
};

// The button spans x from 100 to 160, so the ends at 205 and 220 enclose the distance at which a
// press is given up: somewhere between 45 and 60 units.
TEST_F(ButtonTest, is_triggered_when_the_finger_is_lifted_on_it_or_near_it)
{
    const struct {
        std::vector<Point> path;
        int presses;
    } cases[] = {
        {{{110, 110}}, 1},
        {{{110, 110}, {205, 110}}, 1},             // lifted 45 units beside the button
        {{{110, 110}, {220, 110}}, 0},             // lifted 60 units beside the button
        {{{110, 110}, {220, 110}, {110, 110}}, 0}, // returned after the press was cancelled
        {{{90, 110}, {110, 110}}, 0},              // the touch began beside the button
    };
    for (const auto& [path, presses] : cases) {
        pressCount = 0;
        press(path.front());
        // The first point is visited again, so a path of one point also checks that a move without
        // any distance does no harm.
        for (const Point place : path)
            move(place);
        lift(path.back());
        play(0.2);
        EXPECT_EQ(pressCount, presses) << path.back().x << " after " << path.size() << " steps";
        EXPECT_EQ(button->currentState(), Button::UP_STATE);
    }
}

TEST_F(ButtonTest, two_fingers_cannot_press_two_buttons_at_once)
{
    // This button spans x from 200 to 260 and adds to the same counter, so a total of 1 after both
    // lifts means that one of the two touches had no effect.
    addButton({200, 100});
    play(0.5);
    press({110, 110}, 1);
    press({210, 110}, 2);
    lift({110, 110}, 1);
    lift({210, 110}, 2);
    EXPECT_EQ(pressCount, 1);
    // The later tap must count again, which shows that the rejected second finger leaves no
    // lasting block behind.
    play(0.2);
    tap({210, 110});
    EXPECT_EQ(pressCount, 2);
}

TEST_F(ButtonTest, a_disabled_button_does_nothing)
{
    button->setEnabled(false);
    tap({110, 110});
    EXPECT_EQ(pressCount, 0);
    EXPECT_EQ(button->currentState(), Button::DISABLED_STATE);
    play(0.1);
    // The dimming is read from the inner container, a moment after the state has changed.
    EXPECT_EQ(button->container().alpha(), 0.5);
}

TEST_F(ButtonTest, a_cancelled_touch_is_no_press)
{
    press({110, 110});
    // The touch ends without a lift, so the button has to leave its pressed state because of the
    // cancellation alone.
    Touches::current().cancelAll();
    play(0.1);
    EXPECT_EQ(pressCount, 0);
    EXPECT_EQ(button->currentState(), Button::UP_STATE);
}

TEST_F(ButtonTest, can_be_disposed_by_its_own_action)
{
    // Disposes the button and drops the fixture's reference while the button is still calling this
    // function. The time played afterwards gives leftover animations a chance to run on the
    // disposed button.
    onPressed = [this] {
        button->dispose();
        button = nullptr;
    };
    tap({110, 110});
    play(0.5);
    EXPECT_EQ(pressCount, 1);
}

/// A tap that comes earlier was meant for what the player saw there before the button appeared.
TEST_F(ButtonTest, ignores_taps_until_the_player_had_time_to_see_it)
{
    const Ref<Container> panel = root->addChild(make<Container>());
    const Ref<Button> inside = addButton({100, 200});
    // Moves the button from the root to the panel, so that one case can hide and show a parent
    // instead of the button itself.
    panel->addChild(inside);
    // The order of the cases matters: "the same price" relies on "costs coins" having set 90 just
    // before. The last case clears the price, so the second loop over the table starts with a real
    // change of price again.
    const struct {
        const char* description;
        std::function<void()> change;
        double minVisibleTime; // seconds after the change during which taps are ignored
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
        {"a film", [&] { inside->setPrice(Button::AD_PRICE); }, 1},
        {"free", [&] { inside->setPrice(""); }, 0.3},
    };
    const Point place{110, 210};
    // Makes the change between press and lift. The result tells whether the press that had already
    // begun still counts.
    const auto tapDuring = [&](const std::function<void()>& change) {
        pressCount = 0;
        press(place);
        EXPECT_EQ(inside->currentState(), Button::DOWN_STATE);
        change();
        lift(place);
        return pressCount == 1;
    };
    const auto tapAfter = [&](double seconds) {
        play(seconds);
        pressCount = 0;
        press(place);
        const bool isDown = inside->currentState() == Button::DOWN_STATE;
        lift(place);
        EXPECT_EQ(isDown, pressCount == 1) << "the button must look pressed only if it accepts the tap";
        return pressCount == 1;
    };
    for (const auto& [description, change, minVisibleTime] : cases) {
        SCOPED_TRACE(description);
        play(2);
        change();
        // Taps follow 0.1, 0.6 and 1.6 seconds after the change. With a wait of 0.3 the results
        // are no, yes, yes; with a wait of 1 they are no, no, yes; without a wait all three count.
        EXPECT_EQ(tapAfter(0.1), minVisibleTime == 0);
        EXPECT_EQ(tapAfter(0.5), minVisibleTime < 1);
        EXPECT_TRUE(tapAfter(1));
    }
    for (const auto& [description, change, minVisibleTime] : cases) {
        play(2);
        // Switching off and on again needs no wait afterwards, but it does end a press in
        // progress, hence the exception. The conversion to `std::string` compares the text; two
        // `const char*` would be compared by address.
        EXPECT_EQ(tapDuring(change), minVisibleTime == 0 && description != std::string("switched on again"))
            << description;
    }
}

TEST_F(ButtonTest, every_early_tap_postpones_the_time_from_which_taps_count)
{
    const struct {
        double pause; // between two taps, in seconds
        int taps, presses;
    } cases[] = {{0.16, 2, 0}, {0.16, 3, 0}, {0.2, 3, 1}, {0.35, 1, 1}, {0.35, 3, 3}};
    for (const auto& [pause, taps, presses] : cases) {
        play(2);
        // Starts the waiting time anew without changing anything about the button.
        button->ignoreEarlierPresses();
        pressCount = 0;
        for (int i = 0; i < taps; ++i) {
            play(pause);
            press({110, 110});
            lift({110, 110});
        }
        // With a pause of 0.16 the second tap comes after 0.32 seconds, later than the plain wait
        // of 0.3, and still does not count because the first tap extended the wait. With 0.2, one
        // of the taps at 0.2, 0.4 and 0.6 seconds counts.
        EXPECT_EQ(pressCount, presses) << taps << " taps, one every " << pause << " s";
    }
}

TEST_F(ButtonTest, one_button_of_a_radio_group_is_always_selected)
{
    std::vector<Ref<Button>> buttons;
    for (int i = 0; i < 3; ++i) {
        buttons.push_back(root->addChild(
            Button::createToggleButton(Texture::ofColor(30, 30, 0), Texture::ofColor(30, 30, 0xffffff))));
        // The buttons start at x = 0, 100 and 200, so a tap at 210 hits index 2 and a tap at 10
        // hits index 0.
        buttons.back()->setPosition(100.0 * i, 200);
    }
    int changes = 0;
    RadioGroup group(
        buttons, [&changes] { ++changes; }, 0);
    const struct {
        double x;
        // `changes` is the running total. The first tap brings it to 1, so creating the group
        // reports nothing, and the repeated tap on the selected button neither reports a change
        // nor deselects it.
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
