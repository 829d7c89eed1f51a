#include "display/Image.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "text/TextField.h"
#include "time/Random.h"
#include "ui/Panel.h"

#include <map>
#include <set>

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
            if (const auto* button = dynamic_cast<const Button*>(container))
                all += button->name + (button->isEnabled() ? " is enabled" : " is disabled") +
                       (button->isSelected() ? " and selected\n" : "\n");
            all += contentsOf(*container);
        }
    for (const auto& [name, place] : pictures)
        all += name + " with the picture at " + std::to_string(place.x) + ", " + std::to_string(place.y) + '\n';
    return all;
}

/// Examples of panels that change by themselves: a tooltip closes, an item flies out of its chest, the reels stop.
const std::set<std::string> CHANGING_EXAMPLES{"eglLevelStartPanel first", "chestsPanel opening", "chestsPanel forCoins",
                                              "chestsPanel forFilm", "dailyBonusPanel spinning"};

struct RotatedPanelsTest : testing::Test {
    const TestFolder folder;
    GameServer server{SERVER_OPTIONS};
    GameRun run{server.address(), folder, {720, 1560}};

    std::string open(std::string_view name, const EventsMap::ExampleInfo& example)
    {
        Random::current().seed(1);
        EventsMap::current().open(name, example.name);
        run.play(std::max(2.0, example.screenshotDelay));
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

/// The player rotates a foldable phone, unfolds it, rotates it back and folds it.
TEST_F(RotatedPanelsTest, a_panel_looks_the_same_after_a_change_of_size_as_if_it_opens_in_this_size)
{
    constexpr std::pair<int, int> SIZES[] = {{1560, 720}, {1560, 1400}, {1400, 1560}, {720, 1560}};
    run.play(6);
    run.loadPanelAssets();
    GameRun::reduceLivesTo(); // a life from the daily bonus would disable a button of the store
    for (const std::string_view name : EventsMap::panelNames()) {
        if (name == "tutorialPanel") // tutorials close when the device is rotated, and open again later
            continue;
        for (const EventsMap::ExampleInfo& example : EventsMap::panelExamples(name)) {
            const std::string title = std::string(name) + " " + example.name;
            if (CHANGING_EXAMPLES.contains(title))
                continue;
            open(name, example);
            for (const auto& [width, height] : SIZES) {
                Window::current().resize(width, height);
                run.play(3);
                const std::string resized = contentsOfPanel();
                close();
                EXPECT_EQ(resized, open(name, example)) << title << " in " << width << "x" << height;
            }
            close();
        }
    }
}
