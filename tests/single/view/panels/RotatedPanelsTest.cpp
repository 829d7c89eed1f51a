#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "ui/Panel.h"

namespace {

/// Returns all texts of a view with their positions. Digits and dots are removed, because they change in countdowns and
/// animations.
std::string textsOf(const Container& view)
{
    const auto isMoving = [](char letter) { return letter == '.' || (letter >= '0' && letter <= '9'); };
    std::string all;
    for (const Ref<DisplayObject>& child : view.children())
        if (const auto* field = dynamic_cast<const TextField*>(child.get())) {
            const Rect bounds = field->bounds(Context::stage());
            std::string text = field->text();
            std::erase_if(text, isMoving);
            all += text + " at " + std::to_string(std::lround(bounds.x / 4)) + ", " +
                   std::to_string(std::lround(bounds.y / 4)) + '\n';
        } else if (const auto* container = dynamic_cast<const Container*>(child.get())) {
            all += textsOf(*container);
        }
    return all;
}

struct RotatedPanelsTest : testing::Test {
    const TestFolder folder;
    GameServer server{SERVER_OPTIONS};
    GameRun run{server.address(), folder, {720, 1560}};

    std::string open(std::string_view name, const std::string& example)
    {
        Random::current().seed(1);
        EventsMap::current().open(name, example);
        run.play(2);
        return textsOfPanel();
    }
    static std::string textsOfPanel()
    {
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        return panel ? textsOf(*panel) : "";
    }
    void close()
    {
        PopUpManager::current().closeAllPanels();
        run.play(1);
    }
};

} // namespace

TEST_F(RotatedPanelsTest, a_rotated_panel_looks_the_same_as_a_panel_that_opens_in_this_orientation)
{
    run.play(6);
    run.loadPanelAssets();
    for (const std::string_view name : EventsMap::panelNames()) {
        if (name == "tutorialPanel") // tutorials close when the device is rotated, and open again later
            continue;
        // the first example of this panel contains a tooltip
        const bool hasToolTip = name == OpenPanelEvent::EGL_LEVEL_START_PANEL.name;
        const std::string example = hasToolTip ? "oneGift" : EventsMap::examples(name).front().name;
        const std::string upright = open(name, example);
        Window::current().resize(1560, 720);
        run.play(3);
        const std::string rotated = textsOfPanel();
        close();
        EXPECT_EQ(rotated, open(name, example)) << name;
        Window::current().resize(720, 1560);
        run.play(3);
        EXPECT_EQ(textsOfPanel(), upright) << name << ", rotated back";
        close();
    }
}
