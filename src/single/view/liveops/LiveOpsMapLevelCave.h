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
                           .pictures = {category + "Level", category + "Level", category + "Level"},
                           .scale = 1,
                           .hitArea = "liveOpsMapLevelCave",
                           .hitAreaOffset = {50, 10},
                           .greysNumber = false,
                           .light = 0}),
          _next(view->addChild(make<Image>(AssetsManager::current().getTexture("mapLevelCurrent"))))
    {
        LayoutManager::apply(_next.get(), "LiveOpsMapLevelCave.next");
        LiveOpsMapLevelCave::setState(CLOSED);
    }

    void setState(State state) override
    {
        LiveOpsMapLevel::setState(state);
        _next->setVisible(state == CURRENT);
    }
    /// On the leaf beside the number.
    Point flyingItemDestination(double /*height*/) const override
    {
        constexpr Point LEAF_OFFSET{95, 40};
        return fixedPos() + Point{Hop(*this).side() * LEAF_OFFSET.x, LEAF_OFFSET.y};
    }

private:
    const Ref<Image> _next;
};
