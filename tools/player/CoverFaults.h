#pragma once

#include <string>
#include <vector>

class DisplayObject;

/// Letters and buttons that stand still lie wholly on the screen, and nothing of another part is drawn over them. Much
/// that lies above a thing hides nothing of it: pictures with and without both tell.
struct CoverFaults {
    /// A line for each thing of which that is not so, whatever the player has before him: what lies below a panel does
    /// not count, nor what he can drag on a map. A tenth of a second passes.
    static std::vector<std::string> find();
    /// The same for what is in a view, wherever that is.
    static std::vector<std::string> findIn(DisplayObject& view);
};
