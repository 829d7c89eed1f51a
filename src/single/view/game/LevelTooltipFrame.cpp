/*
 * Draws a tile as a background plus a symbol, picked anew on each call, so neighbouring tiles can
 * differ.
 */
#include "view/game/LevelTooltipFrame.h"

#include "utils/MathUtil.h"

namespace {

std::vector<std::string> randomTileTextures()
{
    constexpr int TILE_SYMBOL_COUNT = 14;
    return {"tilesSmall/bg", "tilesSmall/set1/" + std::to_string(MathUtil::randomInt(1, TILE_SYMBOL_COUNT))};
}

} // namespace

LevelTooltipFrame::LevelTooltipFrame(const LevelVO& level) : Frame(level, {10, 13}, {-2.5, -2.5}, randomTileTextures) {}
