#include "view/liveops/LiveOpsMapPlatform.h"

#include "managers/AssetsManager.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"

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

/// Further aside, since the button lies at the platform's edge.
Point LiveOpsMapPlatform::flyingItemDestination(double height) const
{
    constexpr double FOOT = 150;
    const Point middle = fixedPos(), onStage = parent() ? parent()->toGlobal(middle) : middle;
    const double fall = onStage.y < AlignUtil::STAGE_HEIGHT - FOOT ? MathUtil::randomInt(-10, 10) : -height / 2;
    return middle + Point{sideOf(onStage) * 10 * MathUtil::randomNumber(4, 8), fall};
}
