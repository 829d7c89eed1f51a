/*
 * Carries the guide's clip inside a vehicle clip and moves the vehicle instead of the guide.
 * `addAnimation` creates the vehicle once and puts the current clip into its "mascot" part, and
 * `flyToPos` glides the vehicle to its target.
 */
#include "view/liveops/LiveOpMapCharacterComplicated.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "view/map/IMapControl.h"

void LiveOpMapCharacterComplicated::addAnimation(const std::string& name)
{
    LiveOpMapCharacter::addAnimation(name);
    // The vehicle outlives the guide's animations: later calls only change the clip inside it.
    if (!vehicle) {
        vehicle = container->addChild(AssetsManager::current().createClipOrEmpty("shell", category));
        vehicle->setScale(scale);
        vehicle->setTouchable(false);
        vehicle->playFrom(1);
    }
    if (clip->parent() == container.get())
        vehicle->addToPart("mascot", clip);
    // Position and scale are carried by the vehicle, so the clip inside is reset to neutral
    // values. `applyDirection` has to follow, because `setScale` overwrites a mirrored X scale.
    clip->setPosition(0, 0);
    clip->setScale(1);
    vehicle->setPosition(position);
    applyDirection();
}

void LiveOpMapCharacterComplicated::applyDirection()
{
    if (clip)
        clip->setScaleX(direction);
}

void LiveOpMapCharacterComplicated::fly(const IMapControl* node, Callback callBack, const std::string&)
{
    playSound("win_jump");
    flyTo(node, std::move(callBack));
}

void LiveOpMapCharacterComplicated::failFly(const IMapControl* node, Callback callBack)
{
    playSound("fail_jump");
    later(0.3, [this, node = Weak<const IMapControl>(node), callBack] { flyTo(node.get(), callBack); });
}

void LiveOpMapCharacterComplicated::flyToPos(Point target, int facing)
{
    removeDialogue();
    // The target is stored at once, but the guide turns to the new direction only when the glide
    // has ended.
    position = target;
    direction = facing;
    tween(*vehicle, flyDuration(), {.x = target.x, .y = target.y}, Ease::cubicOut).then([this] {
        applyDirection();
        checkDialogue();
        runCallBack();
    });
}

std::string LiveOpMapCharacterComplicated::dialogueDirection() const
{
    constexpr double BUBBLE_SIDE_MARGIN = 300, BUBBLE_TOP_MARGIN = 400;
    const Point onStage = vehicle->toGlobal({});
    // The first letter is the side, the second the height. A vehicle 100 pixels from the right
    // edge at y = 350 gives "LB", and one in the middle of a wide stage at y = 600 gives "RT".
    return std::string(onStage.x > AlignUtil::STAGE_WIDTH - BUBBLE_SIDE_MARGIN ? "L" : "R") +
           (onStage.y < BUBBLE_TOP_MARGIN ? "B" : "T");
}
