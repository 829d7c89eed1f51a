#pragma once

#include "view/liveops/LiveOpMap.h"

/// A map over which the world's own guide walks, or in a journey somebody who learns to fly. At some festivals each
/// victory lights a lantern.
class LiveOpMapNormal : public LiveOpMap {
public:
    LiveOpMapNormal();

protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override;
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override;
    void createChildren(const LiveOpVO& op) override;
    void update(bool makeZoom, bool tweenedZoom) override;

private:
    std::map<int, Ref<Image>> _lanterns; // by the levels' numbers

    void lightLanterns();
};
