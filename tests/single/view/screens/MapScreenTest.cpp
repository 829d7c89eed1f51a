#include "controller/AutoPopController.h"
#include "controller/EventsMap.h"
#include "events/GameInit.h"
#include "gpu/Gpu.h"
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

/// Measured when the player is back on the map.
TEST_F(MapScreenTest, no_other_screen_leaves_its_pictures_behind)
{
    const auto look = [this] { (void)run->application.picture(); }; // which takes them to the graphics card
    const auto megabytesOnMap = [&] {
        go(ScreensMap::MAP_SCREEN);
        look();
        return Gpu::current().textureMemory() / 1'000'000.;
    };
    look();
    const double before = megabytesOnMap();
    const std::pair<const char*, InitObject> screens[] = {{ScreensMap::WORLDS_SCREEN, {}},
                                                          {ScreensMap::START_SCREEN, {}},
                                                          {ScreensMap::GAME_SCREEN, GameInit{.level = 1}}};
    for (const auto& [screen, init] : screens) {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {screen, init});
        run->play(8);
        look();
        EXPECT_LE(megabytesOnMap(), before + 1) << screen;
    }
}

} // namespace
