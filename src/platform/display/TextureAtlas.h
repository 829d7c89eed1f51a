#pragma once

#include "display/Texture.h"

#include <map>
#include <string>
#include <string_view>
#include <unordered_map>

/// A texture page with named regions, described in XML:
///
///     <atlas image="startup.png" scale="2">
///         <region name="panels/okButton" x="2" y="2" width="180" height="76" left="3" top="0" fullWidth="186"
///                 fullHeight="80" grid="20,10,50,20"/>
///     </atlas>
/// All numbers are in pixels of the page, except `grid`, which is in stage units.
class TextureAtlas : public RefCounted {
public:
    /// Returns null and sets `error` if the XML is invalid.
    static Ref<TextureAtlas> read(std::string_view xml, const Pixels& page, std::function<Pixels()> reload = nullptr,
                                  std::string* error = nullptr);

    /// Returns null if there is no such region.
    Ref<Texture> texture(std::string_view name) const;
    // All regions whose names begin with `prefix`, sorted by name.
    std::vector<Ref<Texture>> textures(std::string_view prefix = "") const;
    std::vector<std::string> names(std::string_view prefix = "") const;
    const Ref<Texture>& page() const { return _page; }

private:
    Ref<Texture> _page;
    std::map<std::string, Ref<Texture>, std::less<>> _sortedTextures;
    /// The same textures as in `_sortedTextures`, but found faster: a new screen looks up a thousand textures.
    std::unordered_map<std::string_view, Texture*> _texturesByName;
};
