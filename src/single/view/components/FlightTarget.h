#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <functional>

/// The target of flying pictures, which are its children and come to rest at its origin. If the screen is rotated, the
/// target moves with it. If the player changes the screen, all pictures land at once. Removes itself when the last one
/// has landed.
class FlightTarget : public Container {
public:
    explicit FlightTarget(std::function<Point()> place);

    /// The duration of a flight, and when the trail of stars begins and ends, in seconds. `starChance` is the chance of
    /// a new star in each tick.
    struct FlightOptions {
        double seconds, tailStart, tailEnd, starChance = 0.25;
    };
    /// Lets a child fly to the target. `scale` is its size when it lands; 0 keeps the size.
    void animateChildToTarget(DisplayObject& child, const FlightOptions& way, double delay, double scale,
                              std::function<void()> onLanded, const char* sound = "useBombHelper");
    /// Lets `count` copies of the picture fly one after the other. `onLanded` receives the number of each copy, from 0.
    /// Returns the seconds until the last one lands.
    double animateCopiesToTarget(const Image& picture, int count, double landedSize, const char* sound,
                                 std::function<void(int i)> onLanded);

private:
    const std::function<Point()> _getPosition;
    int _flyingCount = 0;

    void updatePosition();
    void landAllRewards();
    void onScreenHidden() { dispose(); }
};
