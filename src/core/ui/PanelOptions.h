#pragma once

#include "display/Container.h"
#include "tween/DisplayValues.h"
#include "vos/InitObject.h"

#include <optional>
#include <string>
#include <vector>

/// From where a panel comes and where it goes. A panel without a way out goes back the way it came.
struct PanelTransition {
    std::optional<DisplayValues> open = {};
    std::optional<DisplayValues> close = {};
};

/// How a panel is opened: whoever opens it names what matters, and the panel carries it from then on.
struct PanelOptions {
    PanelTransition transition = {};
    InitObject initObj = {};
    std::optional<Point> offsets = {}; // from the centre, or the place itself; the panel's own if not told
    bool centerOnScreen = true;
    bool fitToScreen = true;
    double freeHead = 0;                                 // of the stage, which it leaves free when it is fitted
    bool lockBackground = true;                          // modal
    Weak<Container> holder = {};                         // the panels' layer if not told
    bool autoOpen = true;                                // when its content is ready
    std::optional<std::vector<std::string>> sounds = {}; // opening, closing
    std::vector<double> durations = {};                  // opening, closing, in seconds
};
