/*
 * Checks the life of panels: opening, closing and removal, the dark background that modal panels
 * share, and how touches, the back key and a changed stage size affect them. `StageTest` supplies
 * a stage of 400 × 300 and a clock that moves in `play` and with simulated touches, so a test can
 * stop in the middle of a transition. The fixture logs opened and closed panels in `events`, and
 * `order` shows what lies in the panel layer. The stage size and the appearance of alerts are
 * static settings, which tests set before the steps that depend on them.
 */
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

// A panel of 100 × 60 whose content is ready as soon as its children are created.
struct TestPanel : Panel {
    std::function<void(TestPanel&)> onCreated;

    void createChildren() override
    {
        addChild(make<Quad>(100, 60));
        offsets = Point();
        announceContentReady();
        // Called after the content was announced, but still during the creation, so a test can
        // interfere at this early moment.
        if (onCreated)
            onCreated(*this);
    }
};

struct PopUpManagerTest : StageTest {
    std::string events; // "o" for each panel that was opened, "c" for each that was closed

    void SetUp() override
    {
        // The panels' events are received through the dispatcher that the fixture shares with
        // `popUps`.
        listen(dispatcher, PanelEvent::PANEL_OPENED, &PopUpManagerTest::onOpened);
        listen(dispatcher, PanelEvent::PANEL_CLOSED, &PopUpManagerTest::onClosed);
    }
    void onOpened() { events += "o"; }
    void onClosed() { events += "c"; }

    Ref<TestPanel> open(PanelTransition transition = PopUpManager::panelFade(), bool isModal = true)
    {
        return popUps.createPanel(make<TestPanel>(), {.transition = transition, .lockBackground = isModal});
    }
    /// The touchable objects in the layer for panels, the lowest first. "_" is the background.
    std::string order(const std::map<const DisplayObject*, char>& names)
    {
        // Objects that are not touchable are skipped, and a touchable one without a name is taken
        // for the background. A test must therefore name the panels it expects here.
        std::string text;
        for (const auto& child : popUps.displayRoot().children())
            if (child->isTouchable())
                text += names.contains(child.get()) ? names.at(child.get()) : '_';
        return text;
    }
};

TEST_F(PopUpManagerTest, modal_panels_share_one_background_directly_below_the_topmost)
{
    // The declarators are initialised from left to right, so a, b and c open in this order. The
    // background lies below b, the topmost modal panel, since c is not modal.
    const Ref<TestPanel> a = open(), b = open(), c = open(PopUpManager::panelFade(), false);
    const std::map<const DisplayObject*, char> names{{a.get(), 'a'}, {b.get(), 'b'}, {c.get(), 'c'}};
    EXPECT_EQ(order(names), "a_bc");
    popUps.closePanel(b.get());
    EXPECT_EQ(order(names), "_abc") << "the background moves immediately, while b is still fading out";
    play(1);
    EXPECT_EQ(order(names), "_ac");
    popUps.closePanel(a.get());
    play(1);
    // No modal panel is left, so the background is gone, while c stays open.
    EXPECT_EQ(order(names), "c");
    EXPECT_EQ(events, "ooocc");
    EXPECT_TRUE(a->isDisposed());
}

/// Measures the brightness in each frame, beside all panels and on a panel that lies below another one.
TEST_F(PopUpManagerTest, the_background_fades_smoothly_and_stays_dark_between_two_panels)
{
    // White, so that a colour channel of a pixel directly gives the brightness: 1 without the
    // background, about 0.5 below it.
    layers.addChild(make<Quad>(400, 300, 0xffffff), 0);
    Ref<TestPanel> below = open();
    // Centred, the panel would start at 150, exactly where the other one will be. Now it covers 20
    // to 120 and includes the measured point (30, 150).
    below->setX(20); // its left edge stays visible beside the other panel
    double stageBrightness = 1, panelBrightness = 1;
    // Moves the clock by sixtieths of a second and leaves the brightness of the last frame in the
    // two variables, which the checks further down read.
    const auto playFrames = [&](double seconds) {
        constexpr double FRAME_SECONDS = 1.0 / 60, MAX_CHANGE = 0.1;
        for (; seconds > 0; seconds -= FRAME_SECONDS) {
            play(FRAME_SECONDS);
            const Pixels picture = application.picture();
            const auto brightnessAt = [&picture](size_t x, size_t y) {
                // A pixel has four bytes and rows follow each other, so the index is 4 · (y ·
                // width + x); the first byte of the pixel is read.
                return picture.rgba[4 * (y * static_cast<size_t>(picture.width) + x)] / 255.0;
            };
            EXPECT_NEAR(std::exchange(stageBrightness, brightnessAt(5, 5)), stageBrightness, MAX_CHANGE);
            EXPECT_NEAR(std::exchange(panelBrightness, brightnessAt(30, 150)), panelBrightness, MAX_CHANGE);
        }
    };
    constexpr double HALF_BRIGHTNESS = 0.5, TOLERANCE = 0.01;
    playFrames(0.5);
    EXPECT_NEAR(stageBrightness, HALF_BRIGHTNESS, TOLERANCE);
    const Ref<TestPanel> above = open(PopUpManager::panelSlideBottom());
    // The first round plays 6 · 0.05 = 0.3 s of opening, after which the lower panel is dark. The
    // second round plays the closing, which brings that panel back to full brightness. The stage
    // beside them stays dark throughout, and the `close` that ends the second round meets a panel
    // that is closed already.
    for (const double end : {HALF_BRIGHTNESS, 1.0}) {
        for (int moment = 0; moment < 6; ++moment) {
            playFrames(0.05);
            EXPECT_NEAR(stageBrightness, HALF_BRIGHTNESS, TOLERANCE);
        }
        EXPECT_NEAR(panelBrightness, end, TOLERANCE);
        above->close();
    }
    // Without a transition the first panel goes and the second comes with no frame between them,
    // so the background must not start to fade out.
    for (int panel = 0; panel < 2; ++panel) { // the second panel replaces the first one
        const Ref<TestPanel> brief = open(PanelTransition());
        playFrames(0.3);
        EXPECT_NEAR(panelBrightness, HALF_BRIGHTNESS, TOLERANCE);
        brief->close();
    }
    below->close();
    playFrames(0.1);
    EXPECT_NEAR(stageBrightness, HALF_BRIGHTNESS, 0.04);
    // Its content is ready only after one second. Until then the background has to bridge the gap
    // that the closed panel leaves.
    struct LatePanel : TestPanel {
        void createChildren() override
        {
            later(1, [this] { TestPanel::createChildren(); });
        }
    };
    below = popUps.createPanel(make<LatePanel>(), {.transition = PopUpManager::panelFade()});
    // With the 0.1 s since `close`, one second has passed, but the new panel's content is not
    // ready yet; the stage must still be dark.
    playFrames(0.9);
    EXPECT_NEAR(stageBrightness, HALF_BRIGHTNESS, 0.04);
    playFrames(0.5);
    EXPECT_NEAR(stageBrightness, HALF_BRIGHTNESS, TOLERANCE);
    below->close();
    playFrames(0.6);
    EXPECT_EQ(stageBrightness, 1);
}

TEST_F(PopUpManagerTest, a_panel_above_all_layers_blocks_touches_of_all_other_panels)
{
    const Ref<TestPanel> a = open(), b = open(), message = make<TestPanel>();
    const std::map<const DisplayObject*, char> names{{a.get(), 'a'}, {b.get(), 'b'}, {message.get(), 'm'}};
    // The message is a child of the root and not of the panel layer, so `order` doesn't list it.
    // The background nevertheless moves to the top of that layer.
    popUps.createPanel(message, {.holder = root.get()});
    EXPECT_EQ(order(names), "ab_");
    b->close();
    play(1);
    EXPECT_EQ(order(names), "a_") << "the background still covers panel a after panel b has closed";
    const Ref<TestPanel> c = open();
    EXPECT_EQ(order({{a.get(), 'a'}, {c.get(), 'c'}}), "ac_") << "the background also covers a panel that opens later";
    message->close();
    play(1);
    // With the message gone, the background returns to its usual place below the topmost modal
    // panel.
    EXPECT_EQ(order({{a.get(), 'a'}, {c.get(), 'c'}}), "a_c");
}

TEST_F(PopUpManagerTest, closing_a_panel_several_times_has_no_effect)
{
    // The default `PanelTransition` has no animation, so its panel is closed at once, whereas the
    // others are interrupted while opening.
    for (const PanelTransition& transition : {PanelTransition(), PopUpManager::panelFade(),
                                              PopUpManager::panelNoSlide(), PopUpManager::panelSlideBottom()}) {
        events.clear();
        int ends = 0;
        const Ref<TestPanel> panel = open(transition);
        play(0.1); // the panel is still being opened
        panel->close([&ends] { ++ends; });
        panel->close();
        popUps.closePanel(panel.get());
        play(1);
        panel->close();
        EXPECT_EQ(events, "oc");
        // The callback belongs to the first `close`; the later calls must not run it again.
        EXPECT_EQ(ends, 1);
        EXPECT_EQ(popUps.panelsNo(), 0);
        EXPECT_EQ(popUps.displayRoot().childCount(), 0u) << "the modal background must disappear, too";
    }
}

TEST_F(PopUpManagerTest, a_panel_that_closes_itself_is_not_deleted_before_the_end_of_the_frame)
{
    // Reports its own destruction through a flag in the test, which outlives the panel.
    struct SelfClosingPanel : Panel {
        bool& isGone;
        explicit SelfClosingPanel(bool& isGone) : isGone(isGone) {}
        ~SelfClosingPanel() override { isGone = true; }
        void createChildren() override { later(0.01, &SelfClosingPanel::closeItself); }
        void closeItself()
        {
            // The local reference leads to the test's flag without going through the panel, so it
            // could still be read if `close` had deleted the panel.
            bool& hasGone = isGone;
            close();
            EXPECT_TRUE(isDisposed());
            EXPECT_FALSE(hasGone);
        }
    };
    bool isGone = false;
    // The test keeps no reference to the panel, so nothing here delays its deletion.
    popUps.createPanel(make<SelfClosingPanel>(isGone), {});
    play(0.05);
    EXPECT_TRUE(isGone);
}

TEST_F(PopUpManagerTest, a_panel_can_close_while_it_is_created)
{
    const Ref<TestPanel> panel = make<TestPanel>();
    // Runs inside `createPanel`, before that call has returned.
    panel->onCreated = [](TestPanel& own) { own.close(); };
    popUps.createPanel(panel, {});
    play(1);
    // Even so, listeners get one opening and one closing event, in this order.
    EXPECT_EQ(events, "oc");
    EXPECT_EQ(popUps.panelsNo(), 0);
    EXPECT_EQ(popUps.displayRoot().childCount(), 0u);
}

TEST_F(PopUpManagerTest, a_panel_that_is_not_removed_can_be_opened_again_even_while_it_closes)
{
    const Ref<TestPanel> panel = open();
    play(1);
    // With `false` the panel is hidden at the end and not disposed, so it can be opened again.
    popUps.closePanel(panel.get(), false);
    play(0.1);
    // Comes 0.1 s into the fade. The closing must be abandoned, or its end would hide the panel
    // that is open again.
    popUps.openPanel(*panel);
    play(1);
    EXPECT_TRUE(panel->isVisible());
    EXPECT_EQ(panel->alpha(), 1);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    popUps.closePanel(panel.get(), false);
    play(1);
    EXPECT_FALSE(panel->isVisible());
    EXPECT_FALSE(panel->isDisposed());
}

TEST_F(PopUpManagerTest, panels_stay_centred_when_the_stage_changes_its_size)
{
    const Ref<TestPanel> panel = open();
    play(1);
    // (400 − 100) / 2 = 150 and (300 − 60) / 2 = 120.
    EXPECT_EQ(panel->position(), (Point{150, 120}));
    AlignUtil::STAGE_WIDTH = 300;
    AlignUtil::STAGE_HEIGHT = 400;
    dispatcher.send(ScreenEvent::RESIZE);
    // (300 − 100) / 2 = 100 and (400 − 60) / 2 = 170, at once and without moving the clock.
    EXPECT_EQ(panel->position(), (Point{100, 170}));
    // The background lies below the panel and is thus child 0; it must cover the new stage.
    const Rect background = popUps.displayRoot().childAt(0)->bounds();
    EXPECT_EQ(background.width, 300);
    EXPECT_EQ(background.height, 400);
}

// The button counts its presses and doesn't close the panel, so tests can tell a press from a
// closed panel.
struct PanelWithCloseButton : TestPanel {
    using Panel::closeButton;
    int presses = 0;

    void createChildren() override
    {
        TestPanel::createChildren();
        closeButton = addChild(Button::createButton(Texture::ofColor(10, 10, 0), [this] { ++presses; }));
    }
};

TEST_F(PopUpManagerTest, the_back_key_closes_a_panel_only_if_its_close_button_can_be_pressed)
{
    const auto panel = popUps.createPanel(make<PanelWithCloseButton>(), {});
    Button& button = *panel->closeButton;
    // Each function switches off one condition for a press. For the alpha, `false` becomes 0 and
    // `true` becomes 1.
    const std::function<void(bool)> pressableSetters[] = {
        [&](bool is) { button.setVisible(is); }, [&](bool is) { button.setAlpha(is); },
        [&](bool is) { button.setEnabled(is); }, [&](bool is) { button.setTouchable(is); }};
    for (const auto& setPressable : pressableSetters) {
        setPressable(false);
        dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
        EXPECT_EQ(popUps.panelsNo(), 1);
        setPressable(true);
    }
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(popUps.panelsNo(), 0);
}

TEST_F(PopUpManagerTest, the_back_key_closes_the_topmost_panel_or_leaves_the_screen)
{
    int left = 0;
    dispatcher.addListener<AppUIEvent>(AppUIEvent::LEAVE_SCREEN, *root, [&](const AppUIEvent&) { ++left; });
    const auto store = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = PopUpManager::panelFade()});
    popUps.createPanel(make<PanelWithCloseButton>(),
                       {.transition = PopUpManager::panelFade(), .lockBackground = false});
    play(1);
    // The second press must be swallowed and not passed on to the store below.
    for (int tap = 0; tap < 2; ++tap) // the second press comes while the panel is closing
        dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_FALSE(store->isDisposed());
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    play(1);
    EXPECT_TRUE(store->isDisposed());
    EXPECT_EQ(left, 0);
    // No panel is open any more, so this press is the first that leaves the screen.
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    EXPECT_EQ(left, 1);
}

TEST_F(PopUpManagerTest, buttons_on_a_closing_panel_cannot_be_pressed)
{
    const auto panel = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = panel->closeButton->bounds(*root).center();
    // The finger goes down while the panel is open and is lifted when it is closing; neither this
    // nor the whole tap after it may count.
    press(button, 1);
    popUps.closePanel(panel.get(), false);
    lift(button, 1);
    tap(button);
    EXPECT_EQ(panel->presses, 0);
    play(1);
    // The panel was hidden without being disposed, so the same button is tested again.
    popUps.openPanel(*panel);
    play(1);
    tap(button);
    EXPECT_EQ(panel->presses, 1) << "the button works again when the panel is open again";
}

TEST_F(PopUpManagerTest, opening_a_panel_cancels_presses_of_buttons_below_it)
{
    const auto below = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = below->closeButton->bounds(*root).center();
    press(button, 2);
    // Opens between press and lift. The finger is still on the button below, but lifting it must
    // no longer trigger that button.
    const Ref<TestPanel> above = open();
    lift(button, 2);
    EXPECT_EQ(below->presses, 0);
    popUps.removePanel(*above);
    tap(button);
    EXPECT_EQ(below->presses, 1);
}

/// The close buttons of the two panels are at the same position.
TEST_F(PopUpManagerTest, a_double_tap_on_the_close_button_does_not_close_the_panel_below)
{
    const auto below = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = PopUpManager::panelFade()});
    const auto above = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = PopUpManager::panelFade()});
    play(1);
    const Point button = above->closeButton->bounds(*root).center();
    popUps.closePanel(above.get());
    // `tapImmediately` doesn't wait as `tap` does, so both taps come shortly after the closing
    // began, as in a hasty double tap.
    for (int i = 0; i < 2; ++i, play(0.1))
        tapImmediately(button);
    EXPECT_EQ(below->presses, 0);
    // `tap` first waits until a press counts again, which shows that the button was blocked only
    // for a time.
    tap(button);
    EXPECT_EQ(below->presses, 1);
}

/// The panel opens below the finger that has just opened it.
TEST_F(PopUpManagerTest, a_double_tap_does_not_press_buttons_of_the_panel_that_it_opens)
{
    for (const PanelTransition& transition : {PopUpManager::panelFade(), PopUpManager::panelSlideBottom()}) {
        const auto panel = popUps.createPanel(make<PanelWithCloseButton>(), {.transition = transition});
        // Computed anew for each tap, because the button moves along while the panel slides in.
        const auto button = [&] { return panel->closeButton->bounds(*root).center(); };
        // A tap takes 2 · 0.017 s and the pause 0.02 s, so the five rounds cover about 0.27 s
        // after the opening.
        for (int i = 0; i < 5; ++i, play(0.02))
            tapImmediately(button());
        EXPECT_EQ(panel->presses, 0);
        tap(button());
        EXPECT_EQ(panel->presses, 1);
        popUps.removePanel(*panel);
    }
}

TEST_F(PopUpManagerTest, an_alert_sends_the_event_of_the_pressed_button_and_closes)
{
    // The appearance must be set before `createAlert`, which gets only the texts and the choice of
    // buttons.
    GenericAlert::GENERIC_ALERT = GenericAlert::Appearance{.supportTexture = Texture::ofColor(200, 100, 0x808080),
                                                           .buttonTexture = Texture::ofColor(60, 20, 0xffffff),
                                                           .yesButton = "Yes",
                                                           .noButton = "No",
                                                           .buttonsGap = 10};
    const Ref<OAlert> alert = GenericAlert::createAlert("Leave?", OAlert::YES | OAlert::NO, "", Point());
    std::string answer;
    alert->addListener<AlertEvent>(AlertEvent::ON_YES, *this, [&](const auto&) { answer += "yes"; });
    alert->addListener<AlertEvent>(AlertEvent::ON_NO, *this, [&](const auto&) { answer += "no"; });
    play(0.5);
    // The last child holds the buttons. A point 5 units inside its right edge hits the second one,
    // "No".
    const Rect buttons = alert->childAt(alert->childCount() - 1)->bounds(*root);
    tap({buttons.right() - 5, buttons.y + 5});
    play(0.5);
    EXPECT_EQ(answer, "no");
    EXPECT_EQ(popUps.panelsNo(), 0);
}

TEST_F(PopUpManagerTest, a_panel_that_closes_before_its_content_is_ready_is_never_shown)
{
    // Doesn't announce its content by itself; the using-declaration lets the test do so at a
    // moment of its choice.
    struct SlowPanel : Panel {
        using Panel::announceContentReady;
    };
    const auto slow = popUps.createPanel(make<SlowPanel>(), {.transition = PopUpManager::panelFade()});
    popUps.closePanel(slow.get());
    // The content becomes ready after the panel was closed and must not open it any more.
    slow->announceContentReady();
    play(1);
    EXPECT_TRUE(slow->isDisposed());
    // There was no opening, so only the closing is reported.
    EXPECT_EQ(events, "c");
    EXPECT_EQ(popUps.lockingPanelsNo(), 0);
}

TEST_F(PopUpManagerTest, transitions_with_duration_0_end_immediately)
{
    for (const PanelTransition& transition : {PopUpManager::panelFade(), PopUpManager::panelNoSlide()}) {
        events.clear();
        // Both durations are 0, so the panel must be opaque directly after this call, without a
        // frame in between.
        const auto panel = popUps.createPanel(make<TestPanel>(), {.transition = transition, .durations = {0, 0}});
        EXPECT_EQ(panel->alpha(), 1);
        popUps.closePanel(panel.get());
        play(1);
        EXPECT_EQ(events, "oc");
        EXPECT_TRUE(panel->isDisposed());
    }
}

TEST_F(PopUpManagerTest, an_animated_panel_moves_to_its_new_position_when_the_device_is_rotated)
{
    const Ref<TestPanel> opening = open(PopUpManager::panelSlideBottom());
    play(0.1);
    AlignUtil::STAGE_WIDTH = 300;
    AlignUtil::STAGE_HEIGHT = 400;
    dispatcher.send(ScreenEvent::RESIZE);
    play(1);
    // The slide was under way when the size changed, yet it ends at the centre of the new stage:
    // (300 − 100) / 2 and (400 − 60) / 2.
    EXPECT_EQ(opening->position(), (Point{100, 170}));

    AlignUtil::STAGE_WIDTH = 400;
    AlignUtil::STAGE_HEIGHT = 600;
    dispatcher.send(ScreenEvent::RESIZE);
    popUps.closePanel(opening.get());
    play(0.017);
    // The new centre is at (600 − 60) / 2 = 270, and after a single frame of closing the panel has
    // hardly left it.
    EXPECT_NEAR(opening->y(), 270, 5) << "the panel must not jump to its old position";

    // A change of size during the closing cuts the animation short: the panel is hidden at once
    // and disposed afterwards.
    dispatcher.send(ScreenEvent::RESIZE);
    EXPECT_FALSE(opening->isVisible()) << "a closing panel must not go on at its old position";
    play(1);
    EXPECT_TRUE(opening->isDisposed());
}

TEST_F(PopUpManagerTest, the_back_key_ignores_hidden_panels)
{
    const auto settings = popUps.createPanel(make<PanelWithCloseButton>(), {.lockBackground = false});
    // Hides the panel and keeps it. The back key must not choose it, or it would be disposed and
    // could not be opened again.
    popUps.closePanel(settings.get(), false);
    dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
    ASSERT_FALSE(settings->isDisposed());
    popUps.openPanel(*settings);
    EXPECT_TRUE(settings->isVisible());
}

TEST_F(PopUpManagerTest, a_panel_inside_another_one_is_not_opened_by_the_events_of_that_one)
{
    const Ref<TestPanel> outer = open();
    // The inner panel is a child of the outer one and waits for an explicit `openPanel`, because
    // `autoOpen` is off.
    const auto inner =
        popUps.createPanel(make<TestPanel>(), {.lockBackground = false, .holder = outer.get(), .autoOpen = false});
    EXPECT_EQ(events, "o");
    EXPECT_FALSE(inner->isVisible());
    popUps.openPanel(*inner);
    EXPECT_EQ(events, "oo");
}

TEST_F(PopUpManagerTest, a_panel_can_close_in_a_listener_of_its_opening_events)
{
    // Two events and two transitions give four cases; without a transition both events belong to
    // an opening that takes no time.
    for (const auto& type : {PanelEvent::ON_OPEN_TRANSITION_START, PanelEvent::ON_OPEN_TRANSITION_COMPLETE})
        for (const PanelTransition& transition : {PanelTransition(), PopUpManager::panelFade()}) {
            const Ref<TestPanel> panel = make<TestPanel>();
            // Captures a plain pointer: a `Ref` stored in the panel's own listener would keep the
            // panel alive through itself.
            panel->addListener<PanelEvent>(type, *this, [own = panel.get()](const PanelEvent&) { own->close(); });
            popUps.createPanel(panel, {.transition = transition});
            play(1);
            EXPECT_TRUE(panel->isDisposed());
            EXPECT_EQ(popUps.panelsNo(), 0);
            EXPECT_EQ(popUps.displayRoot().childCount(), 0u);
        }
}

TEST_F(PopUpManagerTest, closing_panels_after_the_background_was_removed_by_force_does_not_affect_later_panels)
{
    const Ref<TestPanel> below = open(), above = open();
    // Takes away the background while both panels stay open, so they no longer hold a share in it.
    popUps.removeBackgroundScreenForced();
    play(1);
    EXPECT_EQ(order({{below.get(), 'a'}, {above.get(), 'b'}}), "ab");
    const Ref<TestPanel> later = open();
    popUps.closePanel(above.get());
    popUps.closePanel(below.get());
    play(1);
    // Only the new panel counts. If closing the two older ones lowered the number again, the new
    // panel would lose its background.
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(order({{later.get(), 'c'}}), "_c");
}

TEST_F(PopUpManagerTest, panels_that_are_not_modal_are_not_counted)
{
    const Ref<TestPanel> settings = open(PopUpManager::panelFade(), false);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(popUps.panelsNo() + popUps.lockingPanelsNo(), 0);
        popUps.closePanel(settings.get(), false);
        // Waits 0.1 s in the first round and 1.1 s in the second.
        play(0.1 + i); // first while the panel is closing, then when it is closed
        popUps.openPanel(*settings);
    }
    // Despite its name, this spares panels that are not modal.
    popUps.closeAllPanels();
    play(1);
    EXPECT_FALSE(settings->isDisposed());
}

TEST_F(PopUpManagerTest, a_disposed_panel_removes_its_background)
{
    const Ref<TestPanel> below = open(), panel = open();
    // Disposes the panel directly instead of closing it through `popUps`, which must still update
    // its numbers and move the background at once.
    panel->dispose();
    EXPECT_EQ(popUps.panelsNo(), 1);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(order({{below.get(), 'a'}}), "_a");
    // The panel has been taken into account already; removing it again must not lower the number
    // for the panel below.
    popUps.removePanel(*panel);
    EXPECT_EQ(popUps.lockingPanelsNo(), 1);
    EXPECT_EQ(events, "oo");
}

TEST_F(PopUpManagerTest, a_modal_panel_that_is_opened_again_while_it_closes_is_counted_again)
{
    const Ref<TestPanel> panel = open();
    play(1);
    popUps.closePanel(panel.get());
    play(0.1);
    // Interrupts a closing that would have disposed the panel; it must survive and count as open,
    // once.
    popUps.openPanel(*panel);
    play(1);
    EXPECT_EQ(popUps.panelsNo(), 1);
    panel->close();
    play(1);
    EXPECT_EQ(popUps.panelsNo(), 0);
    // The second closing is not interrupted and disposes the panel as usual.
    EXPECT_TRUE(panel->isDisposed());
}

TEST_F(PopUpManagerTest, a_panel_that_replaces_another_one_plays_only_the_opening_sound)
{
    SoundsManager sounds;
    for (const char* name : {"come", "go"})
        sounds.loadSound(name, make<SoundClip>(std::vector<float>(441, 0.2f)));
    std::string played;
    // Logs the sounds in the order in which they are played.
    sounds.onPlay = [&played](const std::string& id, const SoundChannel&) { played += id + " "; };
    PopUpManager::PANEL_OPEN_SOUND = "come";
    PopUpManager::PANEL_CLOSE_SOUND = "go";

    Ref<TestPanel> panel = open();
    play(1);
    // The next panel opens right after this, without a frame in between, so the closing sound must
    // be left out although `close` came first.
    panel->close();
    panel = open();
    play(1);
    const Ref<TestPanel> next = open();
    // Here the order is reversed: the new panel is open before the old one closes, and again "go"
    // must not be heard.
    panel->close();
    play(1);
    EXPECT_EQ(played, "come come come ");
    // Nothing replaces this panel, so its closing is heard.
    next->close();
    play(1);
    EXPECT_EQ(played, "come come come go ");
}

} // namespace
