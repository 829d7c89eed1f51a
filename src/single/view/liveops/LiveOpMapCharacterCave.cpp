#include "view/liveops/LiveOpMapCharacterCave.h"

#include "tween/Tween.h"
#include "view/map/IMapControl.h"

namespace {

constexpr double RESTS = 0.5, FILLS = 0.4, FADES = 1, GONE = 0.3;

} // namespace

void LiveOpMapCharacterCave::addAnimation(const std::string& name)
{
    LiveOpMapCharacterComplicated::addAnimation(name);
    shell->showPart("water", false);
}

/// Mirrors the boat together with the guide.
void LiveOpMapCharacterCave::face()
{
    shell->setScaleX(direction * scale);
}

void LiveOpMapCharacterCave::failFly(const IMapControl* node, Callback callBack)
{
    later(RESTS, [this, node = Weak<const IMapControl>(node), callBack = std::move(callBack)] {
        if (shell)
            sink(node, callBack);
        else
            callBack();
    });
}

void LiveOpMapCharacterCave::sink(const Weak<const IMapControl>& node, const Callback& callBack)
{
    shell->showPart("water", true);
    if (Clip* water = shell->nested("water"))
        water->playFrom(1);
    tween(*shell, FADES, {.alpha = 0}).after(FILLS).then([this, node, callBack] {
        toControl(node.get(), false, true);
        tween(*shell, FADES, {.alpha = 1}).after(GONE).then([this, callBack] {
            checkDialogue();
            callBack();
        });
    });
}
