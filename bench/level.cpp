// Measures a frame of a level with much going on: the largest board, all bars, five pairs flying, and the clock
// running. Counts the main thread's work from updating the views to the calls of the graphics driver.
#include "Bench.h"
#include "LevelScene.h"

int main()
{
    constexpr int FRAME_COUNT = 5;
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    for (int pair = 0; pair < 5; ++pair)
        scene.player.takePair();
    return Bench::countInstructions({"level", "instructions a frame", 4 * LevelScene::INSTRUCTIONS_PER_MS}, FRAME_COUNT,
                                    [&] {
                                        for (int i = 0; i < FRAME_COUNT; ++i)
                                            scene.showFrame();
                                    });
}
