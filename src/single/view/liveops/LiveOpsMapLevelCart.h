#pragma once

#include "view/liveops/LiveOpsMapLevel.h"

/// A level that comes on rails: a cart with its number. The next one stands in front, those after it behind.
class LiveOpsMapLevelCart : public LiveOpsMapLevel {
public:
    /// On a mirrored map numbers are turned back.
    LiveOpsMapLevelCart(const LiveOpLevelVO& level, int stagePlace, const std::string& category, bool isMirrored);

    void setState(State state) override;
    /// 1 is the place of the next level.
    void movePos(int slot, bool immediately);

    Point fixedPos() const override;
    Point characterPos() const override { return position(); }
    Point flyingItemDestination(double height) const override;

private:
    const bool _isMirrored;

    Point onMap(Point place) const;
};
