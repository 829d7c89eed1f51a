#pragma once

#include "managers/AssetsManager.h"
#include "utils/LayoutManager.h"
#include "view/liveops/LiveOpsMapLevel.h"
#include "view/map/Hop.h"

/// A level of `LiveOpMapCave`: a stone with a number. Later levels have a grey stone, but a bright number. The next
/// level glows.
class LiveOpsMapLevelCave : public LiveOpsMapLevel {
public:
    LiveOpsMapLevelCave(const LiveOpLevelVO& level, int stagePlace, const std::string& category)
        : LiveOpsMapLevel(level, stagePlace, category,
                          {.layout = "LiveOpsMapLevelCave",
                           .textures = {category + "Level", category + "Level", category + "Level"},
                           .scale = 1,
                           .hitAreaName = "liveOpsMapLevelCave",
                           .hitAreaOffset = {50, 10},
                           .isNumberGreyWhenClosed = false,
                           .glowShareOfPicture = 0}),
          _glow(view->addChild(make<Image>(AssetsManager::current().getTexture("mapLevelCurrent"))))
    {
        LayoutManager::apply(_glow.get(), "LiveOpsMapLevelCave.next");
        LiveOpsMapLevelCave::setState(CLOSED);
    }

    void setState(State state) override
    {
        LiveOpsMapLevel::setState(state);
        _glow->setVisible(state == CURRENT);
    }
    /// Rewards land on the leaf beside the number.
    Point flyingItemDestination(double /*height*/) const override
    {
        constexpr Point GUIDE_LANDING_OFFSET{95, 40};
        return fixedPos() + Point{Hop(*this).landingSide() * GUIDE_LANDING_OFFSET.x, GUIDE_LANDING_OFFSET.y};
    }

private:
    const Ref<Image> _glow;
};
