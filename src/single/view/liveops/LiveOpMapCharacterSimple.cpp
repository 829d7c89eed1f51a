/*
 * Moves the guide by exchanging its clip for a flight clip and following that clip's timing.
 * `flyToPos` only starts the clip and stores the target; the movement begins in `onStartMoving`,
 * when the clip sends its "startMoving" event.
 */
#include "view/liveops/LiveOpMapCharacterSimple.h"

#include "managers/AssetsManager.h"
#include "tween/Tween.h"
#include "view/map/IMapControl.h"

#include <algorithm>

Ref<Clip> LiveOpMapCharacterSimple::createClip(const std::string& name) const
{
    // Only two clips are used: each name other than `FLY` gives the idle one.
    return AssetsManager::current().createClipOrEmpty(name == FLY ? FLY : IDLE, category);
}

void LiveOpMapCharacterSimple::emotion(const IMapControl*, bool, Callback callBack, const std::string&)
{
    later(0.5, std::move(callBack));
}

void LiveOpMapCharacterSimple::fly(const IMapControl* node, Callback callBack, const std::string&)
{
    playSound("win_jump");
    flyTo(node, std::move(callBack));
}

/// The bird looks towards its target before it takes off.
void LiveOpMapCharacterSimple::failFly(const IMapControl* node, Callback callBack)
{
    playSound("fail_jump");
    flyTo(node, std::move(callBack));
    if (clip)
        clip->setScaleX(direction * scale);
}

void LiveOpMapCharacterSimple::flyToPos(Point target, int facing)
{
    // This comes first, because the listener below must be attached to the flight clip.
    addAnimation(FLY);
    position = target;
    direction = facing;
    listen(*clip, ClipEvent::named("startMoving"), &LiveOpMapCharacterSimple::onStartMoving);
}

void LiveOpMapCharacterSimple::onStartMoving()
{
    // Spreads the movement over the rest of the clip, less 0.1 seconds. At frame 15 of 45 and 30
    // frames per second, that is 30 / 30 - 0.1 = 0.9 seconds. Near the clip's end the result could
    // be negative, hence the limit of 0.
    const double seconds = (clip->frameCount() - clip->frame()) / clip->frameRate() - 0.1;
    tween(*clip, std::max(0.0, seconds), {.x = position.x, .y = position.y}, Ease::cubicOut);
}
