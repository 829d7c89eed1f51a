/*
 * Starts the game, opens its fullest normal level and plays one second there.
 */
#pragma once

#include "GameScene.h"
#include "model/LevelsModel.h"
#include "view/game/Board.h"

#include <algorithm>

/// The game in the level with the most tiles.
struct LevelScene : GameScene {
    LevelScene()
    {
        const auto& levels = LevelsModel::current().levels();
        // Levels of other modes count as 0 tiles, so normal levels win.
        const auto fullest = std::ranges::max_element(levels, {}, [](const auto& entry) {
            return entry.second.mode == LevelVO::NORMAL_LEVEL ? entry.second.totalTiles() : 0;
        });
        if (!player.openLevel(fullest->first))
            std::abort();
        player.play(1);
    }
};
