#pragma once

#include "view/liveops/LiveOpMap.h"
#include "view/liveops/LiveOpMapCharacterComplicated.h"
#include "view/liveops/LiveOpsMapPlatform.h"

/// A map of clouds, between which the guide travels in a balloon.
class LiveOpMapSky : public LiveOpMap {
protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override
    {
        return make<LiveOpsMapPlatform>(level, stagePlace, op.category);
    }
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override
    {
        return std::make_unique<LiveOpMapCharacterComplicated>(*content, op.category);
    }
};
