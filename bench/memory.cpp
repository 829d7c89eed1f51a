// The memory of all pictures on the map of the largest world.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "gpu/Gpu.h"
#include "model/LevelsModel.h"

int main()
{
    constexpr int LARGEST = 9;
    constexpr double MEGABYTE = 1 << 20;
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    Progress::reach(LevelsModel::current().getMaxLevelForMap(LARGEST));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST}});
    scene.player.play(12);
    scene.frame();
    return Bench::report({"memory", "megabytes of pictures", 200}, Gpu::current().textureMemory() / MEGABYTE);
}
