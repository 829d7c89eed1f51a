// Measures a frame with 10,000 running tweens, each of which changes x and y of an object. Running tweens must not
// allocate memory.
#include "tween/Tweens.h"

#include "Allocations.h"
#include "Bench.h"
#include "display/Container.h"
#include "time/Clock.h"

#include <cstdio>

namespace {

constexpr int TWEEN_COUNT = 10'000;

struct Scene : Owner {
    Clock clock{Clock::Kind::HELD};
    Tweens tweens;
    std::vector<Ref<Container>> objects;

    Scene()
    {
        for (int i = 0; i < TWEEN_COUNT; ++i) {
            objects.push_back(make<Container>());
            tween(*objects.back(), 1000, {.x = 100.0 + i, .y = 50});
        }
        frame();
        frame();
    }
    void frame()
    {
        clock.advance(1 / 60.0);
        tweens.update();
    }
};

} // namespace

int main()
{
    Scene scene;
    const size_t before = allocationCount;
    scene.frame();
    if (allocationCount != before) {
        std::printf("tweens: a frame allocates %zu times\n", allocationCount - before);
        return 1;
    }
    return Bench::countInstructions({"tweens", "instructions each", 500}, TWEEN_COUNT, [&] { scene.frame(); });
}
