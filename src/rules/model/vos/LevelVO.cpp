#include "model/vos/LevelVO.h"

int LevelVO::totalTiles() const
{
    size_t tiles = 0;
    for (const Layer& layer : layout)
        tiles += layer.size();
    return static_cast<int>(tiles);
}

int LevelVO::itemOffset(const std::string& item) const
{
    const auto offset = requiredItemsOffset.find(item);
    return offset == requiredItemsOffset.end() ? 0 : offset->second;
}
