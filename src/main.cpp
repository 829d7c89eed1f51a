// The game.
//   kelmara [--server ADDRESS] [--content FOLDER] [--data FOLDER] [--size WIDTHxHEIGHT] [--open NAME]
#include "GameBase.h"
#include "app/Application.h"
#include "codec/Picture.h"
#include "files/Files.h"
#include "text/Fonts.h"

#include <filesystem>
#include <iostream>
#include <map>
#include <span>

namespace {

/// The game on a device, behind its first picture until it has something to show.
class MobileMain : public GameBase {
public:
    MobileMain() { showPreloading(); }

protected:
    Ref<Texture> splash() override
    {
        const auto file = Files::current().packaged.read("assets/SplashScreen.jpg");
        const auto pixels = file ? Picture::read(*file) : std::nullopt;
        return pixels ? Texture::fromPixels(*pixels) : nullptr;
    }
};

/// "--size 768x1366" becomes size: "768x1366".
std::map<std::string, std::string> readOptions(std::span<char*> words)
{
    std::map<std::string, std::string> options;
    for (size_t i = 0; i + 1 < words.size(); i += 2)
        options[std::string(words[i]).substr(std::string(words[i]).starts_with("--") ? 2 : 0)] = words[i + 1];
    return options;
}

} // namespace

int main(int count, char** arguments)
{
    auto options = readOptions(std::span(arguments + 1, static_cast<size_t>(count - 1)));
    const auto beside = std::filesystem::absolute(arguments[0]).parent_path();
    options.try_emplace("content", (beside.parent_path() / "content").string());
    options.try_emplace("data", (beside / "player").string());
    int width = 540, height = 960;
    if (options.contains("size"))
        std::sscanf(options["size"].c_str(), "%dx%d", &width, &height);

    Application application({.title = "Kelmara",
                             .width = width,
                             .height = height,
                             .packagedFolder = options["content"],
                             .privateFolder = options["data"],
                             .launchParameters = options});
    if (!Window::current().isSeen()) {
        std::cerr << "There is no display here. Pictures of all views: ./play --shots FOLDER\n";
        return 1;
    }
    Fonts::current().load(options["content"] + "/assets/fonts/fonts.json");
    const MobileMain game;
    return application.run();
}
