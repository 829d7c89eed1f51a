#include "view/components/Landing.h"

#include "controller/Context.h"
#include "events/ScreenEvent.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"
#include "view/game/elements/CometTail.h"

Landing::Landing(std::function<Point()> place) : _place(std::move(place))
{
    setTouchable(false);
    listen(Context::dispatcher(), ScreenEvent::RESIZE, &Landing::follow);
    listen(Context::dispatcher(), ScreenEvent::ON_HIDE, &Landing::leave);
    follow();
}

void Landing::follow()
{
    setPosition(_place());
}

double Landing::fly(const Image& picture, int count, double landedSize, const char* sound,
                    std::function<void(int i)> onLanded)
{
    constexpr double FLIGHT = 2, BETWEEN = 0.2, TAIL = 1.55; // seconds
    for (int i = 0; i < count; ++i) {
        const double delay = BETWEEN * i;
        const Ref<Image> copy = addChild(make<Image>(picture.texture()));
        copy->setMatrix(picture.matrixTo(this));
        AlignUtil::pivotCenter(copy.get());
        copy->setVisible(false);
        later(delay, [copy, sound] {
            SoundsManager::current().playSound(sound);
            CometTail::current().makeTail(*copy);
        });
        later(delay + TAIL, [copy] { CometTail::current().removeTail(*copy); });
        AlignUtil::flyPath(*this, *copy, {}, {.scale = copy->scaleX() * landedSize, .duration = FLIGHT, .delay = delay})
            .then([this, copy, onLanded, i, isLast = i + 1 == count] {
                DisplayUtil::fade(isLast ? static_cast<DisplayObject&>(*this) : *copy);
                onLanded(i);
            });
    }
    return BETWEEN * (count - 1) + FLIGHT;
}
