#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The time under a round button of the map. It hides while there is none.
class TimePlate : public Container {
public:
    /// Where the text has its place in the layout of the map's screen.
    explicit TimePlate(const std::string& name);

    /// Seconds; at 0 and below there is nothing to wait for.
    void setTime(double seconds);
    bool hasTime() const { return isVisible(); }

private:
    Ref<TextField> _text;
};
