// Measures the display list with textured, rotated, half-transparent pictures in groups of 50, whose properties all
// change in each frame. Counts the work up to the calls of the graphics driver, which draws nothing.
#include "Bench.h"
#include "display/Image.h"
#include "display/Painter.h"
#include "display/Quad.h"
#include "display/Stage.h"
#include "gpu/GpuWindow.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

namespace {

constexpr int WIDTH = 1024, HEIGHT = 768, CELL_SIZE = 64, CELLS_PER_SIDE = 8;

struct Sprite {
    Ref<Image> image;
    // Both places are chosen in advance, so that drawing a frame spends no work on random numbers.
    struct Place {
        double x, y, angle, alpha;
    } places[2]; // the sprite alternates between both from frame to frame
};

class Scene {
public:
    explicit Scene(int count)
    {
        const int size = CELL_SIZE * CELLS_PER_SIDE;
        const Pixels pixels{size, size, std::vector<uint8_t>(static_cast<size_t>(size * size * 4), 200)};
        const Ref<Texture> page = Texture::fromPixels(pixels);
        std::mt19937 random(1);
        // The generator returns 0 to 2^32 - 1, so the result is at least 0 and stays below the
        // given number.
        const auto upTo = [&random](double most) { return most * static_cast<double>(random()) / 4294967296.0; };
        Ref<Container> group;
        for (int i = 0; i < count; ++i) {
            // The first sprite also creates the first group, so there is a group when a sprite is
            // added. With a count of 0 the stage stays empty, as measureStillTree() needs.
            if (i % 50 == 0)
                group = _stage->addChild(make<Container>());
            // Goes through the 64 cells row by row and then starts again: sprite 75 gets column 3
            // and row 9 % 8 = 1, so its cell begins at 192, 64. All cells belong to one texture.
            const Ref<Texture> cell = page->region({i % CELLS_PER_SIDE * CELL_SIZE,
                                                    i / CELLS_PER_SIDE % CELLS_PER_SIDE * CELL_SIZE,
                                                    CELL_SIZE,
                                                    CELL_SIZE,
                                                    0,
                                                    0,
                                                    0,
                                                    0,
                                                    {}});
            const auto place = [&] { return Sprite::Place{upTo(WIDTH), upTo(HEIGHT), upTo(6), 0.5 + upTo(0.5)}; };
            _sprites.push_back({group->addChild(make<Image>(cell)), {place(), place()}});
            _sprites.back().image->setPivot(CELL_SIZE / 2, CELL_SIZE / 2);
        }
    }

    void draw()
    {
        // Alternates between 0 and 1, so each sprite moves to its other place. The first frame
        // uses places[1].
        _frame = 1 - _frame;
        for (const Sprite& sprite : _sprites) {
            const Sprite::Place& place = sprite.places[_frame];
            sprite.image->setPosition(place.x, place.y);
            sprite.image->setRotation(place.angle);
            sprite.image->setAlpha(place.alpha);
        }
        show();
    }
    bool show()
    {
        return _painter.drawFrame(std::array{Painter::Layer{*_stage, {0, 0, WIDTH, HEIGHT}}}, WIDTH, HEIGHT);
    }
    Stage& stage() { return *_stage; }

private:
    Ref<Stage> _stage = make<Stage>(WIDTH, HEIGHT);
    Painter _painter;
    std::vector<Sprite> _sprites;
    size_t _frame = 0;
};

/// The minimum of work for comparison: calculates the same corners in a simple loop and passes them to the graphics
/// driver.
class BareLoop {
public:
    explicit BareLoop(int count) : _corners(static_cast<size_t>(count) * 4) {}

    void draw()
    {
        _time += 0.01f;
        for (size_t i = 0; i < _corners.size(); i += 4) {
            // The index grows in steps of 4, so the squares share 256 values of x and seven
            // turning speeds, one of which is 0.
            const float angle = _time * static_cast<float>(i % 7), x = static_cast<float>(i % WIDTH);
            const float sine = std::sin(angle) * CELL_SIZE, cosine = std::cos(angle) * CELL_SIZE;
            // The sine and cosine already contain the side length of 64. At angle 0 the four
            // corners are (x, x), (x + 64, x), (x, x + 64) and (x + 64, x + 64).
            _corners[i] = {x, x, 0, 0x80808080};
            _corners[i + 1] = {x + cosine, x + sine, 4096, 0x80808080};
            _corners[i + 2] = {x - sine, x + cosine, 4096u << 16, 0x80808080};
            _corners[i + 3] = {x + cosine - sine, x + sine + cosine, 4096u << 16 | 4096, 0x80808080};
        }
        DrawCommand command;
        command.state.clip = {0, 0, WIDTH, HEIGHT};
        Gpu::current().draw(nullptr, WIDTH, HEIGHT, _corners, {&command, 1}, 0);
    }

private:
    std::vector<GpuVertex> _corners;
    float _time = 0;
};

/// Returns the median of 21 rounds, in microseconds.
template <class Work>
double measureMicroseconds(Work work)
{
    std::vector<double> rounds;
    for (int i = 0; i < 21; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        rounds.push_back(std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
    }
    // Sorts only as far as needed to put the median at index 10, with ten rounds on either side. A
    // few rounds slowed by first-time work or by other programs hardly change it.
    std::ranges::nth_element(rounds, rounds.begin() + 10);
    return rounds[10];
}

/// Measures a display list of 5,000 objects, up to eight levels deep, of which only one moves.
void measureStillTree()
{
    Scene scene(0);
    std::vector<Ref<Container>> groups{&scene.stage()};
    std::mt19937 random(2);
    Ref<DisplayObject> moving;
    for (int i = 0; i < 5000; ++i) {
        // Picks one of the 40 newest groups, or of all while there are fewer. With 100 groups the
        // index is 60 to 99. Preferring new groups makes the tree deeper.
        const Ref<Container> parent = groups[groups.size() - 1 - random() % std::min<size_t>(groups.size(), 40)];
        if (i % 8 == 0)
            groups.push_back(parent->addChild(make<Container>()));
        else
            moving = parent->addChild(make<Quad>(20, 20, 0x336699));
        // The last child is the one just added, whether it is a group or a quad.
        parent->childAt(parent->childCount() - 1)->setPosition(double(random() % 40), double(random() % 30));
    }
    double x = 0;
    // x grows in each round, so setX() gets a new value each time. With the same value, nothing
    // would move.
    const double one = measureMicroseconds([&] { moving->setX(x += 0.5), scene.show(); });
    const double none = measureMicroseconds([&] { scene.show(); });
    std::printf("  still tree of 5,000: %.1f us a frame when one object moves, %.2f us when none does\n", one, none);
}

} // namespace

int main()
{
    // Must be set before the window is opened, since the graphics driver reads it when it starts.
    setenv("GALLIUM_NOOP", "1", 1);
    const auto window = GpuWindow::open("sprites", WIDTH, HEIGHT);
    if (!window)
        return 1;
    for (const int count : {10'000, 50'000}) {
        Scene scene(count);
        BareLoop loop(count);
        const double ours = measureMicroseconds([&] { scene.draw(); }),
                     bare = measureMicroseconds([&] { loop.draw(); });
        std::printf("  %d sprites: %.0f us, a bare loop %.0f us\n", count, ours, bare);
    }
    measureStillTree();
    Scene scene(1000);
    for (int i = 0; i < 3; ++i) // until all buffers have their final size
        scene.draw();
    // The divisor must equal the number of sprites in the scene.
    return Bench::countInstructions({"sprites", "instructions a sprite", 450}, 1000, [&] { scene.draw(); });
}
