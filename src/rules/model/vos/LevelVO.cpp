/*
 * Nothing is cached, so each call counts or copies from the level's current lists.
 */
#include "model/vos/LevelVO.h"

int LevelVO::totalTiles() const
{
    size_t tiles = 0;
    for (const Layer& layer : layout)
        tiles += layer.size();
    return static_cast<int>(tiles);
}

std::vector<std::string> LevelVO::itemNames() const
{
    std::vector<std::string> names;
    // An empty item has no first value to take a name from, so it is skipped.
    for (const std::vector<Value>& item : items)
        if (!item.empty())
            names.push_back(item.front().text());
    return names;
}

int LevelVO::itemOffset(const std::string& item) const
{
    const auto offset = requiredItemsOffset.find(item);
    return offset == requiredItemsOffset.end() ? 0 : offset->second;
}
