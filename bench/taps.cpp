// Measures the work of a tap that removes a pair from a board of 152 tiles, without drawing. This work has to be done
// before the next frame.
#include "Bench.h"
#include "BoardScene.h"
#include "view/game/BoardTaps.h"

#include <chrono>
#include <cstdio>

namespace {

void takePair(BoardScene& scene)
{
    const auto pairs = scene.board->boardUtils().getSelectablePairs();
    if (pairs.empty())
        return;
    for (ITile* tile : pairs.front())
        scene.board->taps().tileClicked(static_cast<Tile&>(*tile));
}

} // namespace

int main()
{
    BoardScene scene;
    const auto start = std::chrono::steady_clock::now();
    takePair(scene);
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    std::printf("  a pair: %.0f us\n", time.count());
    return Bench::countInstructions({"taps", "instructions a pair", 2'000'000}, 1, [&] { takePair(scene); });
}
