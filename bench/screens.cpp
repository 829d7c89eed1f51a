// Measures the change from the largest world's map to a level and back. Each screen is created in one frame, while the
// loading curtain covers the game. The curtain may stand still for three frames of a phone that is four times slower
// than a developer's machine.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "managers/ScreensManager.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"

int main()
{
    constexpr int LARGEST_WORLD = 9;
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    const int level = LevelsModel::current().getMaxLevelForMap(LARGEST_WORLD);
    Progress::winLevelsUpTo(level);
    LevelPlayer player(
        [&](double seconds) { scene.playFrames(seconds, ScreensManager::current().currentScreenName()); });
    const auto toMap = [] {
        Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN,
                                   {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST_WORLD}});
    };
    toMap();
    scene.player.play(8);
    scene.showFrame();
    return Bench::countWorstFrame({"screens", "instructions in the worst frame", 12 * GameScene::INSTRUCTIONS_PER_MS},
                                  [&] {
                                      player.openLevel(level);
                                      toMap();
                                      player.play(3);
                                  });
}
