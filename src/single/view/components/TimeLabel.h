#pragma once

#include "display/Container.h"
#include "text/TextField.h"

/// The remaining time below a round button of the map. Hidden while there is none.
class TimeLabel : public Container {
public:
    /// `name` is the name of the text in the layout of the map screen.
    explicit TimeLabel(const std::string& name);

    /// In seconds. The time is hidden if it is 0 or negative.
    void setTime(double seconds);
    bool hasTime() const { return isVisible(); }

private:
    Ref<TextField> _txtTime;
};
