// Measures a frame in which a finger drags the map of the largest world, with all its levels won. Counts the main
// thread's work from updating the views to the calls of the graphics driver.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "events/MapInit.h"
#include "events/ScreenEvent.h"
#include "model/LevelsModel.h"
#include "services/Context.h"
#include "services/ScreensMap.h"
#include "touch/Touches.h"

int main()
{
    constexpr int FRAME_COUNT = 10, LARGEST_WORLD = 9;
    constexpr double FINGER_STEP_PER_FRAME = 12; // distance that the finger moves in each frame, in stage units
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    Progress::winLevelsUpTo(LevelsModel::current().getMaxLevelForMap(LARGEST_WORLD));
    Context::dispatcher().send(ScreenEvent::CHANGE_SCREEN, {ScreensMap::MAP_SCREEN, MapInit{.mapNo = LARGEST_WORLD}});
    scene.player.play(12);
    Point finger{300, 700};
    Touches::current().begin(1, finger);
    return Bench::countInstructions(
        {"map", "instructions a frame", 2 * GameScene::INSTRUCTIONS_PER_MS}, FRAME_COUNT, [&] {
            for (int i = 0; i < FRAME_COUNT; ++i) {
                finger.y += i < FRAME_COUNT / 2 ? FINGER_STEP_PER_FRAME : -FINGER_STEP_PER_FRAME;
                Touches::current().move(1, finger);
                scene.showFrame();
            }
        });
}
