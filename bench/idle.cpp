// How much memory a level takes in a frame in which the player only thinks. The clock's text changes once a second; all
// other frames take none.
#include "Allocations.h"
#include "Bench.h"
#include "LevelScene.h"

#include <vector>

int main()
{
    constexpr int FRAMES = 600, CLOCK = 20; // frames that the clock may change
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    scene.player.play(2);
    std::vector<int> counts(FRAMES);
    for (int& count : counts) {
        const size_t before = allocations;
        scene.frame();
        count = static_cast<int>(allocations - before);
    }
    std::ranges::sort(counts);
    return Bench::report({"idle", "allocations a frame", 0}, counts[FRAMES - CLOCK]);
}
