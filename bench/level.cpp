// A frame of the level screen at its busiest: the fullest board, all bars, five pairs in flight, the clock running.
// Counted is what the game's thread does, from the moving of things to the graphics driver.
#include "Bench.h"
#include "LevelScene.h"

int main()
{
    constexpr int FRAMES = 5;
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    for (int pair = 0; pair < 5; ++pair)
        scene.player.takePair();
    return Bench::count({"level", "instructions a frame", 4 * LevelScene::MILLISECOND}, FRAMES, [&] {
        for (int i = 0; i < FRAMES; ++i)
            scene.frame();
    });
}
