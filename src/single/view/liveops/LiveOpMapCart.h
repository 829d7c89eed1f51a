#pragma once

#include "clip/Clip.h"
#include "view/liveops/LiveOpMap.h"

class LiveOpMapCharacterCart;
class LiveOpsMapLevelCart;

/// A map on which the guide stays in place: the levels come on rails to a mole, whose cart fills with gold. Every
/// second stage is mirrored.
class LiveOpMapCart : public LiveOpMap {
public:
    void onResize() override { fitToScreen(); }
    bool isScrollable() const override { return false; }
    void dispose() override;

protected:
    Ref<LiveOpsMapLevel> createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace) override;
    std::unique_ptr<LiveOpMapCharacter> createCharacter(const LiveOpVO& op) override;
    void createChildren(const LiveOpVO& op) override;
    void update(bool makeZoom, bool tweenedZoom) override;
    void zoomMap(Point, bool, double, double) override {}
    void moveGuideToNextLevel(const LiveOpsMapLevel& next) override;
    void moveToNextStage() override;

private:
    bool _isMirrored = false;
    Ref<Clip> _rails;
    int _frontLevelNo = 0; // the level whose cart stands in front of the others

    LiveOpMapCharacterCart& cartCharacter() const;
    void fitToScreen();
    void bringToFront(int levelNo, bool immediately);
};
