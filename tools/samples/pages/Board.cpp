#include "LevelSample.h"
#include "display/Image.h"
#include "utils/AlignUtil.h"

namespace {

/// Shows a level that can be played: pairs of free tiles that match are removed.
struct BoardPage : LevelSample {
    void showLevels() override
    {
        const Ref<Image> bay = playground().addChild(make<Image>(picture("back1")));
        AlignUtil::fit(AlignUtil::stageRect(), bay.get(), {.shrinkOnly = false, .invertFit = true});
        const Ref<Board> board = playground().addChild(dealBoard(10));
        board->fitInto({20, 20, WIDTH - 40, HEIGHT - 40});
        dispatcher.send(GameEvent::GAME_STARTED);
    }
};

const Sample::Page page("board", "Boards: tap two free tiles that match", make<BoardPage>, 2);

} // namespace
