#pragma once

#include <set>
#include <string>

/// Remembers what a view asked for and the content lacks: a texture, a text, a style, a sound, a clip, room for a
/// text. The game goes on without it; tests and picture runs fail when the list is not empty.
struct Missing {
    static void report(const std::string& kind, const std::string& name);
    /// In the order of the alphabet, each once: "sound openPanel".
    static const std::set<std::string>& all();
};
