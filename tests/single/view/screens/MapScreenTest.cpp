#include "controller/AutoPopController.h"
#include "controller/EventsMap.h"
#include "single/GameTest.h"

namespace {

struct MapScreenTest : GameTest {
    void go(const char* screen)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen});
        run->play(5);
    }
};

/// Left open, it would take every tap of the player for good.
TEST_F(MapScreenTest, what_belongs_to_a_map_goes_with_it)
{
    for (const char* map : {ScreensMap::MAP_SCREEN, ScreensMap::LIVE_OP_MAP_SCREEN})
        for (const std::string_view panel :
             {OpenPanelEvent::MAP_CHARACTER_PANEL.name, OpenPanelEvent::FLYING_ITEMS_PANEL.name}) {
            go(map);
            PopUpManager::current().closeAllPanels();
            run->play(1);
            EventsMap::current().open(panel);
            run->play(0.2);
            ASSERT_TRUE(PopUpManager::current().getPanel(panel)) << map;
            go(ScreensMap::WORLDS_SCREEN);
            EXPECT_EQ(PopUpManager::current().lockingPanelsNo(), 0) << map << " " << panel;
            EXPECT_FALSE(AutoPopController::current().hasEvents());
        }
}

} // namespace
