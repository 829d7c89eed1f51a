#pragma once

#include "base/Current.h"
#include "base/Static.h"
#include "codec/Value.h"
#include "display/DisplayObject.h"

#include <array>
#include <vector>

struct FrameEvent;

/// Small stars that follow flying objects, and bursts of stars where they land.
class CometTail : public Owner, public Current<CometTail> {
public:
    using Range = std::array<double, 2>; // a random number between these limits

    /// How the stars of an effect move and grow. Speeds are per tick, which is 1/60 of a second.
    struct Stars {
        double gravity;
        Range speedX, speedY;
        Range startScale, finalScale; // `finalScale` is rounded down to a whole number
        double starLifetimeDivider;   // the larger, the sooner the stars fade
    };
    inline static Static<Stars> STARS_TAIL{{0.2, {-0.5, 0.5}, {-0.6, 0.2}, {1.25, 1.25}, {1.5, 2.2}, 1}};
    inline static Static<Stars> STARS_HIT{{0.15, {-2.4, 2.4}, {-5, 0.4}, {1, 1}, {4, 5}, 3.5}};
    // Each time that stars are created, there is one more than these numbers say.
    inline static Static<int> STARS_TAIL_PER_FRAME{1};
    inline static Static<double> STARS_TAIL_PER_FRAME_CHANCE{0.66};
    inline static Static<Range> STARS_HIT_RANGE{{4, 6}}; // minimum and maximum, both included

    /// The maximum number of stars at the same time. All trails get thinner before it is reached.
    static constexpr size_t MAX_STARS = 320;

    /// Reads these settings from the game data, such as "STARS_TAIL_GRAVITY" and "STARS_HIT_SPEED_RANGE_X".
    static void initData(const Value& data);

    CometTail();
    ~CometTail() override;

    /// Lets stars fall off the target while it is visible. `chancePerFrame` is the chance of a star in each tick;
    /// negative for the default. Does nothing if the target has a trail already.
    void makeTail(DisplayObject& target, double chancePerFrame = -1);
    void removeTail(const DisplayObject& target);
    /// Removes the trail of the target. With `doThat`, it ends with a burst of stars.
    void makeHit(DisplayObject& target, bool doThat = false);
    /// Removes all trails. Stars that are still visible fade without moving.
    void clean();

private:
    class Particle;
    struct Tail {
        Weak<DisplayObject> view;
        double chance;
    };
    std::vector<Tail> _tails;
    std::vector<Ref<Particle>> _particles;
    double _pendingStarTicks = 0; // the part of the elapsed time for which no stars were created yet

    void onFrame(const FrameEvent& event);
    /// A factor for the chance of new stars: 1 until there are three quarters of `MAX_STARS`, then falling to 0.
    double starChanceFactor() const;
    void createStars(DisplayObject& target, const Stars& stars, int quantity);
};
