#pragma once

#include "view/liveops/LiveOpsMapLevel.h"

/// A level in the caves: a stone with its number, which stays bright while the stone is grey.
class LiveOpsMapLevelCave : public LiveOpsMapLevel {
public:
    LiveOpsMapLevelCave(const LiveOpLevelVO& level, int stagePlace, const std::string& category)
        : LiveOpsMapLevel(level, stagePlace, category,
                          {.layout = "LiveOpsMapLevelCave",
                           .pictures = {category + "Level", category + "Level", category + "Level"},
                           .scale = 1,
                           .hitArea = "liveOpsMapLevelCave",
                           .hitAreaOffset = {50, 10},
                           .greysNumber = false})
    {
    }
};
