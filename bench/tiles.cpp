// A board of 152 tiles on the screen: what a frame costs while the whole board moves, as when it zooms. Counted is
// everything from there to the graphics driver, which draws nothing.
#include "Bench.h"
#include "BigLevel.h"
#include "app/Application.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "gpu/Gpu.h"
#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "model/GameModel.h"
#include "view/game/Board.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>

namespace {

constexpr int WIDTH = 768, HEIGHT = 1366;

struct Scene {
    Application application{{.isHeld = true, .packagedFolder = "build/content"}};
    Ref<Stage> stage = make<Stage>(WIDTH, HEIGHT);
    AssetsManager assets;
    EventSender bus;
    GameModel game{bus};
    Painter painter;
    Ref<Board> board;

    Scene()
    {
        AssetsManager::BASE_PATH = "";
        assets.loadAssets({"/assets/graphics/mobile/game.png", "/assets/graphics/mobile/game.xml"});
        application.play(1);
        const LevelVO level = bigLevel();
        board = stage->addChild(make<Board>(level, bus));
        for (const Ref<Tile>& tile : board->allTiles())
            tile->setVisible(true);
        board->fitInto({0, 0, WIDTH, HEIGHT});
    }
    void show()
    {
        stage->send(FrameEvent::FRAME, {1 / 60.0});
        painter.show(std::array{Painter::Layer{*stage, {0, 0, WIDTH, HEIGHT}}}, WIDTH, HEIGHT);
    }
    void zoom()
    {
        board->setScale(board->scaleX() == 1 ? 0.99 : 1);
        show();
    }
};

template <class Work>
double microseconds(Work work)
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
    Scene scene;
    for (int i = 0; i < 3; ++i) // until there is room for all
        scene.zoom();
    const int before = Gpu::current().drawCalls();
    scene.zoom();
    const int drawCalls = Gpu::current().drawCalls() - before;
    std::printf("  a frame: %.0f us while the board moves, %.1f us while it is still, %d draw calls\n",
                microseconds([&] { scene.zoom(); }), microseconds([&] { scene.show(); }), drawCalls);
    return Bench::count({"tiles", "instructions a tile", 3000}, 152, [&] { scene.zoom(); });
}
