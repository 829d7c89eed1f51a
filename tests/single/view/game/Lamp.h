#pragma once

#include "display/Image.h"
#include "managers/AssetsManager.h"
#include "view/game/Board.h"

#include <algorithm>

/// Tells whether the lamp is on: it darkens blocked tiles. The board must have a blocked tile.
inline bool isLampOn(const Board& board)
{
    const Ref<Texture> darkTexture = AssetsManager::current().getTexture("tovels/disabled");
    const auto blocked =
        std::ranges::find(board.allTiles(), false, [](const auto& tile) { return tile->selectable(); });
    for (const Ref<DisplayObject>& part : dynamic_cast<Container&>(*(*blocked)->children().front()).children())
        if (const auto* image = dynamic_cast<const Image*>(part.get()); image && image->texture() == darkTexture)
            return image->alpha() > 0.5;
    return false;
}
