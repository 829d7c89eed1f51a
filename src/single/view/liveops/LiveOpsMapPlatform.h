#pragma once

#include "view/liveops/LiveOpsMapLevel.h"

/// A level that stands on a branch, a cloud or another platform.
class LiveOpsMapPlatform : public LiveOpsMapLevel {
public:
    LiveOpsMapPlatform(const LiveOpLevelVO& level, int stagePlace, const std::string& category);

    void setState(State state) override;
    Rect visibleBounds() const override
    {
        return unite(LiveOpsMapLevel::visibleBounds(), _platform->bounds(*parent()));
    }
    Point characterPos() const override { return position() + level.character.position; }
    Point flyingItemDestination(double height) const override;

private:
    const Ref<Image> _platform;
};
