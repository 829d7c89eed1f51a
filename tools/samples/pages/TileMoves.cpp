/*
 * Turns running animations into rows of still pictures. strip() builds a small scene beside the
 * page for each animation, starts it on a tile and remembers the scene. A timer then calls
 * shoot(), which draws the scenes into textures and lines these up from left to right. The strips
 * are set up before the timer starts, so they share one count of shots.
 */
#include "LevelSample.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "display/RenderTexture.h"
#include "time/Timer.h"

#include <functional>

namespace {

/// Shows the tiles' animations as rows of pictures, one every 33 ms.
struct TileMoves : LevelSample {
    void showLevels() override
    {
        addChildAt(make<Quad>(WIDTH, HEIGHT, 0x4FC0C0), 0);
        strip([](Tile& tile) { tile.select(); });
        strip([](Tile& tile) { tile.errorShake(0, 0.1, 7); });
        strip([](Tile& tile) { tile.hint(); });
        strip([](Tile& tile) { tile.playBestMatch(); }, 2);
        strip([](Tile& tile) { tile.convertToTimeTile(); });
        strip([this](Tile& tile) { animateMatch(tile); }, 2);
        strip(
            [this](Tile& tile) {
                // The task is set and the display updated before the animations start, so that
                // they run on a golden tile.
                tile.setTask(ITile::Task::GOLD);
                tile.updateDisplay();
                tile.playDiamondAnimation(*this, [] {});
                tile.playGoldenAnimation(4);
            },
            2, 2);
        repeat(33ms, &TileMoves::shoot);
    }

private:
    static constexpr int PICTURE_COUNT = 12;
    static constexpr double CELL_WIDTH = 79, CELL_HEIGHT = 90;

    struct Strip {
        Ref<Container> scene;
        int every; // shows every n-th picture
        double small;
        double y;
    };
    std::vector<Strip> _strips;
    int _shots = 0;

    /// Adds a row with an animation. `scale` makes the tile larger than on the board.
    void strip(const std::function<void(Tile&)>& act, int every = 1, double scale = 1)
    {
        // A larger tile is shrunk more, so that the scene always fills one cell: scale 1 gives
        // 0.62 and a width of about 127, scale 2 gives 0.31 and about 255.
        const double small = 0.62 / scale, width = CELL_WIDTH / small, height = CELL_HEIGHT / small;
        const Ref<Container> scene = addChild(make<Container>());
        scene->setPosition(WIDTH + 100, 0); // outside of the page, so that only the pictures are visible
        scene->addChild(make<Quad>(width, height, 0x4FC0C0));
        const Ref<Tile> tile = scene->addChild(this->tile("24"));
        tile->setScale(scale);
        tile->setPosition(width / 2 - scale * 39, height / 2 - scale * 48);
        act(*tile);
        // The size is read before the new strip is added, so the first row is at y = 0 and the
        // second at 91.
        _strips.push_back({scene, every, small, static_cast<double>(_strips.size()) * (CELL_HEIGHT + 1)});
    }
    void animateMatch(Tile& tile)
    {
        // Replaces the centred place that strip() has just given the tile, so that the flight has
        // room to cross the cell.
        tile.setPosition(10, 40);
        tween(tile, 0.6, {.x = 46, .y = 10}, Ease::quadIn).then([&tile] { tile.playDestroyAnimation(true); });
        tile.playMatchAnimation(0.6);
    }
    void shoot()
    {
        for (const Strip& strip : _strips) {
            // With every = 2, shots 0, 2, up to 22 fill columns 0 to 11; from shot 24 on, the row
            // is full.
            if (_shots % strip.every != 0 || _shots / strip.every >= PICTURE_COUNT)
                continue;
            const auto shot = make<RenderTexture>(CELL_WIDTH, CELL_HEIGHT, 2);
            Matrix small;
            small.a = small.d = strip.small;
            // Cancels the scene's place outside the page, which would otherwise put it beyond the
            // edge of the texture. The offset is scaled as well, because it applies after the
            // shrinking.
            small.tx = -strip.scene->x() * strip.small;
            shot->draw(*strip.scene, small);
            addChild(make<Image>(shot))->setPosition(_shots / strip.every * (CELL_WIDTH + 1), strip.y);
        }
        ++_shots;
    }
};

const Sample::Page page("tileMoves", "Tiles: what they do, picture by picture", make<TileMoves>, 1.4);

} // namespace
