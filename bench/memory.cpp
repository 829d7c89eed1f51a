// Measures the game's memory on the map of the largest world, after a level there. Phones use the same memory for the
// processor and for graphics, so textures are added with their full size. Memory that the server, the graphics driver
// and the libraries use before the game starts does not count.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "gpu/Gpu.h"
#include "managers/AssetsManager.h"
#include "model/AssetsMap.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"

#include <cstdio>
#include <malloc.h>

int main()
{
    constexpr int LARGEST_WORLD = 9;
    constexpr double BYTES_PER_MEGABYTE = 1 << 20;
    // allocates each texture in new memory, which the driver never writes to; textures in reused memory would be
    // counted twice
    mallopt(M_MMAP_THRESHOLD, 1 << 17);
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    AssetsManager::current().removeAssets(AssetsMap::getStoryAssets(1, 1)); // the story has not been shown yet
    scene.player.openLevel(1);
    const int last = LevelsModel::current().getMaxLevelForMap(LARGEST_WORLD);
    Progress::winLevelsUpTo(last);
    const auto toMap = [&scene] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                   {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST_WORLD}});
        scene.player.play(12);
        scene.showFrame();
    };
    toMap();
    scene.player.openLevel(last);
    scene.showFrame();
    toMap();
    const double pictures = Gpu::current().textureBytes() / BYTES_PER_MEGABYTE;
    const double rest = GameScene::usedMegabytes() - scene.initialMegabytes;
    std::fprintf(stderr, "pictures %.1f, all else %.1f\n", pictures, rest);
    return Bench::report({"memory", "megabytes", 200}, pictures + rest);
}
