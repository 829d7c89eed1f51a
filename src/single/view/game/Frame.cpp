/*
 * Builds a still picture of a level from one image per texture of each tile, and flattens it after
 * the last image is added.
 */
#include "view/game/Frame.h"

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "model/vos/LevelVO.h"
#include "systems/board/BoardConfig.h"

Frame::Frame(const LevelVO& level)
    : Frame(level, {BoardConfig::CELL_WIDTH, BoardConfig::CELL_HEIGHT},
            {BoardConfig::LAYER_SHIFT_X, BoardConfig::LAYER_SHIFT_Y},
            [] { return std::vector<std::string>{"tovels/bg"}; })
{
}

Frame::Frame(const LevelVO& level, Point step, Point shift, const std::function<std::vector<std::string>()>& pictures)
{
    for (const LevelVO::Layer& layer : level.layout)
        for (const auto& [number, posX, posY] : layer)
            for (const std::string& key : pictures()) {
                const Ref<Image> picture = addChild(make<Image>(AssetsManager::current().getTexture(key)));
                // With a shift of -2.5, a tile on layer 2 lies 5 further left and up than its cell
                // alone gives.
                picture->setPosition(Point{posX * step.x, posY * step.y} + shift * number);
            }
    flatten();
}

Point Frame::offset() const
{
    const Rect area = localBounds();
    return {area.x, area.y};
}
