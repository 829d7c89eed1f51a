/*
 * Plays the boat's accident after a loss. `failFly` waits briefly and hands over to
 * `sinkAndReturn`, which shows the water, fades the whole vehicle out, calls `toControl` while
 * nothing can be seen, and fades it in again. The callback comes last, about 0.5 + 0.4 + 1 + 0.3 +
 * 1 = 3.2 seconds after the call.
 */
#include "view/liveops/LiveOpMapCharacterCave.h"

#include "tween/Tween.h"
#include "view/map/IMapControl.h"

namespace {

constexpr double BOAT_SINK_DELAY = 0.5, BOAT_FADE_DELAY = 0.4, BOAT_FADE_TIME = 1, BOAT_RETURN_DELAY = 0.3;

} // namespace

void LiveOpMapCharacterCave::addAnimation(const std::string& name)
{
    LiveOpMapCharacterComplicated::addAnimation(name);
    // The water belongs to the sinking alone, so it is hidden again whenever an animation is set.
    vehicle->showPart("water", false);
}

/// Mirrors the boat together with the guide.
void LiveOpMapCharacterCave::applyDirection()
{
    vehicle->setScaleX(direction * scale);
}

void LiveOpMapCharacterCave::failFly(const IMapControl* node, Callback callBack)
{
    later(BOAT_SINK_DELAY, [this, node = Weak<const IMapControl>(node), callBack = std::move(callBack)] {
        // Without a vehicle there is nothing to sink, but the caller still gets its callback.
        if (vehicle)
            sinkAndReturn(node, callBack);
        else
            callBack();
    });
}

void LiveOpMapCharacterCave::sinkAndReturn(const Weak<const IMapControl>& node, const Callback& callBack)
{
    vehicle->showPart("water", true);
    if (Clip* water = vehicle->nestedClip("water"))
        water->playFrom(1);
    tween(*vehicle, BOAT_FADE_TIME, {.alpha = 0}).after(BOAT_FADE_DELAY).then([this, node, callBack] {
        // The boat is fully transparent here, so the player does not see it change its place.
        toControl(node.get(), false, true);
        tween(*vehicle, BOAT_FADE_TIME, {.alpha = 1}).after(BOAT_RETURN_DELAY).then([this, callBack] {
            checkDialogue();
            callBack();
        });
    });
}
