#pragma once

#include "display/Container.h"

#include <string>

/// The message of a tutorial that stands beside a panel: as high as its text, with the guide of the current world on
/// its upper edge.
class NarrowTutorialMessage : public Container {
public:
    NarrowTutorialMessage(const std::string& text, double width);
};
