// Shows what the ground can do, a page for each ability.
//   samples [PAGE]                   in a window; the arrow keys turn the pages
//   samples --shots FOLDER [PAGE …]  a picture of each page, without a display
//   samples --list                   the names of the pages
#include "Gallery.h"
#include "base/Missing.h"
#include "codec/Picture.h"
#include "display/Stage.h"
#include "text/Fonts.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <span>

namespace {

constexpr int HEIGHT = static_cast<int>(Sample::HEIGHT + Gallery::BAR);
constexpr int WIDTH = static_cast<int>(Sample::WIDTH);

/// The content lies beside the folder in which this program was built.
std::string contentFolder(const char* program)
{
    return (std::filesystem::absolute(program).parent_path().parent_path() / "content").string();
}

/// A whole program for each page, so that they share nothing; pictures have two pixels a unit, as on a phone. False
/// when the page asked for content that is not there.
bool shoot(const std::string& name, const Sample::Page& page, const std::string& content,
           const std::filesystem::path& folder)
{
    Application application(
        {.title = name, .width = 2 * WIDTH, .height = 2 * HEIGHT, .isHeld = true, .packagedFolder = content});
    Fonts::current().load(content + "/assets/fonts/fonts.json");
    Renderer renderer([&name] { return make<Gallery>(name); }, {0, 0, 2 * WIDTH, 2 * HEIGHT});
    renderer.stage().setSize(WIDTH, HEIGHT);
    renderer.start();
    application.play(page.shotAt);
    std::ofstream(folder / (name + ".png"), std::ios::binary) << Picture::writePng(application.picture());
    std::cout << name << '\n';
    for (const std::string& missing : Missing::all())
        std::cerr << name << " misses " << missing << '\n';
    return Missing::all().empty();
}

int shootAll(std::span<char*> names, const std::string& content, const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    bool isWhole = true;
    for (const auto& [name, page] : Sample::all())
        if (names.empty() || std::ranges::find(names, name) != names.end())
            isWhole = shoot(name, page, content, folder) && isWhole;
    return isWhole ? 0 : 1;
}

int open(const std::string& name, const std::string& content)
{
    Application application({.title = "Kelmara samples", .width = WIDTH, .height = HEIGHT, .packagedFolder = content});
    if (!Window::current().isSeen()) {
        std::cerr << "There is no display here. A picture of every page: ./play --shots FOLDER\n";
        return 1;
    }
    Fonts::current().load(content + "/assets/fonts/fonts.json");
    Renderer renderer([&name] { return make<Gallery>(name); }, {0, 0, WIDTH, HEIGHT});
    renderer.start();
    return application.run();
}

} // namespace

int main(int count, char** arguments)
{
    const std::span words(arguments + 1, static_cast<size_t>(count - 1));
    const std::string content = contentFolder(arguments[0]);
    const std::string first = words.empty() ? Sample::all().begin()->first : words[0];
    if (first == "--list") {
        for (const auto& [name, page] : Sample::all())
            std::cout << name << ": " << page.title << '\n';
        return 0;
    }
    if (first == "--shots" && words.size() > 1) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        return shootAll(words.subspan(2), content, words[1]);
    }
    if (!Sample::all().contains(first)) {
        std::cerr << "There is no page \"" << first << "\"; samples --list names them all\n";
        return 1;
    }
    return open(first, content);
}
