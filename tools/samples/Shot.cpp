/*
 * Renders a view at a fixed time and writes it as a PNG file. The application is created first,
 * then fonts are loaded, and the clock is played forward before the picture is taken.
 */
#include "Shot.h"

#include "app/Application.h"
#include "app/Renderer.h"
#include "base/Missing.h"
#include "codec/Picture.h"
#include "display/Stage.h"
#include "text/Fonts.h"

#include <filesystem>
#include <fstream>
#include <iostream>

bool Shot::take(const std::string& content, const std::function<Ref<Container>()>& makeRoot) const
{
    // The output is measured in pixels, the stage in units: 960 units at 2 pixels each give 1920.
    const int across = pixelsPerUnit * width, down = pixelsPerUnit * height;
    Application application(
        {.title = file, .width = across, .height = down, .isClockHeld = true, .packagedFolder = content});
    Fonts::current().load(content + "/assets/fonts/fonts.json");
    Renderer renderer(makeRoot, {0, 0, static_cast<double>(across), static_cast<double>(down)});
    renderer.stage().setSize(width, height);
    renderer.start();
    application.play(captureDelay);
    std::ofstream picture(file, std::ios::binary);
    if (!(picture << Picture::writePng(application.picture())))
        std::cerr << file << " can't be written\n";
    for (const std::string& missing : Missing::all())
        std::cerr << file << ": missing " << missing << '\n';
    // Missing content makes the result false although the picture is written.
    return picture && Missing::all().empty();
}

std::string Shot::contentFolder(const char* program)
{
    // For example, "/a/bin/samples" leads to "/a/content".
    return (std::filesystem::absolute(program).parent_path().parent_path() / "content").string();
}
