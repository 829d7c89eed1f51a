// Tests taps that are too early and slow taps on the buttons of all panels.
#include "LevelPlayer.h"
#include "RandomPlayer.h"
#include "managers/ToolTipManager.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

struct PanelTapsTest : GameTest {
    /// Returns the buttons of the topmost panel. Buttons without a name are skipped, because they belong to rows of a
    /// list.
    static std::vector<Ref<Button>> buttons()
    {
        std::vector<Ref<Button>> all;
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        for (Button* button : RandomPlayer::tappableButtons())
            if (panel && button->isDescendantOf(*panel) && !button->name.empty())
                all.emplace_back(button);
        return all;
    }
    static Point centerOf(const Button& button) { return button.bounds(Context::stage()).center(); }
    /// Touches a button for some seconds without lifting the finger. Returns whether the button accepts the touch.
    bool press(const Button& button, double seconds)
    {
        Touches::current().begin(1, centerOf(button));
        run->play(seconds);
        const bool isDown =
            button.currentState() == Button::DOWN_STATE || button.currentState() == Button::SELECTED_DOWN_STATE;
        const bool isAccepted = isDown && ToolTipManager::canDo();
        Touches::current().cancelAll();
        run->play(0.02);
        return isAccepted;
    }
};

TEST_F(PanelTapsTest, buttons_ignore_early_taps_and_accept_slow_ones)
{
    run->loadPanelAssets();
    // some panels need a running level
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3));
    for (const std::string_view name : EventsMap::panelNames())
        for (const EventsMap::ExampleInfo& state : EventsMap::panelExamples(name)) {
            SCOPED_TRACE(std::string(name) + " " + std::string(state.name));
            EventsMap::current().open(name, state.name);
            const auto isPanelVisible = [] {
                const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
                return panel && panel->isVisible();
            };
            for (int moment = 0; moment < 50 && !isPanelVisible(); ++moment)
                run->play(0.02);
            run->play(0.05);
            for (const Ref<Button>& button : buttons())
                EXPECT_FALSE(press(*button, 0.02)) << button->name << " immediately";
            run->play(state.screenshotDelay + 1);
            for (const Ref<Button>& button : buttons())
                EXPECT_TRUE(press(*button, 0.7)) << button->name << " after a long touch";
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
}

} // namespace
