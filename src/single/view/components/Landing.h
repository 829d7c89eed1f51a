#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <functional>

/// A place on the screen to which things fly, each of them a child that comes to rest at the origin. They land there
/// also when the device is turned on their way, and end with the screen.
class Landing : public Container {
public:
    explicit Landing(std::function<Point()> place);

    /// So many copies of the picture fly here, one after the other, and each tells when it has landed, from 0. Then the
    /// place goes. Answers with the seconds until then.
    double fly(const Image& picture, int count, double landedSize, const char* sound,
               std::function<void(int i)> onLanded);

private:
    const std::function<Point()> _place;

    void follow();
    void leave() { dispose(); }
};
