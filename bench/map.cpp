// The world map of a player who has come to the end of the largest world: a frame while a finger drags it.
// Counted is what the game's thread does, from the moving of things to the graphics driver.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "controller/Context.h"
#include "controller/ScreensMap.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/LevelsModel.h"
#include "touch/Touches.h"

int main()
{
    constexpr int FRAMES = 10, LARGEST = 9;
    constexpr double STEP = 12; // of the finger in each frame
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    Progress::reach(LevelsModel::current().getMaxLevelForMap(LARGEST));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST}});
    scene.player.play(12);
    Point finger{300, 700};
    Touches::current().begin(1, finger);
    return Bench::count({"map", "instructions a frame", 2 * GameScene::MILLISECOND}, FRAMES, [&] {
        for (int i = 0; i < FRAMES; ++i) {
            finger.y += i < FRAMES / 2 ? STEP : -STEP;
            Touches::current().move(1, finger);
            scene.frame();
        }
    });
}
