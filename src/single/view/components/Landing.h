#pragma once

#include "display/Container.h"

#include <functional>

/// A place on the screen to which things fly, each of them a child that comes to rest at the origin. They land there
/// also when the device is turned on their way.
class Landing : public Container {
public:
    explicit Landing(std::function<Point()> place);

private:
    const std::function<Point()> _place;

    void follow();
};
