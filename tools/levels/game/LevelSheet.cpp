/*
 * Lays levels out in a grid of equal cells and has the result written as one picture. The static
 * call derives the picture's size from the number of levels and hands over a function that creates
 * the sheet, whose override then fills the cells row by row. Both use the same column count, so
 * the grid fits the picture.
 */
#include "LevelSheet.h"

#include "Shot.h"
#include "display/Quad.h"

#include <cmath>

namespace {

constexpr int CELL_WIDTH = 380, CELL_HEIGHT = 500, TITLE_HEIGHT = 40;
constexpr Color BACKGROUND_COLOR = 0x47B0BA;

// The factor 1.4 favours columns over rows: ten levels give sqrt(14), rounded up to 4 columns, and
// so 3 rows.
int columnCount(size_t levels)
{
    return static_cast<int>(std::ceil(std::sqrt(1.4 * static_cast<double>(levels))));
}

} // namespace

bool LevelSheet::draw(const std::vector<Level>& levels, bool isLampOn, const std::string& content,
                      const std::string& file)
{
    const int columns = columnCount(levels.size()), rows = (static_cast<int>(levels.size()) + columns - 1) / columns;
    const Shot shot{.file = file,
                    .width = columns * CELL_WIDTH,
                    .height = rows * CELL_HEIGHT,
                    .pixelsPerUnit = levels.size() > 12 ? 1 : 2,
                    .captureDelay = 2};
    return shot.take(content, [&] { return make<LevelSheet>(levels, isLampOn); });
}

void LevelSheet::showLevels()
{
    const int columns = columnCount(_shownLevels.size());
    addChildAt(make<Quad>(columns * CELL_WIDTH, 100 * CELL_HEIGHT, BACKGROUND_COLOR), 0);
    for (size_t i = 0; i < _shownLevels.size(); ++i) {
        const int at = static_cast<int>(i);
        show(_shownLevels[i],
             {1.0 * (at % columns * CELL_WIDTH), 1.0 * (at / columns * CELL_HEIGHT), CELL_WIDTH, CELL_HEIGHT});
    }
}

void LevelSheet::show(const Level& level, const Rect& cell)
{
    label(level.title, cell.x + cell.width / 2, cell.y + 8);
    const Ref<Board> board = addChild(dealBoard(level.number));
    board->fitInto({cell.x + 14, cell.y + TITLE_HEIGHT, cell.width - 28, cell.height - TITLE_HEIGHT - 10});
    for (const Ref<Tile>& tile : board->allTiles())
        tile->lamp(_isLampOn);
}
