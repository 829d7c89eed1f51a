#include "CoverFaults.h"
#include "app/Window.h"
#include "services/EventsMap.h"
#include "single/GameTest.h"
#include "utils/AlignUtil.h"

namespace {

struct MerchantPanelTest : GameTest {};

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

} // namespace
