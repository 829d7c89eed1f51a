#include "view/liveops/LiveOpsMapPlatform.h"

#include "managers/AssetsManager.h"
#include "view/map/Hop.h"

LiveOpsMapPlatform::LiveOpsMapPlatform(const LiveOpLevelVO& level, int stagePlace, const std::string& category)
    : LiveOpsMapLevel(level, stagePlace, category),
      _platform(addChildAt(
          make<Image>(AssetsManager::current().getTexture(category + "Platform" + std::to_string(level.type))), 0))
{
    _platform->setTouchable(false);
    LiveOpsMapPlatform::setState(CLOSED);
}

void LiveOpsMapPlatform::setState(State state)
{
    LiveOpsMapLevel::setState(state);
    button->setPosition(button->position() + level.holder);
}

/// Rewards land farther away than at other levels, because the button lies at the platform's edge.
Point LiveOpsMapPlatform::flyingItemDestination(double height) const
{
    return fixedPos() + Hop(*this).randomLandingOffset(height, 40, 80);
}
