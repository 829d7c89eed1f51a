#include "Sample.h"
#include "display/Image.h"
#include "time/Random.h"
#include "touch/Touch.h"
#include "tween/Tween.h"

namespace {

/// A porcelain tile with its face, which hops when it is tapped.
struct Tile : Container {
    explicit Tile(const Ref<Texture>& back, const Ref<Texture>& face)
    {
        addChild(make<Image>(back));
        addChild(make<Image>(face))->setPosition(1, 1);
        setPivot(39, 48);
        listen(*this, TouchEvent::TOUCH, &Tile::onTouch);
    }
    void fall(Point place, double wait)
    {
        setPosition(place);
        tweenFrom(*this, 0.5, {.y = place.y - 700}, Ease::bounceOut).after(wait);
    }

private:
    void onTouch(const TouchEvent& event)
    {
        if (event.on(*this, Touch::Phase::BEGAN))
            tween(*this, 0.12, {.scale = 1.12}).repeat(1).returning();
    }
};

/// Tiles fall on a small pyramid, layer after layer.
struct Board : Sample {
    Board()
    {
        const Ref<Image> bay = addChild(make<Image>(texture("backgrounds/back1.jpg")));
        bay->setPosition(WIDTH / 2, HEIGHT / 2);
        bay->setPivot(1024, 768);
        bay->setScale(0.56);
        for (int layer = 0; layer < 3; ++layer)
            for (int row = layer; row < 5 - layer; ++row)
                for (int column = layer; column < 9 - layer; ++column)
                    put(column, row, layer);
    }

private:
    static constexpr const char* FACES[] = {"01", "05", "09", "11", "13", "17", "19", "21", "24", "28",
                                            "31", "32", "33", "41", "42", "43", "44", "51", "53", "62"};

    void put(int column, int row, int layer)
    {
        const char* face = FACES[static_cast<size_t>(Random::current().next() * std::size(FACES))];
        const Ref<Tile> tile =
            addChild(make<Tile>(texture("game", "tovels/bg"), texture("game", std::string("tovels/set1/") + face)));
        const Point place{WIDTH / 2 + (column - 4) * 68 - layer * 11.0, HEIGHT / 2 + (row - 2) * 86 - layer * 10.0};
        tile->fall(place, layer * 0.6 + (row + column) * 0.04);
    }
};

const Sample::Page page("board", "Tiles fall on the board; tap one", make<Board>, 3);

} // namespace
