#pragma once

#include <set>
#include <string>

/// Lists what views have requested and the content does not have, or what was not loaded yet: textures, texts, styles,
/// sounds, clips, or space for a text. The game continues without them, but tests and `--shots` fail if the list is not
/// empty.
struct Missing {
    static void report(const std::string& kind, const std::string& name);
    /// Entries such as "sound openPanel", sorted, each listed once.
    static const std::set<std::string>& all();
};
