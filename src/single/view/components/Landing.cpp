/*
 * Lets children fly to the origin of a container whose own position is asked for again at each
 * resize. Since the flights end at the origin, moving the container is enough to redirect them.
 * `land` counts the flights, and the last to arrive fades the container instead of just its child.
 */
#include "view/components/Landing.h"

#include "controller/Context.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "model/Awards.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "view/game/elements/CometTail.h"

Landing::Landing(std::function<Point()> place) : _place(std::move(place))
{
    setTouchable(false);
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &Landing::follow);
    listen(Context::dispatcher(), ScreenEvent::LOAD_SCREEN, &Landing::hurry);
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &Landing::leave);
    follow();
}

void Landing::follow()
{
    setPosition(_place());
}

void Landing::hurry()
{
    Awards::landAll();
    DisplayUtil::fade(*this);
}

void Landing::land(DisplayObject& child, const Way& way, double delay, double scale, std::function<void()> onLanded,
                   const char* sound)
{
    // Counted at the call and not after the delay, so an early landing can't fade the container
    // while others still wait. The callbacks keep a plain reference, so the child must exist until
    // it has landed.
    ++_underWay;
    later(delay, [sound] { SoundsManager::current().playSound(sound); });
    later(delay + way.tailFrom, [&child, chance = way.tail] { CometTail::current().makeTail(child, chance); });
    later(delay + way.tailUntil, [&child] { CometTail::current().removeTail(child); });
    AlignUtil::flyPath(*this, child, {}, {.scale = scale, .duration = way.seconds, .delay = delay})
        .then([this, &child, onLanded = std::move(onLanded)] {
            // Of three children the first two fade alone, and the third takes the container with
            // it. `onLanded` runs afterwards, so a flight started there by the last child would
            // join a container that is already fading.
            DisplayUtil::fade(--_underWay == 0 ? *this : child);
            onLanded();
        });
}

double Landing::fly(const Image& picture, int count, double landedSize, const char* sound,
                    std::function<void(int i)> onLanded)
{
    constexpr Way WAY{.seconds = 2, .tailFrom = 0, .tailUntil = 1.55, .tail = -1};
    constexpr double INTERVAL = 0.2;
    for (int i = 0; i < count; ++i) {
        const Ref<Image> copy = addChild(make<Image>(picture.texture()));
        // The copy starts exactly over the picture, whatever container that is in.
        copy->setMatrix(picture.matrixTo(this));
        AlignUtil::pivotCenter(copy.get());
        copy->setVisible(false);
        land(
            *copy, WAY, INTERVAL * i, copy->scaleX() * landedSize, [onLanded, i] { onLanded(i); }, sound);
    }
    // The last of 3 copies sets out after 0.4 seconds and lands after 2.4.
    return INTERVAL * (count - 1) + WAY.seconds;
}
