/*
 * Counts a level's tiles by adding up its layers' sizes.
 */
#include "model/vos/LevelVO.h"

int LevelVO::totalTiles() const
{
    size_t tiles = 0;
    for (const Layer& layer : layout)
        tiles += layer.size();
    return static_cast<int>(tiles);
}
