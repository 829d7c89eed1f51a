#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "sound/SoundClip.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// The short sounds of a packaged library, by name: a zip of sound files. `tap~1` and `tap~2` are takes of one sound
/// named "tap", of which each play picks another.
class SoundLibrary : public Counted {
public:
    /// Reads a packaged file in the background. `end` gets none when there is no such file or it is broken.
    static void load(std::string path, const Owner& owner, std::function<void(Ref<SoundLibrary>)> end);

    std::vector<std::string> names() const;
    /// None when there is no sound of that name. A damaged one is silent.
    Ref<Sound> sound(std::string_view name) const;

private:
    std::map<std::string, Ref<SoundClip>, std::less<>> _sounds;
};
