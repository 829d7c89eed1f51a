#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <functional>
#include <string>

/// A subscriber's daily gift: coins or hearts fall out of the subscription's button onto the map, bounce, and fly to
/// their bar. What they bring is the player's already.
class SubscriptionDrop : public Container {
public:
    /// How the things look, where they come from, where they go; what happens as each of them lands.
    SubscriptionDrop(const std::string& texture, int count, Point from, std::function<Point()> to,
                     std::function<void(int no)> onLanded);

private:
    const int _count;
    std::function<void(int no)> _onLanded; // it goes with the last one

    void drop(const Ref<Image>& thing, Point from, double seconds);
    void fly(const std::function<Point()>& to);
};
