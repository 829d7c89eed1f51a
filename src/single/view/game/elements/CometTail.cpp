/*
 * Throws stars from moving objects and lets them drift, grow, turn and fade. `makeTail` and
 * `removeTail` only edit `_tails`, which holds its targets weakly. On each frame, `onFrame` first
 * moves the stars and drops those that have ended, then draws lots for new ones, once per tick and
 * trail. `makeHit` does not wait for a tick but creates its burst at once. Both ways end in
 * `createStars`, so trails and bursts share `_particles` and its limit. Stars become children of
 * the target's parent, which is why they stay behind when the target flies on.
 */
#include "view/game/elements/CometTail.h"

#include "clip/Clip.h"
#include "display/Image.h"
#include "display/Stage.h"
#include "managers/AssetsManager.h"
#include "services/DataReaders.h"
#include "utils/MathUtil.h"
#include "view/game/elements/Tile.h"

#include <algorithm>

static const DataReaders::TuningReader tuningReader{CometTail::initData};

namespace {

constexpr double TICKS_PER_SECOND = 60;   // speeds and chances in the game data are given per tick
constexpr double MAX_TICKS_PER_FRAME = 6; // so that a very long frame does not create hundreds of stars
constexpr double STAR_GROW_TIME = 0.3;    // seconds in which a star grows before it begins to fade

double interpolate(double from, double to, double part)
{
    return from + (to - from) * part;
}

void readNumber(const Value& value, double& number)
{
    // Without a value, the number keeps its current setting.
    if (value)
        number = value.number();
}

void readRange(const Value& value, CometTail::Range& range)
{
    // A range with fewer than two numbers is ignored as a whole, so the limits always come from
    // the same source.
    if (value.size() >= 2)
        range = {value[size_t{0}].number(), value[size_t{1}].number()};
}

// `name` is the prefix of the keys: "STARS_HIT_" leads to "STARS_HIT_GRAVITY" and so on.
void readStars(const Value& data, const std::string& name, CometTail::Stars& stars)
{
    readNumber(data[name + "GRAVITY"], stars.gravity);
    readRange(data[name + "SPEED_RANGE_X"], stars.speedX);
    readRange(data[name + "SPEED_RANGE_Y"], stars.speedY);
    readRange(data[name + "START_SCALE"], stars.startScale);
    readRange(data[name + "FINAL_SCALE"], stars.finalScale);
    readNumber(data[name + "DURATION_DIVIDER"], stars.starLifetimeDivider);
}

/// The center of the target, in the coordinates of its parent.
Point centerOf(const DisplayObject& target)
{
    // The order matters: a tile knows its own center, and a clip counts as centered on its origin.
    // Only other objects are measured.
    if (const auto* tile = dynamic_cast<const Tile*>(&target))
        return tile->center();
    if (dynamic_cast<const Clip*>(&target))
        return target.position();
    return target.bounds().center();
}

} // namespace

/// A star. It appears quickly, then grows, rotates and fades.
class CometTail::Particle : public Image {
public:
    // A star lives for `_finalScale / starLifetimeDivider` seconds, including the time in which it
    // grows. With the default trail, a random 1.7 is cut to 1, which gives 1 second: 0.3 to grow
    // and 0.7 to fade. It turns by 90 to 120 degrees in total, in the direction of its horizontal
    // speed.
    Particle(const Stars& stars, Point place)
        : Image(AssetsManager::current().getTexture("particle")),
          _speed{MathUtil::randomNumberFromRange(stars.speedX), MathUtil::randomNumberFromRange(stars.speedY)},
          _gravity(stars.gravity),
          _startScale(MathUtil::randomNumberFromRange(stars.startScale)),
          _finalScale(std::trunc(MathUtil::randomNumberFromRange(stars.finalScale))),
          _life(_finalScale / stars.starLifetimeDivider - STAR_GROW_TIME),
          _turn(MathUtil::degreesToRadians(MathUtil::randomNumber(90, 120)) * (_speed.x < 0 ? -1 : 1))
    {
        setTouchable(false);
        // Scale and rotation work around the pivot, so the star has to be held at its middle.
        setPivot(width() / 2, height() / 2);
        setPosition(place + Point{MathUtil::randomNumber(-2, 2), MathUtil::randomNumber(-5, 5)});
        setScale(_startScale);
    }

    // Only the movement ends. The age still advances in `move`, so the star goes on growing and
    // fading.
    void stopMoving() { _speed = {}, _gravity = 0; }
    /// Returns false when the star has faded.
    bool move(double seconds)
    {
        const double ticks = seconds * TICKS_PER_SECOND;
        setPosition(position() + _speed * ticks);
        _speed.y += _gravity * ticks;
        _age += seconds;
        if (_age < STAR_GROW_TIME) {
            // The first phase covers a third of the final scale and of the turn. The second phase
            // starts from the same values, so there is no jump between them.
            const double part = Ease::quadOut(_age / STAR_GROW_TIME);
            setScale(interpolate(_startScale, _finalScale / 3, part));
            setRotation(_turn / 3 * part);
            return true;
        }
        // A star whose `_life` is not positive ends here as soon as it has grown, for example when
        // its final scale was cut to 0. Written as a negation, the test also ends a star whose
        // `_life` is not a number. The division below therefore has a positive divisor.
        if (!(_age < STAR_GROW_TIME + _life))
            return false;
        const double part = Ease::quadOut((_age - STAR_GROW_TIME) / _life);
        setScale(interpolate(_finalScale / 3, _finalScale, part));
        setRotation(interpolate(_turn / 3, _turn, part));
        setAlpha(1 - part);
        return true;
    }

private:
    // The constructor relies on this order of the fields: `_life` is computed from `_finalScale`,
    // and `_turn` from the sign of `_speed.x`.
    Point _speed;
    double _gravity;
    const double _startScale, _finalScale, _life, _turn;
    double _age = 0;
};

void CometTail::initData(const Value& data)
{
    readStars(data, "STARS_TAIL_", STARS_TAIL.change());
    readStars(data, "STARS_HIT_", STARS_HIT.change());
    readNumber(data["STARS_TAIL_PER_FRAME_CHANCE"], STARS_TAIL_PER_FRAME_CHANCE.change());
    readRange(data["STARS_HIT_RANGE"], STARS_HIT_RANGE.change());
    if (const Value perFrame = data["STARS_TAIL_PER_FRAME"])
        STARS_TAIL_PER_FRAME = static_cast<int>(perFrame.integer());
}

CometTail::CometTail()
{
    listen(Stage::current(), FrameEvent::FRAME, &CometTail::onFrame);
}

CometTail::~CometTail()
{
    // Members are destroyed before the base class, so the frame callback has to end while `_tails`
    // and `_particles` still exist.
    removeCallbacks();
}

void CometTail::makeTail(DisplayObject& target, double chancePerFrame)
{
    // A second call for the same target keeps the chance of the first one. The default chance is
    // looked up now, so a later change of it affects new trails only.
    const auto isTarget = [&target](const Tail& tail) { return tail.view.get() == &target; };
    if (std::ranges::none_of(_tails, isTarget))
        _tails.push_back({&target, chancePerFrame < 0 ? *STARS_TAIL_PER_FRAME_CHANCE : chancePerFrame});
}

void CometTail::removeTail(const DisplayObject& target)
{
    std::erase_if(_tails, [&target](const Tail& tail) { return !tail.view || tail.view.get() == &target; });
}

void CometTail::makeHit(DisplayObject& target, bool doThat)
{
    // The trail ends in either case, even without a burst.
    removeTail(target);
    if (doThat)
        createStars(target, STARS_HIT, MathUtil::randomIntFromRange(*STARS_HIT_RANGE));
}

void CometTail::clean()
{
    _tails.clear();
    for (const Ref<Particle>& particle : _particles)
        particle->stopMoving();
}

void CometTail::onFrame(const FrameEvent& event)
{
    // A star may have been disposed from outside, for instance with its container, so this is
    // checked before it is moved.
    std::erase_if(_particles, [&event](const Ref<Particle>& particle) {
        const bool isThere = !particle->isDisposed() && particle->move(event.seconds);
        if (!isThere)
            particle->dispose();
        return !isThere;
    });
    // Targets that no longer exist must go first, because the loop below dereferences the rest.
    std::erase_if(_tails, [](const Tail& tail) { return !tail.view; });
    // Whole ticks are used up and the remainder is kept for the next frame. At 120 frames per
    // second, a frame adds half a tick, so every second frame draws lots; at 30, each frame does
    // so twice. Ticks above the maximum are dropped.
    for (_pendingStarTicks = std::min(_pendingStarTicks + event.seconds * TICKS_PER_SECOND, MAX_TICKS_PER_FRAME);
         _pendingStarTicks >= 1; --_pendingStarTicks)
        for (const Tail& tail : _tails)
            if (MathUtil::flipCoin(tail.chance * starChanceFactor()))
                createStars(*tail.view.get(), STARS_TAIL, STARS_TAIL_PER_FRAME);
}

double CometTail::starChanceFactor() const
{
    // With 240 of 320 stars the result is 1, with 280 it is 0.5 and with 320 it is 0.
    return std::min(1.0, 4 * (1 - static_cast<double>(_particles.size()) / MAX_STARS));
}

void CometTail::createStars(DisplayObject& target, const Stars& stars, int quantity)
{
    Container* parent = target.parent();
    if (!parent)
        return;
    const Point origin = centerOf(target);
    // The factor is checked again before each star, so a burst stops in the middle when the limit
    // is reached.
    for (int i = 0; i <= quantity && starChanceFactor() > 0; ++i) {
        // Stars lie below an opaque target but on top of a translucent one. Only the target's own
        // alpha counts, not that of its children. The index is looked up for each star, because
        // every insertion below the target moves it up by one.
        const size_t below = target.alpha() == 1 ? *parent->indexOf(target) : parent->childCount();
        _particles.push_back(parent->addChildAt(make<Particle>(stars, origin), below));
    }
}
