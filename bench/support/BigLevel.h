#pragma once

#include "model/vos/LevelVO.h"

/// A wide pyramid of 152 tiles: the largest boards of the game have about as many.
inline LevelVO bigLevel()
{
    LevelVO level;
    for (int layer = 0; layer < 3; ++layer) {
        auto& places = level.layout.emplace_back();
        for (int row = layer; row < 8 - layer; ++row)
            for (int column = layer; column < 10 - layer; ++column)
                places.push_back({layer, 2 * column, 2 * row});
    }
    level.tilesDuplicate = {0, 32, 4};
    return level;
}
