#include "Sample.h"

#include "base/Missing.h"
#include "codec/Picture.h"
#include "display/TextureAtlas.h"
#include "files/Files.h"

namespace {

const std::string GRAPHICS = "assets/graphics/mobile/";

Ref<TextureAtlas> readAtlas(const std::string& file)
{
    const auto xml = Files::current().packaged.read(GRAPHICS + file + ".xml");
    const auto picture = Files::current().packaged.read(GRAPHICS + file + ".png");
    const auto pixels = picture ? Picture::read(*picture) : std::nullopt;
    return xml && pixels ? TextureAtlas::read(*xml, *pixels) : nullptr;
}

} // namespace

std::map<std::string, Sample::Page>& Sample::all()
{
    static std::map<std::string, Page> pages;
    return pages;
}

Ref<Texture> Sample::texture(const std::string& file, const std::string& region)
{
    static Static<std::map<std::string, Ref<TextureAtlas>>> atlases;
    Ref<Texture> found;
    if (region.empty()) {
        const auto bytes = Files::current().packaged.read(GRAPHICS + file);
        if (const auto pixels = bytes ? Picture::read(*bytes) : std::nullopt)
            found = Texture::fromPixels(*pixels);
    } else {
        auto& known = atlases.change();
        if (!known.contains(file))
            known[file] = readAtlas(file);
        if (known[file])
            found = known[file]->texture(region);
    }
    if (!found)
        Missing::report("texture", region.empty() ? file : region);
    return found;
}

Ref<TextField> Sample::label(std::string text, double x, double y)
{
    const Ref<TextField> label = addChild(make<TextField>(220, 26, std::move(text)));
    label->setPivotX(110);
    label->setPosition(x, y);
    label->setFont("Kelmara Text");
    label->setSize(17);
    label->setColor(0x4B2147);
    label->setTouchable(false);
    return label;
}
