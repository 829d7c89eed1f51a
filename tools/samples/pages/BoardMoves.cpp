#include "LevelSample.h"
#include "display/Image.h"
#include "display/RenderTexture.h"
#include "time/Timer.h"
#include "view/game/BoardTaps.h"

#include <functional>

namespace {

/// A board in play, as pictures one after another: pairs that go, the golden pair, a shuffle.
struct BoardMoves : LevelSample {
    void showLevels() override
    {
        _scene->setPosition(WIDTH + 100, 0); // beside the page
        _scene->addChild(make<Image>(picture("back1")))->setPosition(-640, -484);
        _board = _scene->addChild(deal(10));
        _board->fitInto({10, 60, 748, 1240});
        _board->startBoard();
        repeat(std::chrono::milliseconds(EVERY), &BoardMoves::shoot);
    }

    Container& playground() override { return *_scene; }
    Point taskPlace() const override { return {WIDTH + 160, 55}; }

private:
    static constexpr int EVERY = 150, ROW = 8, PICTURES = 16;
    static constexpr double SMALL = 0.16;

    const Ref<Container> _scene = addChild(make<Container>());
    Ref<Board> _board;
    int _shots = 0;

    void shoot()
    {
        if (_shots >= PICTURES)
            return;
        const auto shot = make<RenderTexture>(768 * SMALL, 1366 * SMALL, 2);
        Matrix small;
        small.a = small.d = SMALL;
        small.tx = -_scene->x() * SMALL;
        shot->draw(*_scene, small);
        addChild(make<Image>(shot))->setPosition(_shots % ROW * (768 * SMALL + 1), _shots / ROW * (1366 * SMALL + 1));
        if (_shots % 2 == 0)
            takePair(_shots == 6);
        ++_shots;
    }
    void takePair(bool isGolden)
    {
        for (const auto& [one, other] :
             _board->boardUtils().getAllPairsBy(isGolden ? _board->boardUtils().grid().getAllTilesByArray()
                                                         : _board->boardUtils().grid().getSelectableTiles()))
            if (one->isGolden() == isGolden) {
                for (ITile* tile : {one, other}) {
                    static_cast<Tile*>(tile)->setSelectable(true);
                    _board->taps().tileClicked(static_cast<Tile&>(*tile));
                }
                return;
            }
    }
};

const Sample::Page page("boardMoves", "Boards: pairs that go, picture by picture", make<BoardMoves>, 3);

} // namespace
