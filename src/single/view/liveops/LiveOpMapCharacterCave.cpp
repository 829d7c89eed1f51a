#include "view/liveops/LiveOpMapCharacterCave.h"

#include "tween/Tween.h"
#include "view/map/IMapControl.h"

namespace {

constexpr double SINK_DELAY = 0.5, FADE_DELAY = 0.4, FADE_TIME = 1, RETURN_DELAY = 0.3;

} // namespace

void LiveOpMapCharacterCave::addAnimation(const std::string& name)
{
    LiveOpMapCharacterComplicated::addAnimation(name);
    vehicle->showPart("water", false);
}

/// Mirrors the boat together with the guide.
void LiveOpMapCharacterCave::applyDirection()
{
    vehicle->setScaleX(direction * scale);
}

void LiveOpMapCharacterCave::failFly(const IMapControl* node, Callback callBack)
{
    later(SINK_DELAY, [this, node = Weak<const IMapControl>(node), callBack = std::move(callBack)] {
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
    tween(*vehicle, FADE_TIME, {.alpha = 0}).after(FADE_DELAY).then([this, node, callBack] {
        toControl(node.get(), false, true);
        tween(*vehicle, FADE_TIME, {.alpha = 1}).after(RETURN_DELAY).then([this, callBack] {
            checkDialogue();
            callBack();
        });
    });
}
