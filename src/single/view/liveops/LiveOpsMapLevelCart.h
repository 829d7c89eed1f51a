#pragma once

#include "view/liveops/LiveOpsMapLevel.h"

/// A level of `LiveOpMapCart`: a cart with a number, which comes on rails. The next level stands in front, later ones
/// behind it.
class LiveOpsMapLevelCart : public LiveOpsMapLevel {
public:
    /// On a mirrored map, the number is mirrored again to be readable.
    LiveOpsMapLevelCart(const LiveOpLevelVO& level, int stagePlace, const std::string& category, bool isMirrored);

    void setState(State state) override;
    /// Moves the cart to a position on the rails. Slot 1 is in front, where the next level stands.
    void movePos(int slot, bool immediately);

    Point fixedPos() const override;
    Point characterPos() const override { return position(); }
    Point flyingItemDestination(double height) const override;

private:
    const bool _isMirrored;

    Point toMapPosition(Point place) const;
};
