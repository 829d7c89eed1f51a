#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <functional>
#include <string>

/// A subscriber's daily gift: coins or hearts fall out of the subscription's button onto the map, bounce, and fly to
/// their bar. The player owns them already.
class SubscriptionDrop : public Container {
public:
    /// `texture` is the picture of each coin or heart. They fall from `from` and fly to `to`, both positions on the
    /// screen. `onLanded` is called for each of them with its number, from 1.
    SubscriptionDrop(const std::string& texture, int count, Point from, std::function<Point()> to,
                     std::function<void(int no)> onLanded);

private:
    const int _pictureCount;
    /// Cleared after the last landing, because panels stay closed as long as this function exists: it holds an
    /// `AutoPopController::QueuePause`.
    std::function<void(int no)> _onLanded;

    void drop(const Ref<Image>& thing, Point from, double seconds);
    void fly(const std::function<Point()>& to);
};
