// Measures the work from the program's start to its first frame, with a window, fonts and a board of tiles.
#include "Bench.h"
#include "app/Application.h"
#include "codec/Picture.h"
#include "display/Container.h"
#include "display/Image.h"
#include "display/TextureAtlas.h"
#include "files/Files.h"
#include "text/Fonts.h"
#include "text/TextField.h"

namespace {

constexpr const char* GRAPHICS_FOLDER = "assets/graphics/mobile/";

Pixels readPixels(const std::string& file)
{
    return Picture::read(*Files::current().packagedFolder.read(GRAPHICS_FOLDER + file)).value();
}

Ref<Container> createFirstView()
{
    const Ref<Container> view = make<Container>();
    view->addChild(make<Image>(Texture::fromPixels(readPixels("backgrounds/back1.jpg"))));
    const Ref<TextureAtlas> atlas = TextureAtlas::read(
        *Files::current().packagedFolder.read(GRAPHICS_FOLDER + std::string("game.xml")), readPixels("game.png"));
    // Lays the tiles out in rows of ten. The integer division gives the row, so tile 37 is at x =
    // 7 * 68 = 476 and y = 3 * 86 = 258.
    for (int i = 0; i < 100; ++i)
        view->addChild(make<Image>(atlas->texture("tovels/bg")))->setPosition(i % 10 * 68, i / 10 * 86);
    const Ref<TextField> title = view->addChild(make<TextField>(700, 80, "Kelmara"));
    title->setFont("Kelmara Display");
    title->setSize(60);
    return view;
}

} // namespace

int main()
{
    // Dividing by 1e6 gives millions, so the limit of 1000 is a billion instructions. The
    // application is created inside the work, because its start belongs to the figure.
    return Bench::countInstructions({"first_frame", "million instructions", 1000}, 1e6, [] {
        Application application({.title = "first frame", .isClockHeld = true, .packagedFolder = "build/content"});
        // The fonts are loaded before the renderer gets the function that creates the view, since
        // the title asks for its font by name.
        Fonts::current().load("build/content/assets/fonts/fonts.json");
        Renderer renderer(createFirstView, {0, 0, 768, 1366});
        renderer.start();
        application.play(1 / 60.0);
        application.picture();
    });
}
