#include "display/Image.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "ui/Panel.h"

#include <map>

namespace {

/// Returns all texts of a view with their positions, and its pictures. Digits and dots are removed, because they change
/// in countdowns and animations. Of several pictures with the same name, only the topmost one counts.
std::string contentsOf(const Container& view)
{
    std::map<std::string, Point> pictures; // name and position of the texture
    const auto isMoving = [](char letter) { return letter == '.' || (letter >= '0' && letter <= '9'); };
    std::string all;
    for (const Ref<DisplayObject>& child : view.children())
        if (const auto* field = dynamic_cast<const TextField*>(child.get())) {
            const Rect bounds = field->bounds(Context::stage());
            std::string text = field->text();
            std::erase_if(text, isMoving);
            all += text + " at " + std::to_string(std::lround(bounds.x / 4)) + ", " +
                   std::to_string(std::lround(bounds.y / 4)) + '\n';
        } else if (const auto* image = dynamic_cast<const Image*>(child.get()); image && image->texture()) {
            if (!image->name.empty() && image->isVisible())
                pictures[image->name] = {image->texture()->areaInPage().x, image->texture()->areaInPage().y};
        } else if (const auto* container = dynamic_cast<const Container*>(child.get())) {
            all += contentsOf(*container);
        }
    for (const auto& [name, place] : pictures)
        all += name + " with the picture at " + std::to_string(place.x) + ", " + std::to_string(place.y) + '\n';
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
        return contentsOfPanel();
    }
    static std::string contentsOfPanel()
    {
        const Panel* panel = PopUpManager::current().getTopPanel<Panel>();
        return panel ? contentsOf(*panel) : "";
    }
    void close()
    {
        PopUpManager::current().closeAllPanels();
        run.play(1);
    }
};

} // namespace

/// Device that is rotated, foldable that is unfolded, upright and held wide, window beside another app.
TEST_F(RotatedPanelsTest, a_panel_looks_the_same_after_a_change_of_size_as_if_it_opens_in_this_size)
{
    constexpr std::pair<int, int> SIZES[] = {{720, 1560}, {1560, 720}, {1560, 1400}, {1400, 1560}, {720, 1560}};
    run.play(6);
    run.loadPanelAssets();
    for (const std::string_view name : EventsMap::panelNames()) {
        if (name == "tutorialPanel") // tutorials close when the device is rotated, and open again later
            continue;
        // the first example of this panel contains a tooltip
        const bool hasToolTip = name == OpenPanelEvent::EGL_LEVEL_START_PANEL.name;
        const std::string example = hasToolTip ? "oneGift" : EventsMap::examples(name).front().name;
        open(name, example);
        for (const auto& [width, height] : SIZES) {
            Window::current().resize(width, height);
            run.play(3);
            const std::string resized = contentsOfPanel();
            close();
            EXPECT_EQ(resized, open(name, example)) << name << " in " << width << "x" << height;
        }
        close();
    }
}
