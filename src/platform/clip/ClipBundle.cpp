/*
 * Turns the bytes of a bundle into textures and timelines, from which it creates clips. `load`
 * parses in a worker and makes the bundle in the callback, because reference-counted objects
 * belong to the main thread. Clips refer to the timelines in `_content` and keep the bundle alive
 * for that.
 */
#include "clip/ClipBundle.h"

#include "clip/Clip.h"
#include "clip/ClipReader.h"
#include "codec/Picture.h"
#include "files/Files.h"
#include "work/Workers.h"

void ClipBundle::load(const Owner& owner, std::string bytes,
                      std::function<void(Ref<ClipBundle>, const std::string&)> end)
{
    struct Result {
        std::optional<ClipContent> content;
        std::string error;
    };
    const bool isDecodedLate = Files::exists() && Files::current().decodesPicturesOnDemand;
    // The `+` makes the lambda a function pointer, so that both branches have the same type.
    const ClipReader::ReadPicture readPicture =
        isDecodedLate ? Picture::readSizeOnly : +[](std::string_view page) { return Picture::read(page); };
    const auto read = [bytes = std::move(bytes), readPicture]() mutable {
        Result result;
        result.content = ClipReader::read(std::move(bytes), readPicture, result.error);
        return result;
    };
    Workers::current().run(owner, read, [end = std::move(end)](Result&& result) {
        end(result.content ? Ref<ClipBundle>::adopt(::new ClipBundle(std::move(*result.content))) : nullptr,
            result.error);
    });
}

ClipBundle::ClipBundle(ClipContent content)
{
    std::vector<Ref<Texture>> pages;
    for (ClipContent::Page& page : content.pages) {
        // Keeps the encoded page, so that its pixels can be decoded again when the texture asks
        // for them.
        const auto reload = [file = std::move(page.file)] { return Picture::read(file).value_or(Pixels()); };
        pages.push_back(Texture::fromPixels(page.pixels, {.scale = content.scale, .reloadPixels = reload}));
    }
    for (const auto& [name, picture] : content.pictures)
        _textures[name] = pages[picture.page]->region(picture.region);
    // The textures are made, so the pages with their pixels are released before the rest is kept.
    content.pages.clear();
    _content = std::make_unique<const ClipContent>(std::move(content));
}

// `ClipContent` is complete here, which `std::unique_ptr` needs to delete it.
ClipBundle::~ClipBundle() = default;

bool ClipBundle::hasClip(std::string_view name) const
{
    return _content->timelines.contains(name);
}

Ref<Clip> ClipBundle::clip(std::string_view name)
{
    const auto timeline = _content->timelines.find(name);
    return timeline == _content->timelines.end() ? nullptr : make<Clip>(this, timeline->second);
}

Ref<Texture> ClipBundle::texture(std::string_view name) const
{
    const auto texture = _textures.find(name);
    return texture == _textures.end() ? nullptr : texture->second;
}
