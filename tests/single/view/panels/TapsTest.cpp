// Fingers on the buttons of all panels: too early, and slowly.
#include "LevelPlayer.h"
#include "RandomPlayer.h"
#include "controller/EventsMap.h"
#include "managers/ToolTipManager.h"
#include "single/GameTest.h"
#include "ui/Panel.h"

namespace {

struct PanelTapsTest : GameTest {
    /// Of the topmost panel. What has no name is a part of a row that is chosen at the first touch.
    static std::vector<Ref<Button>> buttons()
    {
        std::vector<Ref<Button>> all;
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        for (Button* button : RandomPlayer::buttons())
            if (panel && button->isInside(*panel) && !button->name.empty())
                all.emplace_back(button);
        return all;
    }
    static Point middleOf(const Button& button) { return button.bounds(Context::stage()).center(); }
    /// Whether that presses it; it is not lifted.
    bool press(const Button& button, double seconds)
    {
        Touches::current().begin(1, middleOf(button));
        run->play(seconds);
        const bool isDown =
            button.currentState() == Button::DOWN_STATE || button.currentState() == Button::SELECTED_DOWN_STATE;
        const bool counts = isDown && ToolTipManager::canDo();
        Touches::current().cancelAll();
        run->play(0.02);
        return counts;
    }
};

TEST_F(PanelTapsTest, no_button_takes_a_tap_before_it_was_seen_and_all_take_slow_ones)
{
    run->loadPanels();
    ASSERT_TRUE(LevelPlayer([this](double seconds) { run->play(seconds); }).openLevel(3)); // some are about a level
    for (const std::string_view name : EventsMap::names())
        for (const EventsMap::State& state : EventsMap::examples(name)) {
            SCOPED_TRACE(std::string(name) + " " + std::string(state.name));
            EventsMap::current().open(name, state.name);
            const auto isSeen = [] {
                const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
                return panel && panel->isVisible();
            };
            for (int moment = 0; moment < 50 && !isSeen(); ++moment)
                run->play(0.02);
            run->play(0.05);
            for (const Ref<Button>& button : buttons())
                EXPECT_FALSE(press(*button, 0.02)) << button->name << " at once";
            run->play(state.seconds + 1);
            for (const Ref<Button>& button : buttons())
                EXPECT_TRUE(press(*button, 0.7)) << button->name << " slowly";
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
}

} // namespace
