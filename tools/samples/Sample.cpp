/*
 * Keeps the register of sample pages and gives pages their pictures and captions. Pictures are
 * read from the packaged folder on first use and then kept by file name, either as an atlas or as
 * a single picture. What can't be found is reported to `Missing` and returned as null.
 */
#include "Sample.h"

#include "base/Missing.h"
#include "base/Static.h"
#include "codec/Picture.h"
#include "display/TextureAtlas.h"
#include "files/Files.h"

namespace {

const std::string GRAPHICS_FOLDER = "assets/graphics/mobile/";

Pixels readPixels(const std::string& file)
{
    const auto bytes = Files::current().packagedFolder.read(GRAPHICS_FOLDER + file);
    // Empty pixels stand for both an absent and an unreadable file.
    return bytes ? Picture::read(*bytes).value_or(Pixels()) : Pixels();
}

/// Textures read their file again if the graphics card has lost them, so no copy is kept in memory.
Ref<TextureAtlas> readAtlas(const std::string& file)
{
    const auto xml = Files::current().packagedFolder.read(GRAPHICS_FOLDER + file + ".xml");
    const auto read = [file] { return readPixels(file + ".png"); };
    return xml ? TextureAtlas::read(*xml, read(), read) : nullptr;
}

Ref<Texture> readPicture(const std::string& file)
{
    const auto read = [file] { return readPixels(file); };
    const Pixels pixels = read();
    return pixels.width > 0 ? Texture::fromPixels(pixels, {.reloadPixels = read}) : nullptr;
}

} // namespace

std::map<std::string, Sample::Page>& Sample::pages()
{
    // A local static is created on first use, so `Page` objects in other files can register during
    // static initialisation in whatever order it runs.
    static std::map<std::string, Page> pages;
    return pages;
}

Ref<Texture> Sample::texture(const std::string& file, const std::string& region)
{
    static Static<std::map<std::string, Ref<Texture>>> pictures;
    static Static<std::map<std::string, Ref<TextureAtlas>>> atlases;
    const bool isAtlas = !region.empty();
    // A failed read is stored as null, too: the file isn't tried again, but each request reports
    // it.
    if (isAtlas && !atlases->contains(file))
        atlases.change()[file] = readAtlas(file);
    if (!isAtlas && !pictures->contains(file))
        pictures.change()[file] = readPicture(file);

    const Ref<TextureAtlas> atlas = isAtlas ? atlases->at(file) : nullptr;
    const Ref<Texture> found = !isAtlas ? pictures->at(file) : atlas ? atlas->texture(region) : nullptr;
    if (!found)
        Missing::report("texture", isAtlas ? region : file);
    return found;
}

Ref<TextField> Sample::label(std::string text, double x, double y)
{
    // The pivot is half of the width of 220, which puts x at the middle.
    const Ref<TextField> label = addChild(make<TextField>(220, 26, std::move(text)));
    label->setPivotX(110);
    label->setPosition(x, y);
    label->setFont("Kelmara Text");
    label->setSize(17);
    label->setColor(0x4B2147);
    label->setTouchable(false);
    return label;
}
