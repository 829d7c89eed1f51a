// Measures a frame in which a board of 152 tiles is scaled, so that all tiles change. Counts the work up to the calls
// of the graphics driver, which draws nothing.
#include "Bench.h"
#include "BoardScene.h"
#include "gpu/Gpu.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>

namespace {

void zoomAndDraw(BoardScene& scene)
{
    scene.board->setScale(scene.board->scaleX() == 1 ? 0.99 : 1);
    scene.draw();
}

template <class Work>
double measureMicroseconds(Work work)
{
    constexpr int ROUNDS = 200;
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < ROUNDS; ++i)
        work();
    return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count() / ROUNDS;
}

} // namespace

int main()
{
    setenv("GALLIUM_NOOP", "1", 1);
    BoardScene scene;
    for (int i = 0; i < 3; ++i) // until all buffers have their final size
        zoomAndDraw(scene);
    const int before = Gpu::current().drawCallCount();
    zoomAndDraw(scene);
    const int drawCallCount = Gpu::current().drawCallCount() - before;
    std::printf("  a frame: %.0f us while the board moves, %.1f us while it is still, %d draw calls\n",
                measureMicroseconds([&] { zoomAndDraw(scene); }), measureMicroseconds([&] { scene.draw(); }),
                drawCallCount);
    return Bench::countInstructions({"tiles", "instructions a tile", 3000}, 152, [&] { zoomAndDraw(scene); });
}
