/*
 * Lets a number of equal pictures fall one after the other from a point to random places near the
 * middle of the screen, then sends them to a target. The constructor plans everything with timers:
 * a staggered `drop` for each picture and one `fly` when the last of them has come to rest. `fly`
 * moves the pictures into a `FlightTarget` and reports their landings by number.
 */
#include "view/map/SubscriptionDrop.h"

#include "managers/AssetsManager.h"
#include "managers/SoundsManager.h"
#include "tween/Tween.h"
#include "utils/AlignUtil.h"
#include "utils/MathUtil.h"
#include "view/components/FlightTarget.h"

namespace {

constexpr double DELAY_BETWEEN_COINS_OR_HEARTS = 0.05, MIN_FALL_TIME = 1.5, MAX_FALL_TIME = 2, APPEAR_TIME = 0.3,
                 SIDEWAYS_MOVE_DELAY = 0.1;

void playSound(const char* id)
{
    SoundsManager::current().playSound(id);
}

} // namespace

SubscriptionDrop::SubscriptionDrop(const std::string& texture, int count, Point from, std::function<Point()> to,
                                   std::function<void(int no)> onLanded)
    : _pictureCount(count), _onLanded(std::move(onLanded))
{
    setTouchable(false);
    double longest = 0;
    for (int i = 0; i < count; ++i) {
        const Ref<Image> thing = addChild(make<Image>(AssetsManager::current().getTexture(texture)));
        thing->setPivot(thing->width() / 2, thing->height() / 2);
        const double seconds = MathUtil::randomNumber(MIN_FALL_TIME, MAX_FALL_TIME);
        // Fall times are random, so the last to start need not be the last to stop. If the first
        // takes 2 s and the second starts at 0.05 s and takes 1.5 s, they end at 2 s and 1.55 s,
        // and the flight must wait for 2 s.
        longest = std::max(longest, DELAY_BETWEEN_COINS_OR_HEARTS * i + seconds);
        later(DELAY_BETWEEN_COINS_OR_HEARTS * i, [this, thing, from, seconds] { drop(thing, from, seconds); });
        // Hidden until its own `drop` begins; otherwise it would already be seen at the
        // container's origin.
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
    playSound("collectFlower1");
    tweenFrom(*thing, APPEAR_TIME, {.scale = 0.01, .alpha = 0});
    tween(*thing, seconds, {.y = landing.y}, Ease::bounceOut);
    // Starts 0.1 s late and lasts 0.1 s less, so both movements end together: a fall of 1.5 s has
    // 1.4 s of sideways motion.
    tween(*thing, seconds - SIDEWAYS_MOVE_DELAY, {.x = landing.x}).after(SIDEWAYS_MOVE_DELAY);
    // Roughly the first contact with the ground, which a standard bounce easing reaches after
    // 1/2.75 of its time. The second sound marks the end of the fall.
    later(seconds / 3, [] { playSound("coinHit"); });
    later(seconds, [] { playSound("coinHit"); });
}

void SubscriptionDrop::fly(const std::function<Point()>& to)
{
    // A copy, made before the `FlightTarget` becomes a child too. The loop moves the pictures out
    // of this container, so the live list would shift under its indices.
    const std::vector<Ref<DisplayObject>> things = children();
    const Ref<FlightTarget> landing = addChild(make<FlightTarget>(to));
    for (int i = 0; i < _pictureCount; ++i) {
        DisplayObject& thing = *things[static_cast<size_t>(i)];
        landing->addChildKeepingPosition(thing);
        landing->animateChildToTarget(thing, {.seconds = 1.4, .tailStart = 0.5, .tailEnd = 0.9},
                                      DELAY_BETWEEN_COINS_OR_HEARTS * i, 0, [this, i] {
                                          playSound("coinFly");
                                          _onLanded(i + 1);
                                          // Flights have the same length and start in order, so
                                          // the highest number lands last. The function is
                                          // released after its last call has returned.
                                          if (i + 1 == _pictureCount)
                                              _onLanded = {};
                                      });
    }
}
