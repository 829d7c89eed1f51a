#pragma once

#include "display/Container.h"
#include "display/Texture.h"
#include "text/TextField.h"

#include <functional>
#include <map>
#include <string>

/// A page of the samples program, which shows one ability of the ground. A new one is a file in `pages/`:
///
///     struct Tiles : Sample {
///         Tiles() { addChild(make<Image>(…)); }
///     };
///     static const Sample::Page page("tiles", "What the tiles look like", make<Tiles>);
class Sample : public Container {
public:
    static constexpr double WIDTH = 960;
    static constexpr double HEIGHT = 640;

    struct Page {
        std::string title;
        std::function<Ref<Sample>()> make;
        double shotAt = 1; // seconds after which its picture is taken

        template <class T>
        Page(const std::string& name, std::string title, Ref<T> (*make)(), double shotAt = 1)
            : title(std::move(title)), make(make), shotAt(shotAt)
        {
            all().emplace(name, *this);
        }
    };
    /// All pages by name.
    static std::map<std::string, Page>& all();

protected:
    /// A picture of the game's content, such as ("game", "tovels/bg"); a whole file when no region is named.
    static Ref<Texture> texture(const std::string& file, const std::string& region = "");

    /// A short text below a thing that is shown, its middle at x.
    Ref<TextField> label(std::string text, double x, double y);
};
