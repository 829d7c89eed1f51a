#include "view/map/SubscriptionDrop.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/components/Landing.h"

namespace {

constexpr double BETWEEN = 0.05, FALL_LEAST = 1.5, FALL_MOST = 2, APPEAR = 0.3, ASIDE = 0.1;

void sound(const char* id)
{
    SoundsManager::current().playSound(id);
}

} // namespace

SubscriptionDrop::SubscriptionDrop(const std::string& texture, int count, Point from, std::function<Point()> to,
                                   std::function<void(int no)> onLanded)
    : _count(count), _onLanded(std::move(onLanded))
{
    setTouchable(false);
    double longest = 0;
    for (int i = 0; i < count; ++i) {
        const Ref<Image> thing = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
        thing->setPivot(thing->width() / 2, thing->height() / 2);
        const double seconds = MathUtil::randomNumber(FALL_LEAST, FALL_MOST);
        longest = std::max(longest, BETWEEN * i + seconds);
        later(BETWEEN * i, [this, thing, from, seconds] { drop(thing, from, seconds); });
        thing->setVisible(false);
    }
    later(longest, [this, to] { fly(to); });
}

void SubscriptionDrop::drop(const Ref<Image>& thing, Point from, double seconds)
{
    const Point middle = AlignUtil::screenCenter();
    const Point landing{middle.x + MathUtil::randomInt(-150, 150), middle.y + MathUtil::randomInt(20, 50)};
    thing->setVisible(true);
    thing->setPosition(from);
    sound("collectFlower1");
    tweenFrom(*thing, APPEAR, {.scale = 0.01, .alpha = 0});
    tween(*thing, seconds, {.y = landing.y}, Ease::bounceOut);
    tween(*thing, seconds - ASIDE, {.x = landing.x}).after(ASIDE);
    later(seconds / 3, [] { sound("coinHit"); });
    later(seconds, [] { sound("coinHit"); });
}

void SubscriptionDrop::fly(const std::function<Point()>& to)
{
    const std::vector<Ref<DisplayObject>> things = children();
    const Ref<Landing> landing = addChild(make<Landing>(to));
    for (int i = 0; i < _count; ++i) {
        DisplayObject& thing = *things[static_cast<size_t>(i)];
        landing->adopt(thing);
        landing->land(thing, {.seconds = 1.4, .tailFrom = 0.5, .tailUntil = 0.9}, BETWEEN * i, 0, [this, i] {
            sound("coinFly");
            _onLanded(i + 1);
            if (i + 1 == _count)
                _onLanded = {};
        });
    }
}
