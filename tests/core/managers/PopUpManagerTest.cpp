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

TEST_F(PopUpManagerTest, a_panel_that_closes_before_its_content_came_stays_away)
{
    struct Slow : Panel {
        using Panel::announceContentReady;
    };
    const auto slow = popUps.createPanel(make<Slow>(), {.transition = PopUpManager::panelFade()});
    popUps.closePanel(slow.get());
    slow->announceContentReady();
    play(1);
    EXPECT_TRUE(slow->isDisposed());
    EXPECT_EQ(heard, "c");
    EXPECT_EQ(popUps.lockingPanelsNo(), 0);
}

TEST_F(PopUpManagerTest, ways_of_no_time_open_and_close_at_once)
{
    for (const PanelTransition& way : {PopUpManager::panelFade(), PopUpManager::panelNoSlide()}) {
        heard.clear();
        const auto card = popUps.createPanel(make<Card>(), {.transition = way, .durations = {0, 0}});
        EXPECT_EQ(card->alpha(), 1);
        popUps.closePanel(card.get());
        play(1);
        EXPECT_EQ(heard, "oc");
        EXPECT_TRUE(card->isDisposed());
    }
}

TEST_F(PopUpManagerTest, a_panel_leaves_from_where_the_turned_stage_has_put_it)
{
    const Ref<Card> opening = open(PopUpManager::panelSlideBottom());
    play(0.1);
    AlignUtil::STAGE_WIDTH = 300;
    AlignUtil::STAGE_HEIGHT = 400;
    bus.send(ScreenEvent::RESIZE);
    play(1);
    EXPECT_EQ(opening->position(), (Point{100, 170}));

    AlignUtil::STAGE_WIDTH = 400;
    AlignUtil::STAGE_HEIGHT = 600;
    bus.send(ScreenEvent::RESIZE);
    popUps.closePanel(opening.get());
    play(0.017);
    EXPECT_NEAR(opening->y(), 270, 5) << "no jump to its old place";
}

TEST_F(PopUpManagerTest, the_back_key_leaves_a_hidden_panel_alone)
{
    struct Closable : Card {
        void createChildren() override
        {
            Card::createChildren();
            closeButton = addChild(Button::createButton(Texture::ofColor(10, 10, 0)));
        }
    };
    const auto settings = popUps.createPanel(make<Closable>(), {.lockBackground = false});
    popUps.closePanel(settings.get(), false);
    bus.send(AppUIEvent::PRESS_BACK_BUTTON);
    ASSERT_FALSE(settings->isDisposed());
    popUps.openPanel(*settings);
    EXPECT_TRUE(settings->isVisible());
}

TEST_F(PopUpManagerTest, a_panel_within_another_opens_when_it_is_told)
{
    const Ref<Card> outer = open();
    const auto inner =
        popUps.createPanel(make<Card>(), {.lockBackground = false, .parent = outer.get(), .autoOpen = false});
    EXPECT_EQ(heard, "o");
    EXPECT_FALSE(inner->isVisible());
    popUps.openPanel(*inner);
    EXPECT_EQ(heard, "oo");
}

TEST_F(PopUpManagerTest, a_panel_that_closes_as_it_opens_is_gone)
{
    for (const auto& type : {PanelEvent::ON_OPEN_TRANSITION_START, PanelEvent::ON_OPEN_TRANSITION_COMPLETE})
        for (const PanelTransition& way : {PanelTransition(), PopUpManager::panelFade()}) {
            const Ref<Card> card = make<Card>();
            card->addListener<PanelEvent>(type, *this, [own = card.get()](const PanelEvent&) { own->close(); });
            popUps.createPanel(card, {.transition = way});
            play(1);
            EXPECT_TRUE(card->isDisposed());
            EXPECT_EQ(popUps.panelsNo(), 0);
            EXPECT_EQ(popUps.displayRoot().childCount(), 0u);
        }
}

TEST_F(PopUpManagerTest, a_panel_that_others_dispose_gives_the_game_free)
{
    const Ref<Card> below = open(), card = open();
    card->dispose();
    EXPECT_EQ(popUps.panelsNo(), 1);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(order({{below.get(), 'a'}}), "_a");
    popUps.removePanel(*card);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(heard, "oo");
}

TEST_F(PopUpManagerTest, a_modal_panel_that_comes_back_while_it_leaves_counts_again)
{
    const Ref<Card> card = open();
    play(1);
    popUps.closePanel(card.get());
    play(0.1);
    popUps.openPanel(*card);
    play(1);
    EXPECT_EQ(popUps.panelsNo(), 1);
    card->close();
    play(1);
    EXPECT_EQ(popUps.panelsNo(), 0);
    EXPECT_TRUE(card->isDisposed());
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

TEST_F(ToolTipTest, comes_whatever_becomes_of_other_targets)
{
    const Ref<Quad> star = root->addChild(make<Quad>(10, 10));
    popUps.assignToolTip("A star", *star);
    press({380, 30});
    play(0.05);
    popUps.clearToolTip(*star);
    popUps.assignToolTip("A star", *star);
    star->removeFromParent();
    play(0.3);
    EXPECT_TRUE(tip()->parent());
    lift({380, 30});
}

TEST_F(ToolTipTest, fades_while_the_finger_moves_on_and_comes_again_when_it_returns)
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
