#include "CoverFaults.h"
#include "app/Window.h"
#include "clip/Clip.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"

namespace {

struct MerchantPanelTest : GameTest {};

/// Counts the clips that stand at their first frame, as those of closed parcels do.
int countClosedClips(const DisplayObject& view)
{
    const auto* clip = dynamic_cast<const Clip*>(&view);
    int count = clip && !clip->isPlaying() && clip->frame() == 1;
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            count += countClosedClips(*child);
    return count;
}

/// Half a button of the map between the curtains would look as if it could be tapped.
TEST_F(MerchantPanelTest, a_wide_stall_hides_the_whole_map_and_the_curtains_hide_no_text)
{
    run->loadPanelAssets();
    for (const auto& [width, height] : {std::pair{1024, 768}, {1560, 720}, {800, 780}}) {
        Window::current().resize(width, height);
        EventsMap::current().open(OpenPanelEvent::MAP_MERCHANT_PANEL.name, "first");
        run->play(1.5);
        Panel* panel = PopUpManager::current().getPanel(OpenPanelEvent::MAP_MERCHANT_PANEL.name);
        ASSERT_TRUE(panel);
        int gaps = 0;
        for (double x = 1; x < AlignUtil::STAGE_WIDTH; x += 10)
            for (double y = 1; y < AlignUtil::STAGE_HEIGHT; y += 10)
                gaps += !panel->hitTest({x, y});
        EXPECT_EQ(gaps, 0) << width;
        EXPECT_EQ(CoverFaults::findIn(*panel), std::vector<std::string>()) << width;
        PopUpManager::current().closeAllPanels();
        run->play(1);
    }
}

TEST_F(MerchantPanelTest, an_opened_parcel_looks_opened)
{
    run->loadPanelAssets();
    EventsMap::current().open(OpenPanelEvent::MAP_MERCHANT_PANEL.name, "oneOpened");
    run->play(1.5);
    constexpr int CLIPS_PER_PARCEL = 2; // the parcel and its shadow
    EXPECT_EQ(countClosedClips(*PopUpManager::current().getTopPanel<Panel>()), 2 * CLIPS_PER_PARCEL);
}

} // namespace
