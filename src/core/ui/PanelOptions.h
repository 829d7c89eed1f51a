#pragma once

#include "display/Container.h"
#include "tween/DisplayValues.h"
#include "vos/InitObject.h"

#include <optional>
#include <string>
#include <vector>

/// How a panel opens and closes: it is animated from the values in `open`, and later to those in `close`. Without
/// `close`, the opening animation is played backwards.
struct PanelTransition {
    std::optional<DisplayValues> open = {};
    std::optional<DisplayValues> close = {};
};

/// Options of `PopUpManager::createPanel`, which copies them into the panel.
struct PanelOptions {
    PanelTransition transition = {};
    InitObject initObj = {};
    /// The distance from the stage's centre or, without `centerOnScreen`, the panel's position. If empty, the offsets
    /// that the panel has set itself are used.
    std::optional<Point> offsets = {};
    bool centerOnScreen = true;
    bool fitToScreen = true;     // shrinks a panel that is larger than the stage
    double freeTopHeight = 0;    // the height at the top of the stage that a fitted panel leaves free
    bool lockBackground = true;  // modal: darkens everything below the panel and blocks touches
    Weak<Container> holder = {}; // the panel's parent; if empty, the layer for panels
    bool autoOpen = true;        // opens the panel as soon as its content is ready
    std::optional<std::vector<std::string>> sounds = {}; // the ids of the opening and the closing sound
    std::vector<double> durations = {};                  // of the opening and the closing animation, in seconds
};
