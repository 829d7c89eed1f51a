#pragma once

#include "display/Container.h"
#include "display/Texture.h"
#include "text/TextField.h"

#include <functional>
#include <map>
#include <string>

/// Base of the sample pages. Each page shows a feature of the platform library or the game's controls. A new page is a
/// file in `pages`:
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
        double captureDelay = 1; // seconds after the start at which `--shots` takes the page's picture

        template <class T>
        Page(const std::string& name, std::string title, Ref<T> (*make)(), double shotAt = 1)
            : title(std::move(title)), make(make), captureDelay(shotAt)
        {
            pages().emplace(name, *this);
        }
    };
    static std::map<std::string, Page>& pages();

protected:
    /// Returns a picture of the game's content, such as ("game", "tovels/bg"). Without a region, `file` is a single
    /// picture.
    static Ref<Texture> texture(const std::string& file, const std::string& region = "");

    /// Adds a text that is centered at x.
    Ref<TextField> label(std::string text, double x, double y);
};
