/*
 * Plays touches against a stage and checks when a tooltip enters the display tree and when it
 * leaves it. The fixture puts a coin with a tooltip on the stage; the tests press, move and lift a
 * simulated finger and let time pass with `play` in between. A tooltip counts as shown if it has a
 * parent. `ToolTipManager::canDo` tells whether the touch may still act as a tap, so several tests
 * read it beside the parent.
 */
#include "core/StageTest.h"
#include "events/ScreenEvent.h"
#include "ui/Button.h"

namespace {

struct ToolTipManagerTest : StageTest {
    Ref<Quad> coin = root->addChild(make<Quad>(40, 40));

    void SetUp() override
    {
        // The coin covers x from 360 to 400 and so touches the right edge of the screen. A tooltip
        // centred on it would stick out if it were wider than 40, which is what the bounds check
        // in the first test looks for.
        coin->setPosition(360, 10);
        toolTips.assignToolTip("A coin", *coin);
    }
    DisplayObject* tip() { return toolTips.getToolTip(*coin); }
};

TEST_F(ToolTipManagerTest, appears_under_a_resting_finger_whose_release_is_no_tap)
{
    press({380, 30});
    play(0.8);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo()) << "a touch of 0.8 seconds still counts as a tap";
    // The touch now lasts 0.9 s, so the delay before the tooltip must end between 0.8 and 0.9 s.
    play(0.1);
    ASSERT_TRUE(tip()->parent());
    EXPECT_LE(tip()->bounds(*root).right(), 400) << "the tooltip must not extend beyond the screen";
    EXPECT_GE(tip()->bounds(*root).y, 0);
    EXPECT_FALSE(ToolTipManager::canDo());
    lift({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

TEST_F(ToolTipManagerTest, does_not_appear_after_a_quick_tap)
{
    tap({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

TEST_F(ToolTipManagerTest, appears_after_a_tap_on_a_disabled_button)
{
    const Ref<Button> button = root->addChild(Button::createButton(Texture::ofColor(40, 40, 0xffffff)));
    button->setPosition(200, 200);
    toolTips.assignToolTip("Opens at level 10", *button);
    const DisplayObject& tooltip = *toolTips.getToolTip(*button);
    const Point place{220, 220};
    tap(place);
    play(0.3);
    EXPECT_FALSE(tooltip.parent());
    button->setEnabled(false);
    // The second tap comes while the tooltip of the first is still up. The tooltip must be fully
    // opaque afterwards, not closed by the tap.
    for (int taps = 0; taps < 2; ++taps) {
        tap(place);
        play(0.3);
        EXPECT_TRUE(tooltip.parent() && tooltip.alpha() == 1) << taps;
    }
    EXPECT_TRUE(ToolTipManager::canDo()) << "the tooltip must not block the next tap";
    play(3);
    EXPECT_FALSE(tooltip.parent());

    press(place); // the button moves with the finger, as on a map that is dragged
    button->setPosition(200, 300);
    // Relative to the button the finger is still at (20, 20), but it has travelled 100 on the
    // screen, and that rules out a tap.
    lift({220, 320});
    play(0.3);
    EXPECT_FALSE(tooltip.parent());
}

TEST_F(ToolTipManagerTest, appears_after_each_tap_on_alternating_buttons)
{
    const Ref<Button> buttons[] = {root->addChild(Button::createButton(Texture::ofColor(40, 40, 0xffffff))),
                                   root->addChild(Button::createButton(Texture::ofColor(40, 40, 0xffffff)))};
    buttons[1]->setPosition(200, 200);
    for (const Ref<Button>& button : buttons) {
        toolTips.assignToolTip("Opens at level 10", *button);
        button->setEnabled(false);
    }
    for (const int tapped : {0, 1, 0, 1}) {
        tap(buttons[tapped]->bounds(*root).center());
        play(0.3);
        EXPECT_TRUE(toolTips.getToolTip(*buttons[tapped])->parent()) << tapped;
        EXPECT_FALSE(toolTips.getToolTip(*buttons[1 - tapped])->parent()) << tapped;
    }
}

TEST_F(ToolTipManagerTest, disappears_when_the_device_is_rotated)
{
    press({380, 30});
    play(1);
    ASSERT_TRUE(tip()->parent());
    dispatcher.send(ScreenEvent::RESIZE);
    EXPECT_FALSE(tip()->parent());
    lift({380, 30});
}

/// The second of two quick taps on a button can hit the panel that the first tap has opened.
TEST_F(ToolTipManagerTest, does_not_appear_after_a_tap_on_an_object_that_was_just_shown)
{
    const Ref<Quad> card = root->addChild(make<Quad>(40, 40));
    card->setPosition(200, 200);
    toolTips.assignToolTip("First, win this level", *card, {}, {.showsOnTap = true});
    card->ignoreEarlierPresses();
    for (const bool isSeen : {false, true}) {
        tapImmediately({220, 220});
        play(0.7);
        EXPECT_EQ(toolTips.getToolTip(*card)->parent() != nullptr, isSeen);
    }
}

TEST_F(ToolTipManagerTest, disappears_with_its_target)
{
    // The reference keeps the tooltip alive, so that its parent can still be read after the coin
    // is gone.
    const Ref<DisplayObject> shown = tip();
    press({380, 30});
    play(1);
    coin->dispose();
    lift({380, 30});
    play(1);
    EXPECT_FALSE(shown->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

TEST_F(ToolTipManagerTest, changes_of_other_tooltips_do_not_stop_a_tooltip_from_appearing)
{
    const Ref<Quad> star = root->addChild(make<Quad>(10, 10));
    toolTips.assignToolTip("A star", *star);
    press({380, 30});
    play(0.05);
    toolTips.clearToolTip(*star);
    toolTips.assignToolTip("A star", *star);
    star->removeFromParent();
    play(1);
    EXPECT_TRUE(tip()->parent());
    lift({380, 30});
}

TEST_F(ToolTipManagerTest, fades_out_when_the_finger_leaves_the_target_and_appears_again_when_it_returns)
{
    press({380, 30});
    play(1.5);
    // The 20 moves from x = 200 to 219 stay left of the coin, which begins at 360.
    for (int i = 0; i < 20; ++i)
        move({200.0 + i, 200});
    EXPECT_FALSE(tip()->parent()) << "the finger has been beside the target for 0.34 s";
    move({380, 30});
    // Leaving and returning within 0.3 s can catch a fade half way; the alpha must still end at
    // exactly 1.
    play(0.2);
    move({200, 200});
    play(0.1);
    move({380, 30});
    play(1.5);
    ASSERT_TRUE(tip()->parent());
    EXPECT_EQ(tip()->alpha(), 1);
    lift({380, 30});
}

} // namespace
