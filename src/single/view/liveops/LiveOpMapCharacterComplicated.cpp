#include "view/liveops/LiveOpMapCharacterComplicated.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "view/map/IMapControl.h"

void LiveOpMapCharacterComplicated::addAnimation(const std::string& name)
{
    LiveOpMapCharacter::addAnimation(name);
    if (!shell) {
        shell = container->addChild(AssetsManager::current().createClip("shell", category));
        shell->setScale(scale);
        shell->setTouchable(false);
        shell->playFrom(1);
    }
    if (clip->parent() == container.get())
        shell->putInto("mascot", clip);
    clip->setPosition(0, 0);
    clip->setScale(1);
    shell->setPosition(place);
    face();
}

void LiveOpMapCharacterComplicated::face()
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
    place = target;
    direction = facing;
    tween(*shell, flyDuration(), {.x = target.x, .y = target.y}, Ease::cubicOut).then([this] {
        face();
        checkDialogue();
        runCallBack();
    });
}

std::string LiveOpMapCharacterComplicated::dialogueDirection() const
{
    constexpr double SIDE_MARGIN = 300, TOP_MARGIN = 400;
    const Point onStage = shell->toGlobal({});
    return std::string(onStage.x > AlignUtil::STAGE_WIDTH - SIDE_MARGIN ? "L" : "R") +
           (onStage.y < TOP_MARGIN ? "B" : "T");
}
