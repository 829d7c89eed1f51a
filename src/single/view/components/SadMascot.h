#pragma once

#include "model/LevelsModel.h"
#include "ui/Parts.h"
#include "utils/AlignUtil.h"

/// Adds the guide of the map that is shown, who is sad that a level ends. He looks to the right, at what can be done
/// about it; the pictures of the first worlds look left.
inline Ref<Image> addSadMascot(const Parts& parts, const std::string& name)
{
    constexpr int LAST_THAT_LOOKS_LEFT = 8;
    const int map = LevelsModel::SELECTED_MAP;
    const Ref<Image> mascot = parts.mascot(name, "panels/levelFailedPicture", map);
    if (map <= LAST_THAT_LOOKS_LEFT)
        AlignUtil::flip(*mascot, AlignUtil::FLIP_HORIZONTAL);
    return mascot;
}
