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

/// Animations that were drawn and written together, with their pictures. Its clips hold it: one that is dropped stays
/// in memory until the last of them has gone.
class ClipBundle : public Counted {
public:
    /// Makes a bundle from the bytes of its file. Most of that is done on another thread; in a later turn of the main
    /// loop `end` gets the bundle, or none and what is wrong with it.
    static void load(const Owner& owner, std::string bytes,
                     std::function<void(Ref<ClipBundle> bundle, const std::string& error)> end);
    ~ClipBundle() override;

    bool hasClip(std::string_view name) const;
    /// A new one each time, stopped on its first frame; none if there is none of that name.
    Ref<Clip> clip(std::string_view name);
    /// One of its pictures, or none.
    Ref<Texture> texture(std::string_view name) const;

private:
    friend class Clip;

    std::unique_ptr<const ClipContent> _content; // without its pixels
    std::map<std::string, Ref<Texture>, std::less<>> _textures;

    explicit ClipBundle(ClipContent content);
};
