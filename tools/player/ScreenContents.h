#pragma once

#include "display/Stage.h"

#include <string>
#include <vector>

/// What a player can read and use. It must not depend on the way there: a map that is opened again, a game that is
/// started again and a device that is rotated back show the same as before.
struct ScreenContents {
    using List = std::vector<std::string>;

    /// Returns the visible texts, the pictures that have a name, the buttons and whether they are enabled, and what is
    /// grey, in alphabetical order. Countdowns are left out.
    static List find(const DisplayObject& view = Stage::current());
    /// Returns what is in only one of two lists.
    static List compare(const List& before, const List& after);
    static bool hasText(const std::string& text, const DisplayObject& view = Stage::current());
};
