#include "view/liveops/LiveOpMapCharacter.h"

#include "managers/SoundsManager.h"
#include "model/DialoguesModel.h"
#include "model/LevelsModel.h"
#include "tween/Tween.h"
#include "view/map/IMapControl.h"

LiveOpMapCharacter::LiveOpMapCharacter(Container& parent, std::string category)
    : MapCharacter(parent, LevelsModel::SELECTED_MAP, 2), category(std::move(category))
{
}

void LiveOpMapCharacter::flyTo(const IMapControl* node, Callback callBack)
{
    setCallBack(std::move(callBack));
    if (!node)
        return runCallBack();
    if (node->characterPos() != place)
        return flyToPos(node->characterPos(), node->characterDir());
    DialoguesModel::current().currentLevel = node->levelNo();
    runCallBack();
}

void LiveOpMapCharacter::playSound(const char* name)
{
    later(0.2, [id = category + "_" + name] { SoundsManager::current().playSound(id); });
}
