// All that the game holds in memory on the map of the largest world, after a level there. A device has one memory for
// everything, so pictures count as large as they are; the graphics driver of this machine drops them unwritten.
// The server, the driver and the libraries, which stand before the game begins, don't count.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "controller/AssetsMap.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "gpu/Gpu.h"
#include "managers/AssetsManager.h"
#include "model/LevelsModel.h"

#include <cstdio>
#include <malloc.h>

int main()
{
    constexpr int LARGEST = 9;
    constexpr double MEGABYTE = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 1 << 17); // or else pictures come to lie where something was written before
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    AssetsManager::current().removeAssets(AssetsMap::getStoryAssets(1, 1)); // nobody looked at it
    scene.player.openLevel(1);
    const int last = LevelsModel::current().getMaxLevelForMap(LARGEST);
    Progress::reach(last);
    const auto toMap = [&scene] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST}});
        scene.player.play(12);
        scene.frame();
    };
    toMap();
    scene.player.openLevel(last);
    scene.frame();
    toMap();
    const double pictures = Gpu::current().textureMemory() / MEGABYTE;
    const double rest = GameScene::privateMemory() - scene.foundMemory;
    std::fprintf(stderr, "pictures %.1f, all else %.1f\n", pictures, rest);
    return Bench::report({"memory", "megabytes", 200}, pictures + rest);
}
