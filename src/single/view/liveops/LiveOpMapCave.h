#pragma once

#include "view/liveops/LiveOpMap.h"
#include "view/liveops/LiveOpMapCharacterCave.h"
#include "view/liveops/LiveOpsMapLevelCave.h"

/// A map of caves, through which the guide travels in a boat.
class LiveOpMapCave : public LiveOpMap {
protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override
    {
        return make<LiveOpsMapLevelCave>(level, stagePlace, op.category);
    }
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override
    {
        return std::make_unique<LiveOpMapCharacterCave>(*content, op.category);
    }
};
