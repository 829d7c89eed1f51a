#pragma once

#include "base/Owner.h"
#include "base/Ref.h"
#include "display/Texture.h"

#include <map>
#include <memory>
#include <string>

class Clip;
struct ClipContent;
struct ClipTimeline;

/// A file with animations and their pictures. It stays in memory as long as one of its clips exists.
class ClipBundle : public RefCounted {
public:
    /// Reads a bundle from the content of its file, mostly on another thread. In a later frame, `end` gets the bundle,
    /// or null and an error message.
    static void load(const Owner& owner, std::string bytes,
                     std::function<void(Ref<ClipBundle> bundle, const std::string& error)> end);
    ~ClipBundle() override;

    bool hasClip(std::string_view name) const;
    /// Creates a clip that is stopped at its first frame. Returns null if there is none of that name.
    Ref<Clip> clip(std::string_view name);
    /// Returns a picture of the bundle, or null if there is none of that name.
    Ref<Texture> texture(std::string_view name) const;

private:
    friend class Clip;

    std::unique_ptr<const ClipContent> _content; // without the pixels of its pictures, which are in `_textures`
    std::map<std::string, Ref<Texture>, std::less<>> _textures;

    explicit ClipBundle(ClipContent content);
};
