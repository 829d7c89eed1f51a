/*
 * Plays a board by itself and lays out snapshots of it as a grid. The live board stays in
 * `_scene`, below a white quad, while a timer calls `shoot`, which draws the scene into a small
 * texture and at certain counts has `takePair` tap two tiles. The snapshots are added above the
 * quad, so they alone are seen.
 */
#include "LevelSample.h"
#include "display/Image.h"
#include "display/Quad.h"
#include "display/RenderTexture.h"
#include "time/Timer.h"
#include "utils/AlignUtil.h"
#include "view/game/BoardTaps.h"

namespace {

/// Shows a board in play as a sequence of pictures: two pairs are removed, then the golden one.
struct BoardMoves : LevelSample {
    void showLevels() override
    {
        const Ref<Image> bay = _scene->addChild(make<Image>(picture("back1")));
        AlignUtil::fit(AlignUtil::stageRect(), bay.get(), {.shrinkOnly = false, .invertFit = true});
        _board = _scene->addChild(dealBoard(10));
        _board->fitInto({20, 60, WIDTH - 40, HEIGHT - 80});
        _board->startBoard();
        _scene->addChild(_counter)->setPosition(60, 40);
        // hides the animated board, of which only the pictures should be visible
        addChild(make<Quad>(WIDTH, HEIGHT, 0xffffff));
        repeat(std::chrono::milliseconds(PICTURE_INTERVAL_MS), &BoardMoves::shoot);
    }

    // Directs what is added to the playground into the scene, so that it appears in the snapshots
    // and not above them.
    Container& playground() override { return *_scene; }
    Container* taskCounter() const override { return _counter.get(); }

private:
    static constexpr int PICTURE_INTERVAL_MS = 100, PICTURES_PER_ROW = 5, PICTURE_COUNT = 25;
    static constexpr double PICTURE_SCALE = 0.2;

    // Added during construction, so it lies below everything that `showLevels` and `shoot` add to
    // the page.
    const Ref<Container> _scene = addChild(make<Container>());
    const Ref<Container> _counter = make<Container>();
    Ref<Board> _board;
    int _shots = 0;

    void shoot()
    {
        // The timer isn't stopped; calls after the last picture do nothing.
        if (_shots >= PICTURE_COUNT)
            return;
        // Each cell is 192 by 128 units; 2 less in both directions leaves a gap between the
        // pictures.
        const auto shot = make<RenderTexture>(WIDTH * PICTURE_SCALE - 2, HEIGHT * PICTURE_SCALE - 2, 2);
        Matrix small;
        small.a = small.d = PICTURE_SCALE;
        shot->draw(*_scene, small);
        // Picture 7 goes to column 2 of row 1, at (384, 128).
        addChild(make<Image>(shot))
            ->setPosition(_shots % PICTURES_PER_ROW * WIDTH * PICTURE_SCALE,
                          _shots / PICTURES_PER_ROW * HEIGHT * PICTURE_SCALE);
        // The scene is drawn before the tap, so picture 0 shows the untouched board and a removal
        // starts to show in the next picture.
        if (_shots == 0 || _shots == 3 || _shots == 6)
            takePair(_shots == 6);
        ++_shots;
    }
    void takePair(bool isGolden)
    {
        BoardUtils& utils = _board->boardUtils();
        // The golden pair is looked for among all tiles, as it may not be free yet; the tiles are
        // therefore made selectable before the taps.
        for (const auto& pair : BoardUtils::getAllPairsBy(isGolden ? utils.grid().getAllTilesByArray()
                                                                   : utils.grid().getSelectableTiles()))
            if (pair[0]->isGolden() == isGolden) {
                for (ITile* tile : pair) {
                    static_cast<Tile*>(tile)->setSelectable(true);
                    _board->taps().tileClicked(static_cast<Tile&>(*tile));
                }
                return;
            }
    }
};

// 25 pictures at 100 ms take 2.5 seconds; the delay of 3.5 leaves time for loading.
const Sample::Page page("boardMoves", "Boards: pairs that go, picture by picture", make<BoardMoves>, 3.5);

} // namespace
