#pragma once

#include "view/liveops/LiveOpMap.h"

/// A map over which the world's own guide walks, or in a journey somebody who learns to fly.
class LiveOpMapNormal : public LiveOpMap {
protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override;
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override;
};
