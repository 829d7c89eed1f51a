#pragma once

#include "base/Current.h"
#include "text/GlyphAtlas.h"

#include <filesystem>
#include <map>
#include <optional>
#include <string>

/// All fonts by name. For unknown names the device's own font is used.
class Fonts : public Current<Fonts> {
public:
    Fonts();
    ~Fonts();

    /// Loads the fonts that are listed in a JSON file, whose paths are relative to it. Fonts that can't be read are
    /// reported as missing; all others can be used.
    void load(const std::filesystem::path& table);
    /// Characters are searched in the files in this order, then in the device's fonts. Returns error messages, or "".
    std::string addFamily(const std::string& name, const std::vector<std::filesystem::path>& files);
    void addAlias(const std::string& name, const std::string& family);

    /// `xml` is in the format of `BitmapFont`. Returns an error message, or "".
    std::string addBitmapFont(const std::string& name, std::string_view xml, const Ref<Texture>& texture);
    bool hasBitmapFont(std::string_view name) const { return _bitmapFonts.contains(name); }

    const Ref<Font>& find(std::string_view name);
    /// Grows when fonts were added, so that `find` may return another font for the same name.
    int revision() const { return _revision; }

    /// Returns the first of the device's fonts that has the character, or null.
    const FontFace* findDeviceFontFace(char32_t character);
    GlyphAtlas& atlas() { return _atlas; }

private:
    using Table = std::map<std::string, Ref<Font>, std::less<>>;
    std::map<std::filesystem::path, std::unique_ptr<FontFace>> _faces;
    Table _families;
    Table _bitmapFonts;
    std::map<std::string, std::string, std::less<>> _aliases;
    Ref<Font> _deviceFont;
    /// The device's font files that were not opened yet, the preferred one last.
    std::optional<std::vector<std::filesystem::path>> _unopenedDeviceFontFiles;
    std::vector<std::unique_ptr<FontFace>> _deviceFontFaces;
    GlyphAtlas _atlas;
    int _revision = 0;
};
