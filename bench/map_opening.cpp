// Measures the work of all processor cores from the end of a level until the map of the largest world is shown.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "view/screens/MapScreen.h"

#include <ctime>

int main()
{
    constexpr int LARGEST_WORLD = 9;
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    const int level = LevelsModel::current().getMaxLevelForMap(LARGEST_WORLD);
    Progress::winLevelsUpTo(level);
    const auto goTo = [&] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                   {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST_WORLD}});
    };
    goTo();
    scene.player.play(12);
    if (!scene.player.openLevel(level))
        return 1;
    const std::clock_t begin = std::clock();
    goTo();
    scene.player.play(3);
    scene.showFrame();
    if (!MapScreen::shownMap())
        return 1;
    return Bench::report({"map opening", "seconds of all cores", 0.5},
                         static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC);
}
