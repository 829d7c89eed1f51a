#include "core/StageTest.h"
#include "events/AlertEvent.h"
#include "events/AppUIEvent.h"
#include "events/PanelEvent.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "sound/SoundClip.h"
#include "ui/GenericAlert.h"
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
        listen(dispatcher, PanelEvent::PANEL_OPENED, &PopUpManagerTest::onOpened);
        listen(dispatcher, PanelEvent::PANEL_CLOSED, &PopUpManagerTest::onClosed);
    }
    void onOpened() { heard += "o"; }
    void onClosed() { heard += "c"; }

    Ref<Card> open(PanelTransition transition = PopUpManager::panelFade(), bool isModal = true)
    {
        return popUps.createPanel(make<Card>(), {.transition = transition, .lockBackground = isModal});
    }
    /// What takes touches in the panels' layer, from below; _ is the background.
    std::string order(const std::map<const DisplayObject*, char>& names)
    {
        std::string text;
        for (const auto& child : popUps.displayRoot().children())
            if (child->isTouchable())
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

/// In each frame, on the ground and on a panel below another.
TEST_F(PopUpManagerTest, it_grows_dark_and_bright_softly_and_stays_dark_while_another_panel_comes)
{
    layers.addChild(make<Quad>(400, 300, 0xffffff), 0);
    Ref<Card> below = open();
    below->setX(20); // beside the other one
    double ground = 1, card = 1;
    const auto pass = [&](double seconds) {
        constexpr double FRAME = 1.0 / 60, MOST = 0.1;
        for (; seconds > 0; seconds -= FRAME) {
            play(FRAME);
            const Pixels picture = application.picture();
            const auto lightAt = [&picture](size_t x, size_t y) {
                return picture.rgba[4 * (y * static_cast<size_t>(picture.width) + x)] / 255.0;
            };
            EXPECT_NEAR(std::exchange(ground, lightAt(5, 5)), ground, MOST);
            EXPECT_NEAR(std::exchange(card, lightAt(30, 150)), card, MOST);
        }
    };
    constexpr double DARK = 0.5, EXACT = 0.01;
    pass(0.5);
    EXPECT_NEAR(ground, DARK, EXACT);
    const Ref<Card> above = open(PopUpManager::panelSlideBottom());
    for (const double end : {DARK, 1.0}) {
        for (int moment = 0; moment < 6; ++moment) {
            pass(0.05);
            EXPECT_NEAR(ground, DARK, EXACT);
        }
        EXPECT_NEAR(card, end, EXACT);
        above->close();
    }
    for (int panel = 0; panel < 2; ++panel) { // one that takes another's place
        const Ref<Card> brief = open(PanelTransition());
        pass(0.3);
        EXPECT_NEAR(card, DARK, EXACT);
        brief->close();
    }
    below->close();
    pass(0.1);
    EXPECT_NEAR(ground, DARK, 0.04);
    struct Late : Card {
        void createChildren() override
        {
            later(1, [this] { Card::createChildren(); });
        }
    };
    below = popUps.createPanel(make<Late>(), {.transition = PopUpManager::panelFade()});
    pass(0.9);
    EXPECT_NEAR(ground, DARK, 0.04);
    pass(0.5);
    EXPECT_NEAR(ground, DARK, EXACT);
    below->close();
    pass(0.6);
    EXPECT_EQ(ground, 1);
}

TEST_F(PopUpManagerTest, below_a_message_above_all_layers_nothing_is_open_to_touches)
{
    const Ref<Card> a = open(), b = open(), message = make<Card>();
    const std::map<const DisplayObject*, char> names{{a.get(), 'a'}, {b.get(), 'b'}, {message.get(), 'm'}};
    popUps.createPanel(message, {.holder = root.get()});
    EXPECT_EQ(order(names), "ab_");
    b->close();
    play(1);
    EXPECT_EQ(order(names), "a_") << "though another panel has closed";
    const Ref<Card> c = open();
    EXPECT_EQ(order({{a.get(), 'a'}, {c.get(), 'c'}}), "ac_") << "or has come";
    message->close();
    play(1);
    EXPECT_EQ(order({{a.get(), 'a'}, {c.get(), 'c'}}), "a_c");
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

TEST_F(PopUpManagerTest, a_view_that_closes_itself_stays_in_memory_until_the_turn_ends)
{
    struct Leaver : Panel {
        bool& isGone;
        explicit Leaver(bool& isGone) : isGone(isGone) {}
        ~Leaver() override { isGone = true; }
        void createChildren() override { later(0.01, &Leaver::leave); }
        void leave()
        {
            bool& hasGone = isGone;
            close();
            EXPECT_TRUE(isDisposed());
            EXPECT_FALSE(hasGone);
        }
    };
    bool isGone = false;
    popUps.createPanel(make<Leaver>(isGone), {});
    play(0.05);
    EXPECT_TRUE(isGone);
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
    dispatcher.send(ScreenEvent::RESIZE);
    EXPECT_EQ(card->position(), (Point{100, 170}));
    const Rect background = popUps.displayRoot().childAt(0)->bounds();
    EXPECT_EQ(background.width, 300);
    EXPECT_EQ(background.height, 400);
}

struct CloseableCard : Card {
    using Panel::closeButton;
    int presses = 0;

    void createChildren() override
    {
        Card::createChildren();
        closeButton = addChild(Button::createButton(Texture::ofColor(10, 10, 0), [this] { ++presses; }));
    }
};

TEST_F(PopUpManagerTest, the_back_key_presses_a_close_button_that_can_be_pressed)
{
    const auto card = popUps.createPanel(make<CloseableCard>(), {});
    Button& button = *card->closeButton;
    const std::function<void(bool)> ways[] = {
        [&](bool is) { button.setVisible(is); }, [&](bool is) { button.setAlpha(is); },
        [&](bool is) { button.setEnabled(is); }, [&](bool is) { button.setTouchable(is); }};
    for (const auto& setPressable : ways) {
        setPressable(false);
        dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
        EXPECT_EQ(popUps.panelsNo(), 1);
        setPressable(true);
    }
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(popUps.panelsNo(), 0);
}

TEST_F(PopUpManagerTest, the_back_key_closes_the_topmost_panel_alone_and_without_one_leaves_the_screen)
{
    int left = 0;
    dispatcher.addListener<AppUIEvent>(AppUIEvent::LEAVE_SCREEN, *root, [&](const AppUIEvent&) { ++left; });
    const auto store = popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade()});
    popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade(), .lockBackground = false});
    play(1);
    for (int tap = 0; tap < 2; ++tap) // many people tap everything twice
        dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_FALSE(store->isDisposed());
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_TRUE(store->isDisposed());
    EXPECT_EQ(left, 0);
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(left, 1);
}

TEST_F(PopUpManagerTest, nothing_on_a_panel_that_leaves_can_be_pressed)
{
    const auto card = popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = card->closeButton->bounds(*root).center();
    press(button, 1);
    popUps.closePanel(card.get(), false);
    lift(button, 1);
    tap(button);
    EXPECT_EQ(card->presses, 0);
    play(1);
    popUps.openPanel(*card);
    play(1);
    tap(button);
    EXPECT_EQ(card->presses, 1) << "it came back";
}

TEST_F(PopUpManagerTest, what_another_finger_holds_is_not_pressed_below_a_panel)
{
    const auto below = popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = below->closeButton->bounds(*root).center();
    press(button, 2);
    const Ref<Card> above = open();
    lift(button, 2);
    EXPECT_EQ(below->presses, 0);
    popUps.removePanel(*above);
    tap(button);
    EXPECT_EQ(below->presses, 1);
}

/// The cross of one lies above that of the other.
TEST_F(PopUpManagerTest, a_double_tap_presses_nothing_on_the_panel_that_it_uncovers)
{
    const auto below = popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade()});
    const auto above = popUps.createPanel(make<CloseableCard>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = above->closeButton->bounds(*root).center();
    popUps.closePanel(above.get());
    for (int i = 0; i < 2; ++i, play(0.1))
        tapAtOnce(button);
    EXPECT_EQ(below->presses, 0);
    tap(button);
    EXPECT_EQ(below->presses, 1);
}

/// It slides in under the finger that has just asked for it.
TEST_F(PopUpManagerTest, a_double_tap_presses_nothing_on_the_panel_that_it_opens)
{
    for (const PanelTransition& way : {PopUpManager::panelFade(), PopUpManager::panelSlideBottom()}) {
        const auto card = popUps.createPanel(make<CloseableCard>(), {.transition = way});
        const auto button = [&] { return card->closeButton->bounds(*root).center(); };
        for (int i = 0; i < 5; ++i, play(0.02))
            tapAtOnce(button());
        EXPECT_EQ(card->presses, 0);
        tap(button());
        EXPECT_EQ(card->presses, 1);
        popUps.removePanel(*card);
    }
}

TEST_F(PopUpManagerTest, an_alert_answers_with_its_button_and_closes)
{
    GenericAlert::GENERIC_ALERT = GenericAlert::Look{.supportTexture = Texture::ofColor(200, 100, 0x808080),
                                                     .buttonTexture = Texture::ofColor(60, 20, 0xffffff),
                                                     .yesButton = "Yes",
                                                     .noButton = "No",
                                                     .buttonsGap = 10};
    const Ref<OAlert> alert = GenericAlert::createAlert("Leave?", OAlert::YES | OAlert::NO, "", Point());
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
    dispatcher.send(ScreenEvent::RESIZE);
    play(1);
    EXPECT_EQ(opening->position(), (Point{100, 170}));

    AlignUtil::STAGE_WIDTH = 400;
    AlignUtil::STAGE_HEIGHT = 600;
    dispatcher.send(ScreenEvent::RESIZE);
    popUps.closePanel(opening.get());
    play(0.017);
    EXPECT_NEAR(opening->y(), 270, 5) << "no jump to its old place";
}

TEST_F(PopUpManagerTest, the_back_key_leaves_a_hidden_panel_alone)
{
    const auto settings = popUps.createPanel(make<CloseableCard>(), {.lockBackground = false});
    popUps.closePanel(settings.get(), false);
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    ASSERT_FALSE(settings->isDisposed());
    popUps.openPanel(*settings);
    EXPECT_TRUE(settings->isVisible());
}

TEST_F(PopUpManagerTest, a_panel_within_another_opens_when_it_is_told)
{
    const Ref<Card> outer = open();
    const auto inner =
        popUps.createPanel(make<Card>(), {.lockBackground = false, .holder = outer.get(), .autoOpen = false});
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

TEST_F(PopUpManagerTest, a_background_removed_by_force_is_not_given_back_again)
{
    const Ref<Card> below = open(), above = open();
    popUps.removeBackgroundScreenForced();
    play(1);
    EXPECT_EQ(order({{below.get(), 'a'}, {above.get(), 'b'}}), "ab");
    const Ref<Card> later = open();
    popUps.closePanel(above.get());
    popUps.closePanel(below.get());
    play(1);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(order({{later.get(), 'c'}}), "_c");
}

TEST_F(PopUpManagerTest, a_panel_that_is_not_modal_never_counts)
{
    const Ref<Card> settings = open(PopUpManager::panelFade(), false);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(popUps.panelsNo() + popUps.lockingPanelsNo(), 0);
        popUps.closePanel(settings.get(), false);
        play(0.1 + i); // while it leaves, and when it has gone
        popUps.openPanel(*settings);
    }
    popUps.closeAllPanels();
    play(1);
    EXPECT_FALSE(settings->isDisposed());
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

TEST_F(PopUpManagerTest, a_panel_that_takes_anothers_place_is_heard_once)
{
    SoundsManager sounds;
    for (const char* name : {"come", "go"})
        sounds.loadSound(name, make<SoundClip>(std::vector<float>(441, 0.2f)));
    std::string played;
    sounds.onPlay = [&played](const std::string& id, const SoundChannel&) { played += id + " "; };
    PopUpManager::PANEL_OPEN_SOUND = "come";
    PopUpManager::PANEL_CLOSE_SOUND = "go";

    Ref<Card> card = open();
    play(1);
    card->close();
    card = open();
    play(1);
    const Ref<Card> next = open();
    card->close();
    play(1);
    EXPECT_EQ(played, "come come come ");
    next->close();
    play(1);
    EXPECT_EQ(played, "come come come go ");
}

} // namespace
