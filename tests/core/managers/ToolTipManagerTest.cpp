#include "core/StageTest.h"
#include "ui/Button.h"

namespace {

struct ToolTipManagerTest : StageTest {
    Ref<Quad> coin = root->addChild(make<Quad>(40, 40));

    void SetUp() override
    {
        coin->setPosition(360, 10);
        toolTips.assignToolTip("A coin", *coin);
    }
    DisplayObject* tip() { return toolTips.getToolTip(*coin); }
};

TEST_F(ToolTipManagerTest, shows_under_a_finger_that_rests_and_makes_its_end_no_tap)
{
    press({380, 30});
    play(0.8);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo()) << "many people tap that slowly";
    play(0.1);
    ASSERT_TRUE(tip()->parent());
    EXPECT_LE(tip()->bounds(*root).right(), 400) << "the screen's edge pushes it back";
    EXPECT_GE(tip()->bounds(*root).y, 0);
    EXPECT_FALSE(ToolTipManager::canDo());
    lift({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

TEST_F(ToolTipManagerTest, a_quick_tap_shows_none)
{
    tap({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

/// Nobody rests his finger on what does nothing.
TEST_F(ToolTipManagerTest, a_tap_on_a_button_that_is_off_tells_why)
{
    const Ref<Button> button = root->addChild(Button::createButton(Texture::ofColor(40, 40, 0xffffff)));
    button->setPosition(200, 200);
    toolTips.assignToolTip("Opens at level 10", *button);
    const DisplayObject& why = *toolTips.getToolTip(*button);
    const Point place{220, 220};
    tap(place);
    play(0.3);
    EXPECT_FALSE(why.parent());
    button->setEnabled(false);
    for (int taps = 0; taps < 2; ++taps) {
        tap(place);
        play(0.3);
        EXPECT_TRUE(why.parent() && why.alpha() == 1) << taps;
    }
    EXPECT_TRUE(ToolTipManager::canDo()) << "the next tap counts";
    play(3);
    EXPECT_FALSE(why.parent());

    press(place); // and drags the ground along, as on a map
    button->setPosition(200, 300);
    lift({220, 320});
    play(0.3);
    EXPECT_FALSE(why.parent());
}

/// The second of two quick taps meets a panel that still comes up, and would leave the answer hanging over another
/// part.
TEST_F(ToolTipManagerTest, a_tap_on_what_has_only_just_come_is_not_answered)
{
    const Ref<Quad> card = root->addChild(make<Quad>(40, 40));
    card->setPosition(200, 200);
    toolTips.assignToolTip("First, win this level", *card, {}, {.isForTaps = true});
    card->renew();
    for (const bool isSeen : {false, true}) {
        tapAtOnce({220, 220});
        play(0.7);
        EXPECT_EQ(toolTips.getToolTip(*card)->parent() != nullptr, isSeen);
    }
}

TEST_F(ToolTipManagerTest, goes_with_its_target)
{
    const Ref<DisplayObject> shown = tip();
    press({380, 30});
    play(1);
    coin->dispose();
    lift({380, 30});
    play(1);
    EXPECT_FALSE(shown->parent());
    EXPECT_TRUE(ToolTipManager::canDo());
}

TEST_F(ToolTipManagerTest, comes_whatever_becomes_of_other_targets)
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

TEST_F(ToolTipManagerTest, fades_while_the_finger_moves_on_and_comes_again_when_it_returns)
{
    press({380, 30});
    play(1.5);
    for (int i = 0; i < 20; ++i)
        move({200.0 + i, 200});
    EXPECT_FALSE(tip()->parent()) << "after 0.34 s outside";
    move({380, 30});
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
