/*
 * Stress test that mixes panels, alerts, tooltips, touches, screen changes and resizes in random
 * order and then checks that everything can be closed. For each seed it creates one panel, runs 80
 * random actions with short pauses, closes what is left and compares the counters of the managers
 * with zero. The panels report by themselves if a callback reaches them after disposal. `panels`
 * keeps a reference to every panel of the current seed, closed and disposed ones included, so
 * later actions also hit panels that are already gone.
 */
#include "codec/Picture.h"
#include "core/StageTest.h"
#include "events/AppUIEvent.h"
#include "events/PanelEvent.h"
#include "managers/ScreensManager.h"
#include "time/Timer.h"
#include "ui/GenericAlert.h"

#include <fstream>
#include <random>

namespace {

/// A panel with a tween, timers, listeners and a photo that is loading. The test fails if one of their callbacks is
/// called after the panel was disposed.
struct BusyPanel : Panel {
    using Panel::announceContentReady;
    // Must be set before the children are created, because it decides there when the content is
    // announced.
    bool isSlow = false;

    void createChildren() override
    {
        const Ref<Image> photo = addChild(make<Image>(Texture::ofColor(80, 60, 0)));
        // The photo is loaded on behalf of this panel, which may be disposed before the loading
        // ends.
        AssetsManager::current().loadPhoto(*this, "/photo.png", photo.get());
        // The close button is the second child after the photo. `randomPoint` and the tooltip
        // action rely on this index 1.
        closeButton = addChild(Button::createButton(Texture::ofColor(30, 30, 0), [this] { close(); }));
        ToolTipManager::current().assignToolTip("Closes it", *closeButton);
        // The tween, the delay and the timer end after 0.4, 0.2 and 0.15 seconds, while the test
        // pauses for at most 0.15 seconds between actions. So a panel is often disposed while some
        // of them are pending.
        tween(*photo, 0.4, {.rotation = 1}).then(&BusyPanel::expectNotDisposed);
        later(0.2, &BusyPanel::expectNotDisposed);
        timer(150ms, &BusyPanel::expectNotDisposed);
        listen(*dispatcher, ScreenEvent::RESIZE, &BusyPanel::expectNotDisposed);
        for (const auto& type : {PanelEvent::ON_OPEN_TRANSITION_START, PanelEvent::ON_OPEN_TRANSITION_COMPLETE,
                                 PanelEvent::ON_CLOSE_TRANSITION_START})
            listen(*this, type, &BusyPanel::expectNotDisposed);
        if (isSlow)
            later(0.15, &BusyPanel::announceContentReady);
        else
            announceContentReady();
    }
    void onResize() override { expectNotDisposed(); }
    void expectNotDisposed() { EXPECT_FALSE(isDisposed()); }
};

// Both screens need and unload the same file that the panels load, so changing screens can
// interfere with a photo that a panel is loading.
struct BusyScreen : Screen {
    std::vector<std::string> getRequiredAssets(const InitObject&) override { return {"/photo.png"}; }
    std::vector<std::string> getAssetsToUnload() override { return {"/photo.png"}; }
};

/// Opens, closes and touches panels, changes screens and rotates the device in a random order.
struct RandomActionsTest : StageTest {
    // Shares the layers, the dispatcher and the assets of the base class, which are constructed
    // earlier, so panels and screens act on the same stage.
    ScreensManager screens{layers, dispatcher, assets, LayersManager::SCREENS_LAYER};
    std::mt19937 chance;
    std::vector<Ref<Panel>> panels;

    void SetUp() override
    {
        // A white picture of 2 by 2 pixels with 4 bytes each, hence 16 bytes. The temporary stream
        // is closed at the end of the statement, so the file is complete before anything loads it.
        std::ofstream(path() + "/photo.png", std::ios::binary)
            << Picture::writePng({2, 2, std::vector<uint8_t>(16, 255)});
        ScreensManager::LOADING_POLICY = ScreensManager::LOAD_AND_UNLOAD;
        GenericAlert::GENERIC_ALERT = GenericAlert::Appearance{.supportTexture = Texture::ofColor(200, 100, 0),
                                                               .buttonTexture = Texture::ofColor(90, 60, 0)};
        screens.registerScreen("map", make<BusyScreen>());
        screens.registerScreen("shop", make<BusyScreen>());
    }

    // Returns a number from 0 to `count` - 1. `count` must be positive, since the remainder of a
    // division by zero is undefined; `randomPanel` therefore needs at least one panel.
    int randomBelow(int count) { return static_cast<int>(chance() % static_cast<unsigned>(count)); }
    Panel& randomPanel() { return *panels[static_cast<size_t>(randomBelow(static_cast<int>(panels.size())))]; }
    /// Returns the center of a button in three of four cases, otherwise any point on the stage.
    Point randomPoint()
    {
        // A disposed or unusual panel may have no second child; then a random point is used
        // instead.
        const DisplayObject* button = randomPanel().childAt(1);
        return button && randomBelow(4) != 0 ? button->bounds(*root).center()
                                             : Point{double(randomBelow(400)), double(randomBelow(300))};
    }

    void create()
    {
        const PanelTransition transitions[] = {
            {}, PopUpManager::panelSlideBottom(), PopUpManager::panelNoSlide(), PopUpManager::panelFade()};
        // Covers durations left at their default, transitions without any length, and an extremely
        // short one paired with a normal one.
        const std::vector<double> durations[] = {{}, {0, 0}, {0.001, 0.3}};
        const Ref<BusyPanel> panel = make<BusyPanel>();
        panel->isSlow = randomBelow(3) == 0;
        // The numbers passed to `randomBelow` for the two arrays must match their lengths, 4 and
        // 3. One panel in four is not opened automatically and one in three does not lock the
        // background, on average.
        panels.push_back(popUps.createPanel(panel, {.transition = transitions[randomBelow(4)],
                                                    .lockBackground = randomBelow(3) != 0,
                                                    .autoOpen = randomBelow(4) != 0,
                                                    .durations = durations[randomBelow(3)]}));
    }

    void doRandomAction()
    {
        // Creating a panel has two chances in 16 and pressing has three, for 13 to 15, so that
        // there is enough to act on; the other actions have one each.
        switch (randomBelow(16)) {
        case 0:
        case 1:
            return create();
        case 2:
            panels.push_back(GenericAlert::createAlert("Leave?", randomBelow(16)));
            return;
        case 3:
            return randomPanel().close();
        case 4:
            // The panel may be closed, closing or disposed already, and the managers have to cope
            // with that. The same holds for opening, disposing and removing below.
            return popUps.closePanel(&randomPanel(), randomBelow(2) == 0);
        case 5:
            return popUps.openPanel(randomPanel());
        case 6:
            return randomBelow(2) == 0 ? randomPanel().dispose() : popUps.removePanel(randomPanel());
        case 7:
            return dispatcher.send(AppUIEvent::PRESS_BACK_BUTTON);
        case 8:
            // The sizes are swapped before the event is sent, so that listeners already see the
            // turned stage.
            std::swap(AlignUtil::STAGE_WIDTH.change(), AlignUtil::STAGE_HEIGHT.change());
            return dispatcher.send(ScreenEvent::RESIZE);
        case 9:
            return dispatcher.send(ScreenEvent::CHANGE_SCREEN, {randomBelow(2) == 0 ? "map" : "shop"});
        case 10:
            if (DisplayObject* target = randomPanel().childAt(1))
                toolTips.clearToolTip(*target);
            return;
        case 11:
            return move(randomPoint(), randomBelow(2));
        case 12:
            // The finger may not be down at all, so moves and lifts without a press are covered
            // too.
            return lift(randomPoint(), randomBelow(2));
        default:
            return press(randomPoint(), randomBelow(2));
        }
    }

    void endAll()
    {
        // Releases the two fingers that the random actions use, so that no touch is left open when
        // the panels close.
        for (const int finger : {0, 1})
            lift({}, finger);
        popUps.closeAllPanels();
        // Lets the closing transitions run before the remaining panels, such as those that were
        // never opened, are closed one by one.
        play(1);
        for (const Ref<Panel>& panel : panels) // `closeAllPanels` only closes open modal panels
            popUps.closePanel(panel.get());
        play(2);
    }
};

TEST_F(RandomActionsTest, all_panels_and_tooltips_can_be_closed_after_random_actions)
{
    // Stops after the first seed that fails; the trace names it in the message.
    for (unsigned seed = 0; seed < 60 && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        // Restarts the random numbers, so that the choices of a run depend on its seed and not on
        // how many numbers earlier runs used.
        chance.seed(seed);
        // The random actions pick from `panels`, which must not be empty.
        create();
        for (int i = 0; i < 80; ++i) {
            doRandomAction();
            play(randomBelow(4) * 0.05);
            // A negative number would mean that a panel gave up its lock twice. This is checked
            // after each action, so the failure shows up close to its cause.
            ASSERT_GE(popUps.lockingPanelsNo(), 0);
        }
        endAll();
        EXPECT_EQ(popUps.panelsNo(), 0);
        EXPECT_EQ(popUps.lockingPanelsNo(), 0);
        EXPECT_EQ(popUps.displayRoot().childCount(), 0u);
        EXPECT_EQ(layers.numChildren(LayersManager::TOP_LAYER), 0) << "tooltips";
        EXPECT_TRUE(ToolTipManager::canDo());
        // Empty counters are not enough: each panel must really be disposed, which can still be
        // asked because the list holds references.
        for (const Ref<Panel>& panel : panels)
            EXPECT_TRUE(panel->isDisposed());
        // The next seed must start without the disposed panels of this one.
        panels.clear();
    }
}

} // namespace
