#pragma once

#include "managers/AssetsManager.h"
#include "utils/LayoutManager.h"
#include "view/liveops/LiveOpsMapLevel.h"
#include "view/map/Hop.h"

/// A level in the caves: a stone with its number, which stays bright while the stone is grey. The next one glows.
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
    /// On its leaf, beside the number.
    Point flyingItemDestination(double /*height*/) const override
    {
        constexpr Point ASIDE{95, 40};
        return fixedPos() + Point{Hop(*this).side() * ASIDE.x, ASIDE.y};
    }

private:
    const Ref<Image> _next;
};
