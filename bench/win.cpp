// Measures the most expensive frame of a victory, from the first pair to the loading curtain: matches, remaining tiles,
// flowers, stars and sounds. The limit is one frame of a phone that is four times slower than a developer's machine.
#include "Bench.h"
#include "GameScene.h"
#include "Progress.h"
#include "model/GameModel.h"
#include "view/game/Board.h"

int main()
{
    constexpr int PLAYED_LEVEL = 21;
    setenv("GALLIUM_NOOP", "1", 1);
    GameScene scene;
    Progress::winLevelsUpTo(PLAYED_LEVEL - 1);
    if (!scene.player.openLevel(PLAYED_LEVEL))
        return 1;
    scene.showFrame();
    const auto isWon = [] { return GameModel::current().checkTaskDone(false); };
    const auto isOver = [] { return !GameModel::current().playing; };
    LevelPlayer player([&](double seconds) {
        scene.playFrames(seconds, isOver() ? "over" : isWon() ? "won" : "play");
    });
    return Bench::countWorstFrame({"win", "instructions in the worst frame", 4 * GameScene::INSTRUCTIONS_PER_MS}, [&] {
        while (!isWon() && player.followSolution())
            ;
        player.playUntil([] { return !LevelPlayer::board(); }, 60);
    });
}
