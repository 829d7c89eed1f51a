/*
 * Gives guides a shared flight path: `flyTo` settles the cases that need no movement and leaves
 * the rest, with the stored callback, to `flyToPos`.
 */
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

Rect LiveOpMapCharacter::characterBounds() const
{
    return visibleClip() ? Matrix{.a = scale, .d = scale, .tx = position.x, .ty = position.y}.boundsOf(
                               visibleClip()->localBounds())
                         : Rect();
}

void LiveOpMapCharacter::flyTo(const IMapControl* node, Callback callBack)
{
    setCallBack(std::move(callBack));
    if (!node)
        return runCallBack();
    if (node->characterPos() != position)
        return flyToPos(node->characterPos(), node->characterDir());
    DialoguesModel::current().currentLevel = node->levelNo();
    runCallBack();
}

void LiveOpMapCharacter::jumpTo(Point target, int facing)
{
    flyToPos(target, facing);
    // For guides that don't override `flyToPos` nothing has moved, so `position` still differs
    // from a new target and no sound is played.
    if (position == target)
        playSound("win_jump");
}

void LiveOpMapCharacter::playSound(const char* name, double delay)
{
    later(delay, [this, id = category + "_" + name] {
        // Checked only after the delay, since the map may have left the stage meanwhile.
        if (container->stage())
            SoundsManager::current().playSound(id);
    });
}
