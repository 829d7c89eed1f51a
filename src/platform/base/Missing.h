#pragma once

#include "base/Static.h"

#include <set>
#include <string>

/// Remembers what a view asked for and the content lacks: a texture, a text, a style, a sound, a clip. The game goes on
/// without it; tests and picture runs fail when the list is not empty.
struct Missing {
    static void report(const std::string& kind, const std::string& name) { _all.change().insert(kind + " " + name); }
    /// In the order of the alphabet, each once: "sound openPanel".
    static const std::set<std::string>& all() { return _all; }

private:
    inline static Static<std::set<std::string>> _all;
};
