// Shows the sample pages, which demonstrate the platform library and the game's controls.
//   samples [PAGE]                   opens a window; the arrow keys change the page
//   samples --shots FOLDER [PAGE …]  writes a picture of each page; needs no display
//   samples --list                   prints the names of the pages
#include "Gallery.h"
#include "Shot.h"
#include "app/Application.h"
#include "text/Fonts.h"

#include <algorithm>
#include <filesystem>
#include <iostream>
#include <span>

namespace {

constexpr int HEIGHT = static_cast<int>(Sample::HEIGHT + Gallery::BAR_HEIGHT);
constexpr int WIDTH = static_cast<int>(Sample::WIDTH);

bool savePicture(const std::string& name, const Sample::Page& page, const std::string& content,
                 const std::filesystem::path& folder)
{
    std::cout << name << '\n';
    const Shot shot{
        .file = folder / (name + ".png"), .width = WIDTH, .height = HEIGHT, .captureDelay = page.captureDelay};
    return shot.take(content, [&name] { return make<Gallery>(name); });
}

int savePictures(std::span<char*> names, const std::string& content, const std::filesystem::path& folder)
{
    std::filesystem::create_directories(folder);
    bool isWhole = true;
    for (const auto& [name, page] : Sample::pages())
        if (names.empty() || std::ranges::find(names, name) != names.end())
            isWhole = savePicture(name, page, content, folder) && isWhole;
    return isWhole ? 0 : 1;
}

/// Returns false and prints an error if one of the names is not a page.
bool arePageNamesKnown(std::span<char*> names)
{
    const auto stranger =
        std::ranges::find_if_not(names, [](const char* name) { return Sample::pages().contains(name); });
    if (stranger != names.end())
        std::cerr << "Unknown page \"" << *stranger << "\". ./play --samples --list prints all names\n";
    return stranger == names.end();
}

int openWindow(const std::string& name, const std::string& content)
{
    Application application({.title = "Kelmara samples", .width = WIDTH, .height = HEIGHT, .packagedFolder = content});
    if (!Window::current().hasDisplay()) {
        std::cerr << "No display found. Without one, ./play --samples --shots FOLDER writes pictures of all pages.\n";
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
    const std::string content = Shot::contentFolder(arguments[0]);
    const std::string first = words.empty() ? Sample::pages().begin()->first : words[0];
    if (first == "--list") {
        for (const auto& [name, page] : Sample::pages())
            std::cout << name << ": " << page.title << '\n';
        return 0;
    }
    if (first == "--shots" && words.size() > 1) {
        Application::allowMissingDisplay();
        return arePageNamesKnown(words.subspan(2)) ? savePictures(words.subspan(2), content, words[1]) : 1;
    }
    return arePageNamesKnown(words) ? openWindow(first, content) : 1;
}
