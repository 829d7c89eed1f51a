// Measures the frame in which a tap removes a pair, on the largest board and while other pairs are flying.
#include "Bench.h"
#include "LevelScene.h"
#include "touch/Touches.h"

int main()
{
    setenv("GALLIUM_NOOP", "1", 1);
    LevelScene scene;
    for (int pair = 0; pair < 4; ++pair)
        scene.player.takePair();
    return Bench::countInstructions({"tap", "instructions for a pair", 8 * LevelScene::INSTRUCTIONS_PER_MS}, 1, [&] {
        const auto pair = LevelPlayer::board()->boardUtils().getSelectablePairs().front();
        for (const ITile* tile : pair) {
            const auto& shown = static_cast<const Tile&>(*tile);
            const Point place = shown.parent()->toGlobal(shown.center());
            Touches::current().begin(1, place);
            Touches::current().end(1, place);
        }
        scene.showFrame();
    });
}
