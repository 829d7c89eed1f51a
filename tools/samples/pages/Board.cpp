#include "LevelSample.h"
#include "display/Image.h"
#include "touch/Touch.h"
#include "utils/AlignUtil.h"

namespace {

/// A level to touch: two free tiles that match leave the board.
struct BoardPage : LevelSample {
    void showLevels() override
    {
        const Ref<Image> bay = addChild(make<Image>(picture("back1")));
        AlignUtil::fit(AlignUtil::stageRect(), bay.get(), {.shrinkOnly = false, .invertFit = true});
        _board = addChild(deal(10));
        _board->fitInto({20, 20, WIDTH - 40, HEIGHT - 40});
        _board->flyTiles();
        listen(*_board, TouchEvent::TOUCH, &BoardPage::onTouch);
    }

private:
    Ref<Board> _board;
    Weak<Tile> _selected;

    void onTouch(const TouchEvent& event)
    {
        const Touch* touch = event.on(*_board, Touch::Phase::BEGAN);
        for (size_t i = 0; touch && i < touch->path.size(); ++i)
            if (auto* tile = dynamic_cast<Tile*>(touch->path[i].get()))
                return tap(*tile);
    }
    void tap(Tile& tile)
    {
        if (!tile.selectable()) {
            sounds.playSound("invalidSwap");
            return tile.errorShake(0, 0.1, 7);
        }
        sounds.playSound("tileClick");
        Tile* before = std::exchange(_selected, nullptr).get();
        if (before && before != &tile && before->matches(tile))
            return match(*before, tile);
        if (before)
            before->deselect();
        if (before == &tile)
            return;
        tile.select();
        _selected = &tile;
    }
    void match(Tile& one, Tile& other)
    {
        sounds.playSound("match1");
        _board->destroyPair({&one, &other});
        for (Tile* tile : {&one, &other}) {
            tile->playMatchAnimation(1);
            AlignUtil::flyPath(*tile, *tile, {WIDTH / 2, -60}, {.scale = 1, .duration = 1, .ease = Ease::quadIn})
                .then([tile] { tile->playDestroyAnimation(true); });
        }
    }
};

const Sample::Page page("board", "Boards: tap two free tiles that match", make<BoardPage>, 2);

} // namespace
