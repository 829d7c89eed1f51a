#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "display/DisplayObject.h"

#include <array>
#include <vector>

struct FrameEvent;

/// Small stars: a trail behind whatever flies, and a burst where it lands.
class CometTail : public Owner, public Current<CometTail> {
public:
    using Range = std::array<double, 2>; // any number from the first up to the second

    /// How stars move, counted in ticks of a sixtieth of a second, and grow.
    struct Stars {
        double gravity;
        Range speedX, speedY;
        Range startScale, finalScale; // the final one is a whole number
        double durationDivider;       // the larger, the sooner they are gone
    };
    inline static Static<Stars> STARS_TAIL{{0.2, {-0.5, 0.5}, {-0.6, 0.2}, {1.25, 1.25}, {1.5, 2.2}, 1}};
    inline static Static<Stars> STARS_HIT{{0.15, {-2.4, 2.4}, {-5, 0.4}, {1, 1}, {4, 5}, 3.5}};
    // Each spawn makes one star more than these say.
    inline static Static<int> STARS_TAIL_PER_FRAME{1};
    inline static Static<double> STARS_TAIL_PER_FRAME_CHANCE{0.66};
    inline static Static<Range> STARS_HIT_RANGE{{4, 6}}; // both ends count

    /// So many at once, whatever flies: all trails grow thinner before it comes to that.
    static constexpr size_t MOST_STARS = 320;

    /// Takes over what the game data has of these: "STARS_TAIL_GRAVITY", "STARS_HIT_SPEED_RANGE_X" …
    static void initData(const Value& data);

    CometTail();
    ~CometTail() override;

    /// Stars fall off the target while it is on the screen, with this chance in each tick; below 0 means the usual one.
    /// A trail that is there already goes on as it is.
    void makeTail(DisplayObject& target, double chancePerFrame = -1);
    void removeTail(const DisplayObject& target);
    /// Ends the trail, with a burst if wanted.
    void makeHit(DisplayObject& target, bool doThat = false);
    /// Ends all trails; stars that are still there fade where they are.
    void clean();

private:
    class Particle;
    struct Tail {
        Weak<DisplayObject> view;
        double chance;
    };
    std::vector<Tail> _tails;
    std::vector<Ref<Particle>> _particles;
    double _ticks = 0; // that have passed and were not made yet

    void onFrame(const FrameEvent& event);
    /// 1 until three quarters of them are there, 0 at their limit.
    double roomLeft() const;
    void spawn(DisplayObject& target, const Stars& stars, int quantity);
};
