#pragma once

#include "display/Container.h"

#include <optional>
#include <string>

/// What the guide of the shown world says to a tutorial.
class TutorialMessage : public Container {
public:
    /// Of the usual size if none is told, and with the guide's usual face.
    explicit TutorialMessage(const std::string& text, std::optional<Point> size = {}, const std::string& face = {});
};
