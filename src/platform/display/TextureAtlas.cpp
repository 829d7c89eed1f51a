/*
 * Reads named regions from XML into textures that share one page, and finds them by name or
 * prefix. The sorted map owns the textures; the hash map only borrows its names and pointers, so
 * entries of the sorted map must not be removed or replaced once `read` has built the index.
 */
#include "display/TextureAtlas.h"

#include "codec/Xml.h"

#include <cstdio>

namespace {

std::optional<Rect> readNineSliceGrid(const Xml& region)
{
    Rect grid;
    const std::string text(region.attribute("grid"));
    // All four numbers must be readable: "20,10,50" gives no grid.
    const bool isWhole = std::sscanf(text.c_str(), "%lf,%lf,%lf,%lf", &grid.x, &grid.y, &grid.width, &grid.height) == 4;
    return isWhole ? std::optional(grid) : std::nullopt;
}

int readPixelNumber(const Xml& region, std::string_view name)
{
    constexpr double MAX_COORDINATE = 65536;
    const double pixels = region.number(name);
    // Converting a double that doesn't fit into an int is undefined, so 70000 becomes 0, as does
    // NaN, which fails both comparisons. Fractions are cut off: 12.7 becomes 12.
    return static_cast<int>(pixels > -MAX_COORDINATE && pixels < MAX_COORDINATE ? pixels : 0);
}

} // namespace

Ref<TextureAtlas> TextureAtlas::read(std::string_view xml, const Pixels& page, std::function<Pixels()> reload,
                                     std::string* error)
{
    const auto atlas = Xml::read(xml, error);
    if (!atlas)
        return nullptr;
    const auto made = make<TextureAtlas>();
    made->_page = Texture::fromPixels(page, {.scale = atlas->number("scale", 1), .reloadPixels = std::move(reload)});
    for (const Xml& region : atlas->children("region")) {
        const auto pixels = [&region](std::string_view name) { return readPixelNumber(region, name); };
        // If a name occurs twice, the later region wins.
        made->_sortedTextures.insert_or_assign(std::string(region.attribute("name")),
                                               made->_page->region({.x = pixels("x"),
                                                                    .y = pixels("y"),
                                                                    .width = pixels("width"),
                                                                    .height = pixels("height"),
                                                                    .left = pixels("left"),
                                                                    .top = pixels("top"),
                                                                    .fullWidth = pixels("fullWidth"),
                                                                    .fullHeight = pixels("fullHeight"),
                                                                    .grid = readNineSliceGrid(region)}));
    }
    // Only after all regions are in, since a replaced texture would leave a dangling pointer here.
    // Map entries don't move in memory, so the views of their names stay valid.
    for (const auto& [name, texture] : made->_sortedTextures)
        made->_texturesByName.emplace(name, texture.get());
    return made;
}

Ref<Texture> TextureAtlas::texture(std::string_view name) const
{
    const auto found = _texturesByName.find(name);
    return found == _texturesByName.end() ? nullptr : found->second;
}

std::vector<Ref<Texture>> TextureAtlas::textures(std::string_view prefix) const
{
    std::vector<Ref<Texture>> found;
    // Names with the same prefix are neighbours in sorted order, so the search starts at the first
    // possible one and stops at the first that differs. An empty prefix matches all.
    for (auto at = _sortedTextures.lower_bound(prefix); at != _sortedTextures.end() && at->first.starts_with(prefix);
         ++at)
        found.push_back(at->second);
    return found;
}

std::vector<std::string> TextureAtlas::names(std::string_view prefix) const
{
    std::vector<std::string> found;
    for (auto at = _sortedTextures.lower_bound(prefix); at != _sortedTextures.end() && at->first.starts_with(prefix);
         ++at)
        found.push_back(at->first);
    return found;
}
