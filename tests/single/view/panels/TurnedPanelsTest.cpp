/*
 * Opens the panels listed by EventsMap in a tall window, turns the window while the panel is open,
 * and compares the texts and their places with those of the same panel opened in the wide window.
 * Then it turns the window back and compares with the first upright picture. The comparison works
 * on strings from writing(), so a failure shows which text is missing or has moved.
 */
#include "controller/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "ui/Panel.h"

namespace {

/// What is written, and where, without numbers that count and dots that run.
std::string writing(const Container& view)
{
    const auto isMoving = [](char letter) { return letter == '.' || (letter >= '0' && letter <= '9'); };
    std::string all;
    for (const Ref<DisplayObject>& child : view.children())
        if (const auto* field = dynamic_cast<const TextField*>(child.get())) {
            const Rect place = field->bounds(Context::stage());
            std::string text = field->text();
            std::erase_if(text, isMoving);
            // Places are compared in steps of 4 units, so small differences in the layout don't
            // count: 99 and 101 both become 25.
            all += text + " at " + std::to_string(std::lround(place.x / 4)) + ", " +
                   std::to_string(std::lround(place.y / 4)) + '\n';
        } else if (const auto* container = dynamic_cast<const Container*>(child.get())) {
            all += writing(*container);
        }
    return all;
}

struct TurnedPanelsTest : testing::Test {
    const TestFolder folder;
    GameServer server{SERVER};
    GameRun run{server.address(), folder, {720, 1560}};

    std::string open(std::string_view name, const std::string& example)
    {
        // The same seed before each opening makes a panel that chooses at random choose the same
        // again; otherwise the strings would differ without any turn.
        Random::current().seed(1);
        EventsMap::current().open(name, example);
        run.play(2);
        return written();
    }
    static std::string written()
    {
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        return panel ? writing(*panel) : "";
    }
    void close()
    {
        PopUpManager::current().closeAllPanels();
        run.play(1);
    }
};

} // namespace

TEST_F(TurnedPanelsTest, a_panel_that_is_turned_looks_as_if_it_had_been_opened_so)
{
    run.play(6);
    run.loadPanels();
    for (const std::string_view name : EventsMap::names()) {
        if (name == "tutorialPanel") // a hint goes, and whoever gave it comes again
            continue;
        const bool hasToolTip = name == OpenPanelEvent::EGL_LEVEL_START_PANEL.name; // in its first example
        const std::string example = hasToolTip ? "oneGift" : EventsMap::examples(name).front().name;
        const std::string upright = open(name, example);
        Window::current().resize(1560, 720);
        run.play(3);
        const std::string turned = written();
        close();
        EXPECT_EQ(turned, open(name, example)) << name;
        Window::current().resize(720, 1560);
        run.play(3);
        EXPECT_EQ(written(), upright) << name << ", turned back";
        close();
    }
}
