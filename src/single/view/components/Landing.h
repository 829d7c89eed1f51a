#pragma once

#include "display/Container.h"
#include "display/Image.h"

#include <functional>

/// A place on the screen to which things fly, each of them a child that comes to rest at the origin. They land there
/// also when the device is turned on their way, and at once when the player goes on to another screen. Once all have
/// landed the place goes.
class Landing : public Container {
public:
    explicit Landing(std::function<Point()> place);

    /// How something flies, in seconds: the stars behind it fall from one to the other, in each tick by this chance.
    struct Way {
        double seconds, tailFrom, tailUntil, tail = 0.25;
    };
    /// A child sets out after the delay, and is as large as that when it lands; 0 leaves it as it is.
    void land(DisplayObject& child, const Way& way, double delay, double scale, std::function<void()> onLanded,
              const char* sound = "useBombHelper");
    /// So many copies of the picture fly here, one after the other, and each tells when it has landed, from 0. Answers
    /// with the seconds until all have.
    double fly(const Image& picture, int count, double landedSize, const char* sound,
               std::function<void(int i)> onLanded);

private:
    const std::function<Point()> _place;
    int _underWay = 0;

    void follow();
    void hurry();
    void leave() { dispose(); }
};
