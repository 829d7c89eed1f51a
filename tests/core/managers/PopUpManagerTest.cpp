#include "core/StageTest.h"
#include "events/AlertEvent.h"
#include "events/AppUIEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "ui/OAlert.h"
#include "ui/Panel.h"

namespace {

struct Card : Panel {
    std::function<void(Card&)> whenMade;

    void createChildren() override
    {
        addChild(make<Quad>(100, 60));
        offsets = Point();
        announceContentReady();
        if (whenMade)
            whenMade(*this);
    }
};

struct PopUpManagerTest : StageTest {
    std::string heard; // o for each panel that opened, c for each that closed

    void SetUp() override
    {
        listen(bus, PanelEvent::PANEL_OPENED, &PopUpManagerTest::onOpened);
        listen(bus, PanelEvent::PANEL_CLOSED, &PopUpManagerTest::onClosed);
    }
    void onOpened() { heard += "o"; }
    void onClosed() { heard += "c"; }

    Ref<Card> open(PanelTransition transition = PopUpManager::panelFade(), bool isModal = true)
    {
        return popUps.createPanel(make<Card>(), {.transition = transition, .lockBackground = isModal});
    }
    /// What lies in the panels' layer, from below; _ is the background.
    std::string order(const std::map<const DisplayObject*, char>& names)
    {
        std::string text;
        for (const auto& child : popUps.displayRoot().children())
            text += names.contains(child.get()) ? names.at(child.get()) : '_';
        return text;
    }
};

TEST_F(PopUpManagerTest, modal_panels_share_one_background_below_the_topmost)
{
    const Ref<Card> a = open(), b = open(), c = open(PopUpManager::panelFade(), false);
    const std::map<const DisplayObject*, char> names{{a.get(), 'a'}, {b.get(), 'b'}, {c.get(), 'c'}};
    EXPECT_EQ(order(names), "a_bc");
    popUps.closePanel(b.get());
    EXPECT_EQ(order(names), "_abc") << "while b still fades";
    play(1);
    EXPECT_EQ(order(names), "_ac");
    popUps.closePanel(a.get());
    play(1);
    EXPECT_EQ(order(names), "c");
    EXPECT_EQ(heard, "ooocc");
    EXPECT_TRUE(a->isDisposed());
}

TEST_F(PopUpManagerTest, a_panel_closes_once_however_often_it_is_asked)
{
    for (const PanelTransition& way : {PanelTransition(), PopUpManager::panelFade(), PopUpManager::panelNoSlide(),
                                       PopUpManager::panelSlideBottom()}) {
        heard.clear();
        int ends = 0;
        const Ref<Card> card = open(way);
        play(0.1); // on its way
        card->close([&ends] { ++ends; });
        card->close();
        popUps.closePanel(card.get());
        play(1);
        card->close();
        EXPECT_EQ(heard, "oc");
        EXPECT_EQ(ends, 1);
        EXPECT_EQ(popUps.panelsNo(), 0);
        EXPECT_EQ(popUps.displayRoot().childCount(), 0u) << "the background has gone with it";
    }
}

TEST_F(PopUpManagerTest, a_panel_may_close_while_it_is_made)
{
    const Ref<Card> card = make<Card>();
    card->whenMade = [](Card& own) { own.close(); };
    popUps.createPanel(card, {});
    play(1);
    EXPECT_EQ(heard, "oc");
    EXPECT_EQ(popUps.panelsNo(), 0);
    EXPECT_EQ(popUps.displayRoot().childCount(), 0u);
}

TEST_F(PopUpManagerTest, a_panel_that_was_kept_opens_again_even_while_it_closes)
{
    const Ref<Card> card = open();
    play(1);
    popUps.closePanel(card.get(), false);
    play(0.1);
    popUps.openPanel(*card);
    play(1);
    EXPECT_TRUE(card->isVisible());
    EXPECT_EQ(card->alpha(), 1);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    popUps.closePanel(card.get(), false);
    play(1);
    EXPECT_FALSE(card->isVisible());
    EXPECT_FALSE(card->isDisposed());
}

TEST_F(PopUpManagerTest, panels_stay_in_the_middle_when_the_stage_changes)
{
    const Ref<Card> card = open();
    play(1);
    EXPECT_EQ(card->position(), (Point{150, 120}));
    AlignUtil::STAGE_WIDTH = 300;
    AlignUtil::STAGE_HEIGHT = 400;
    bus.send(ScreenEvent::RESIZE);
    EXPECT_EQ(card->position(), (Point{100, 170}));
    const Rect background = popUps.displayRoot().childAt(0)->bounds();
    EXPECT_EQ(background.width, 300);
    EXPECT_EQ(background.height, 400);
}

TEST_F(PopUpManagerTest, the_back_key_presses_a_close_button_that_is_seen)
{
    struct Closable : Card {
        using Panel::closeButton;
        void createChildren() override
        {
            Card::createChildren();
            closeButton = addChild(Button::createButton(Texture::ofColor(10, 10, 0)));
        }
    };
    const auto card = popUps.createPanel(make<Closable>(), {});
    card->closeButton->setVisible(false);
    bus.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(popUps.panelsNo(), 1);
    card->closeButton->setVisible(true);
    bus.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(popUps.panelsNo(), 0);
}

TEST_F(PopUpManagerTest, an_alert_answers_with_its_button_and_closes)
{
    PopUpManager::GENERIC_ALERT = PopUpManager::GenericAlert{.supportTexture = Texture::ofColor(200, 100, 0x808080),
                                                             .buttonTexture = Texture::ofColor(60, 20, 0xffffff),
                                                             .yesButton = "Yes",
                                                             .noButton = "No",
                                                             .buttonsGap = 10};
    const Ref<OAlert> alert = popUps.createAlert("Leave?", OAlert::YES | OAlert::NO, "", Point());
    std::string answer;
    alert->addListener<AlertEvent>(AlertEvent::ON_YES, *this, [&](const auto&) { answer += "yes"; });
    alert->addListener<AlertEvent>(AlertEvent::ON_NO, *this, [&](const auto&) { answer += "no"; });
    play(0.5);
    const Rect buttons = alert->childAt(alert->childCount() - 1)->bounds(*root);
    tap({buttons.right() - 5, buttons.y + 5});
    play(0.5);
    EXPECT_EQ(answer, "no");
    EXPECT_EQ(popUps.panelsNo(), 0);
}

struct ToolTipTest : StageTest {
    Ref<Quad> coin = root->addChild(make<Quad>(40, 40));

    void SetUp() override
    {
        coin->setPosition(360, 10);
        popUps.assignToolTip("A coin", *coin);
    }
    DisplayObject* tip() { return popUps.getToolTip(*coin); }
};

TEST_F(ToolTipTest, shows_under_a_finger_that_rests_and_makes_its_end_no_tap)
{
    press({380, 30});
    play(0.1);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(PopUpManager::canDo());
    play(0.3);
    ASSERT_TRUE(tip()->parent());
    EXPECT_LE(tip()->bounds(*root).right(), 400) << "the screen's edge pushes it back";
    EXPECT_GE(tip()->bounds(*root).y, 0);
    EXPECT_FALSE(PopUpManager::canDo());
    lift({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(PopUpManager::canDo());
}

TEST_F(ToolTipTest, a_quick_tap_shows_none)
{
    tap({380, 30});
    play(0.5);
    EXPECT_FALSE(tip()->parent());
    EXPECT_TRUE(PopUpManager::canDo());
}

TEST_F(ToolTipTest, goes_with_its_target)
{
    const Ref<DisplayObject> shown = tip();
    press({380, 30});
    play(0.3);
    coin->dispose();
    lift({380, 30});
    play(1);
    EXPECT_FALSE(shown->parent());
    EXPECT_TRUE(PopUpManager::canDo());
}

} // namespace
