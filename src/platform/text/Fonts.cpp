/*
 * Finds fonts by name and keeps the font files open that they use. A JSON table or single calls
 * fill the families, aliases and bitmap fonts, and each of these changes raises the revision.
 * Characters that a family lacks lead back here, to a search through the device's fonts that opens
 * files one at a time, when they are needed.
 */
#include "text/Fonts.h"

#include "base/Missing.h"
#include "codec/Json.h"
#include "native/DeviceFonts.h"
#include "text/BitmapFont.h"
#include "text/FontFamily.h"

#include <algorithm>
#include <fstream>
#include <sstream>

// A family without files, so that all its characters come from the device's fonts. The new family
// may only store the reference, as this object is still being constructed.
Fonts::Fonts() : _deviceFont(make<FontFamily>(*this, std::vector<const FontFace*>())) {}
Fonts::~Fonts() = default;

void Fonts::load(const std::filesystem::path& table)
{
    std::ifstream file(table);
    std::ostringstream content;
    content << file.rdbuf();
    std::string errors;
    const auto fonts = Json::read(content.view(), &errors);
    if (!file || !fonts)
        return Missing::report("font", table.string() + ": " + (file ? errors : "cannot be read"));

    for (const auto [name, files] : (*fonts)["families"].members()) {
        std::vector<std::filesystem::path> paths;
        // Paths in the table are relative to its own folder.
        for (const Value& path : files.items())
            paths.push_back(table.parent_path() / path.view());
        errors += addFamily(std::string(name), paths);
    }
    for (const auto [name, family] : (*fonts)["names"].members())
        addAlias(std::string(name), family.text());
    if (!errors.empty())
        Missing::report("font", errors);
}

std::string Fonts::addFamily(const std::string& name, const std::vector<std::filesystem::path>& files)
{
    std::string errors;
    std::vector<const FontFace*> faces;
    for (const auto& file : files) {
        // Families that name the same file share one face. A file that could not be opened leaves
        // a null entry and is tried again next time.
        auto& face = _faces[file];
        if (!face)
            face = FontFace::open(file);
        if (face)
            faces.push_back(face.get());
        else
            errors += file.string() + ": no font that can be read\n";
    }
    // The family is added even if some or all of its files failed. The missing characters then
    // come from the device's fonts.
    _families[name] = make<FontFamily>(*this, faces);
    ++_revision;
    return errors;
}

void Fonts::addAlias(const std::string& name, const std::string& family)
{
    _aliases[name] = family;
    ++_revision;
}

std::string Fonts::addBitmapFont(const std::string& name, std::string_view xml, const Ref<Texture>& texture)
{
    std::string error;
    const Ref<BitmapFont> font = BitmapFont::read(xml, texture, error);
    // An older font with this name stays in place if the new one cannot be read.
    if (!font)
        return "bitmap font " + name + ": " + error;
    _bitmapFonts[name] = font;
    ++_revision;
    return "";
}

const Ref<Font>& Fonts::find(std::string_view name)
{
    // Bitmap fonts win over aliases and families of the same name. An alias is followed once and
    // leads to a family, and unknown names get the device font.
    if (const auto font = _bitmapFonts.find(name); font != _bitmapFonts.end())
        return font->second;
    if (const auto other = _aliases.find(name); other != _aliases.end())
        name = other->second;
    const auto family = _families.find(name);
    return family != _families.end() ? family->second : _deviceFont;
}

const FontFace* Fonts::findDeviceFontFace(char32_t character)
{
    for (const auto& face : _deviceFontFaces)
        if (face->glyphIndex(character))
            return face.get();
    if (!_unopenedDeviceFontFiles) {
        _unopenedDeviceFontFiles = findDeviceFonts();
        // Files are taken from the end of the list, so reversing it keeps the order in which the
        // device named them.
        std::reverse(_unopenedDeviceFontFiles->begin(), _unopenedDeviceFontFiles->end());
    }
    while (!_unopenedDeviceFontFiles->empty()) {
        auto face = FontFace::open(_unopenedDeviceFontFiles->back());
        _unopenedDeviceFontFiles->pop_back();
        if (!face)
            continue;
        // Kept even if it lacks this character, since a later search looks through the opened
        // fonts first. Files that cannot be opened are dropped for good.
        _deviceFontFaces.push_back(std::move(face));
        if (_deviceFontFaces.back()->glyphIndex(character))
            return _deviceFontFaces.back().get();
    }
    return nullptr;
}
