/*
 * Moves pictures along a path to the origin of this container, with sound and a trail of stars,
 * and counts how many are still under way. animateCopiesToTarget() makes the pictures itself and
 * starts them through animateChildToTarget(), 0.2 seconds apart. The position comes from a
 * function that is asked again on each resize, so that function has to stay valid as long as the
 * target exists.
 */
#include "view/components/FlightTarget.h"

#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "model/Awards.h"
#include "services/Context.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "view/game/elements/CometTail.h"

FlightTarget::FlightTarget(std::function<Point()> place) : _getPosition(std::move(place))
{
    setTouchable(false);
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &FlightTarget::updatePosition);
    listen(Context::dispatcher(), ScreenEvent::LOAD_SCREEN, &FlightTarget::landAllRewards);
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &FlightTarget::onScreenHidden);
    updatePosition();
}

void FlightTarget::updatePosition()
{
    setPosition(_getPosition());
}

void FlightTarget::landAllRewards()
{
    Awards::landAllCoinsAndLives();
    DisplayUtil::fade(*this);
}

void FlightTarget::animateChildToTarget(DisplayObject& child, const FlightOptions& way, double delay, double scale,
                                        std::function<void()> onLanded, const char* sound)
{
    // Counted at once and not when the delay is over. Otherwise the first copy could land, find a
    // count of 0 and fade the container while later copies are still waiting.
    ++_flyingCount;
    later(delay, [sound] { SoundsManager::current().playSound(sound); });
    later(delay + way.tailStart, [&child, chance = way.starChance] { CometTail::current().makeTail(child, chance); });
    later(delay + way.tailEnd, [&child] { CometTail::current().removeTail(child); });
    AlignUtil::flyPath(*this, child, {}, {.scale = scale, .duration = way.seconds, .delay = delay})
        .then([this, &child, onLanded = std::move(onLanded)] {
            // The last landing fades the whole container with the picture in it; earlier ones fade
            // just their own picture.
            DisplayUtil::fade(--_flyingCount == 0 ? *this : child);
            onLanded();
        });
}

double FlightTarget::animateCopiesToTarget(const Image& picture, int count, double landedSize, const char* sound,
                                           std::function<void(int i)> onLanded)
{
    constexpr FlightOptions COPY_FLIGHT{.seconds = 2, .tailStart = 0, .tailEnd = 1.55, .starChance = -1};
    constexpr double DELAY_BETWEEN_COPIES = 0.2;
    for (int i = 0; i < count; ++i) {
        const Ref<Image> copy = addChild(make<Image>(picture.texture()));
        // Takes over the place and size the picture has as seen from this container, so the copy
        // starts exactly on top of it even though their parents differ.
        copy->setMatrix(picture.matrixTo(this));
        AlignUtil::pivotCenter(copy.get());
        copy->setVisible(false);
        animateChildToTarget(
            *copy, COPY_FLIGHT, DELAY_BETWEEN_COPIES * i, copy->scaleX() * landedSize, [onLanded, i] { onLanded(i); },
            sound);
    }
    // The last copy starts after count - 1 pauses: three copies give 0.2 * 2 + 2 = 2.4 seconds.
    return DELAY_BETWEEN_COPIES * (count - 1) + COPY_FLIGHT.seconds;
}
