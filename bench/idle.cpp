// Counts heap allocations in frames of a level in which the player does nothing. Only the clock's text, which changes
// once a second, may allocate memory.
#include "Allocations.h"
#include "Bench.h"
#include "LevelScene.h"

#include <vector>

int main()
{
    constexpr int FRAME_COUNT = 600, CLOCK_FRAME_COUNT = 20; // number of frames in which the clock's text may change
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    scene.player.play(2);
    std::vector<int> counts(FRAME_COUNT);
    for (int& count : counts) {
        const size_t before = allocationCount;
        scene.showFrame();
        count = static_cast<int>(allocationCount - before);
    }
    std::ranges::sort(counts);
    return Bench::report({"idle", "allocations a frame", 0}, counts[FRAME_COUNT - CLOCK_FRAME_COUNT]);
}
