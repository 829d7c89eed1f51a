#pragma once

#include "display/Container.h"

#include <optional>
#include <string>

/// The message of a tutorial, with the guide of the current world.
class TutorialMessage : public Container {
public:
    /// By default, the message has the size and the guide's expression of most tutorials.
    explicit TutorialMessage(const std::string& text, std::optional<Point> size = {}, const std::string& face = {});
};
