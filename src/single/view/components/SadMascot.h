#pragma once

#include "model/LevelsModel.h"
#include "ui/LayoutParts.h"
#include "utils/AlignUtil.h"

/// Adds the sad guide of the current world to a panel about a lost level. He always looks to the right, where the
/// panel's buttons are, so the pictures of the first worlds are mirrored.
inline Ref<Image> addSadMascot(const LayoutParts& parts, const std::string& name)
{
    constexpr int LAST_WORLD_WITH_MIRRORED_MASCOT = 8;
    const int map = LevelsModel::SELECTED_MAP;
    const Ref<Image> mascot = parts.mascot(name, "panels/levelFailedPicture", map);
    if (map <= LAST_WORLD_WITH_MIRRORED_MASCOT)
        AlignUtil::flip(*mascot, AlignUtil::FLIP_HORIZONTAL);
    return mascot;
}
