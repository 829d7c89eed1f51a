#pragma once

#include "base/Current.h"
#include "text/GlyphAtlas.h"

#include <filesystem>
#include <map>
#include <optional>
#include <string>

/// All fonts that texts can ask for by name. A name that nothing knows gives the device's own letters.
class Fonts : public Current<Fonts> {
public:
    Fonts();
    ~Fonts();

    /// Reads the table of families and names that lies beside the font files. Reports fonts that can't be read as
    /// missing; the others are there in any case.
    void load(const std::filesystem::path& table);
    /// A character is looked for in the files in their order, then in the device's own fonts.
    std::string addFamily(const std::string& name, const std::vector<std::filesystem::path>& files);
    /// Another name for a family.
    void addName(const std::string& name, const std::string& family);

    /// Letters on a picture, described as `BitmapFont` tells. An error, or "".
    std::string addBitmapFont(const std::string& name, std::string_view xml, const Ref<Texture>& texture);
    bool hasBitmapFont(std::string_view name) const { return _bitmapFonts.contains(name); }

    const Ref<Font>& find(std::string_view name);
    /// Changes when `find` may give another font than before.
    int revision() const { return _revision; }

    /// The device's own font that has a character, or none.
    const FontFace* deviceFace(char32_t character);
    GlyphAtlas& atlas() { return _atlas; }

private:
    using Table = std::map<std::string, Ref<Font>, std::less<>>;
    std::map<std::filesystem::path, std::unique_ptr<FontFace>> _faces;
    Table _families;
    Table _bitmapFonts;
    std::map<std::string, std::string, std::less<>> _names;
    Ref<Font> _deviceFont;
    std::optional<std::vector<std::filesystem::path>> _deviceFiles; // not opened yet, the best one last
    std::vector<std::unique_ptr<FontFace>> _deviceFaces;
    GlyphAtlas _atlas;
    int _revision = 0;
};
