// How much memory a level takes in a frame in which the player only thinks. The clock's text changes once a second; all
// other frames take none.
#include "Bench.h"
#include "LevelScene.h"

#include <cstdlib>
#include <new>
#include <vector>

namespace {

thread_local int allocations = 0;

} // namespace

void* operator new(size_t size)
{
    ++allocations;
    if (void* memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept
{
    std::free(memory);
}
void operator delete(void* memory, size_t) noexcept
{
    std::free(memory);
}

int main()
{
    constexpr int FRAMES = 600, CLOCK = 20; // frames that the clock may change
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    scene.player.play(2);
    std::vector<int> counts(FRAMES);
    for (int& count : counts) {
        const int before = allocations;
        scene.frame();
        count = allocations - before;
    }
    std::ranges::sort(counts);
    return Bench::report({"idle", "allocations a frame", 0}, counts[FRAMES - CLOCK]);
}
