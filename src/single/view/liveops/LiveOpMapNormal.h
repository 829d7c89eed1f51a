#pragma once

#include "view/liveops/LiveOpMap.h"

/// The usual map of a live event, with the world's guide. In training events a young bird that learns to fly takes his
/// place. In some events each victory lights a lantern.
class LiveOpMapNormal : public LiveOpMap {
public:
    LiveOpMapNormal();

protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override;
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override;
    void createChildren(const LiveOpVO& op) override;
    void update(bool makeZoom, bool tweenedZoom) override;

private:
    std::map<int, Ref<Image>> _lanterns; // by level number

    void lightUpLanterns();
};
