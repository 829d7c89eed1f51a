#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "sound/SoundClip.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// Short sounds by name, loaded from a zip archive of sound files. Files such as `tap~1` and `tap~2` are variants of
/// one sound "tap", which `SoundClip` chooses at random.
class SoundLibrary : public RefCounted {
public:
    /// Loads an archive from the program's packaged files on another thread. `end` gets null if it is missing or
    /// damaged.
    static void load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end);

    std::vector<std::string> names() const;
    /// Returns null if there is no sound with that name. A damaged sound is silent.
    Ref<Sound> sound(std::string_view name) const;

private:
    std::map<std::string, Ref<SoundClip>, std::less<>> _sounds;
};
