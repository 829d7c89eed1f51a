#include "view/liveops/LiveOpMapNormal.h"

#include "view/liveops/LiveOpMapCharacterSimple.h"
#include "view/liveops/LiveOpsMapPlatform.h"

Ref<LiveOpsMapLevel> LiveOpMapNormal::createLevel(const LiveOpVO& op, const LiveOpLevelVO& level, int stagePlace)
{
    if (op.isTraining())
        return make<LiveOpsMapPlatform>(level, stagePlace, op.category);
    return make<LiveOpsMapLevel>(level, stagePlace, op.category);
}

std::unique_ptr<LiveOpMapCharacter> LiveOpMapNormal::createCharacter(const LiveOpVO& op)
{
    if (op.isTraining())
        return std::make_unique<LiveOpMapCharacterSimple>(*content, op.category);
    return std::make_unique<LiveOpMapCharacter>(*content, op.category);
}
