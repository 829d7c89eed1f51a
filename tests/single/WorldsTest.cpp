// The whole road: what must hold on a map holds on all fifteen, for one player who comes from world to world.
#include "LevelPlayer.h"
#include "MapFaults.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/LevelsModel.h"
#include "single/GameTest.h"
#include "view/map/Map.h"
#include "view/screens/MapScreen.h"

namespace {

struct WorldsTest : GameTest {
    LevelPlayer player{[this](double seconds) { run->play(seconds); }};

    void openMap(int world)
    {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = world}});
        run->play(4);
        for (int wait = 0; wait < 10 && PopUpManager::current().panelsNo() > 0; ++wait) {
            PopUpManager::current().closeAllPanels();
            run->play(1);
        }
        ASSERT_TRUE(MapScreen::shownMap());
        ASSERT_EQ(MapScreen::shownMap()->mapNo(), world);
    }
    void turn()
    {
        Window& window = Window::current();
        window.resize(window.height(), window.width());
        run->play(2);
    }
    static void expectNone(const std::vector<std::string>& faults)
    {
        EXPECT_TRUE(faults.empty()) << testing::PrintToString(faults);
    }
};

TEST_F(WorldsTest, every_place_of_every_map_can_be_tapped_however_the_device_is_held)
{
    const LevelsModel& levels = LevelsModel::current();
    for (const auto& [number, gate] : levels.locks()) {
        SCOPED_TRACE("zone " + std::to_string(number));
        // So far, all that a player sees of the zone stands there: houses, gate, the treasure and every level.
        Progress::reach(gate.maxLevel - 2);
        openMap(gate.map);
        for (int held = 0; held < 2; ++held) {
            SCOPED_TRACE(AlignUtil::isLandscape() ? "wide" : "upright");
            expectNone(MapFaults::ofGround());
            expectNone(MapFaults::ofPlaces());
            turn();
        }
    }
}

} // namespace
