/*
 * Shows twelve copies of one tile in a grid, each with its own filter and a caption. The
 * constructor creates the filters, and `show` builds the tile and takes the next free place, so
 * the order of the calls is the order on the page.
 */
#include "Sample.h"
#include "display/BlurFilter.h"
#include "display/ColorFilter.h"
#include "display/GlowFilter.h"
#include "display/Image.h"
#include "display/ShadowFilter.h"

#include <numbers>

namespace {

/// Shows the same tile with each filter.
struct Filters : Sample {
    Filters()
    {
        // Takes the setter as a pointer to a member, so one helper serves saturation, brightness
        // and contrast. Each call makes a new filter; none is shared between tiles.
        const auto color = [](void (ColorFilter::*set)(double), double amount) {
            const Ref<ColorFilter> filter = make<ColorFilter>();
            (filter.get()->*set)(amount);
            return filter;
        };
        // Made by hand, since `setTint` needs two values and doesn't fit the helper.
        const Ref<ColorFilter> tint = make<ColorFilter>();
        tint->setTint(0xE5482F, 0.6);

        show("no filter", nullptr);
        show("grey", color(&ColorFilter::setSaturation, -1));
        show("more colour", color(&ColorFilter::setSaturation, 0.8));
        show("brighter", color(&ColorFilter::setBrightness, 0.25));
        show("darker", color(&ColorFilter::setBrightness, -0.3));
        show("less contrast", color(&ColorFilter::setContrast, -0.5));
        show("tinted", tint);
        show("shadow", make<ShadowFilter>(6, std::numbers::pi / 4, 0x241442, 0.6, 6));
        show("hard shadow", make<ShadowFilter>(5, std::numbers::pi / 4, 0x241442, 0.4, 0));
        show("glow", make<GlowFilter>(0xFFB62B, 1, 12, 2));
        show("white edge", make<GlowFilter>(0xFFFFFF, 1, 4, 10));
        show("blur", make<BlurFilter>(4));
    }

private:
    int _shown = 0;

    void show(const char* name, Ref<Filter> filter)
    {
        // Six tiles per row: the eighth, with `_shown` = 7, gets x = 258 and y = 340.
        const double x = 110 + _shown % 6 * 148, y = 60 + _shown / 6 * 280;
        const Ref<Container> tile = addChild(make<Container>());
        tile->addChild(make<Image>(texture("game", "tovels/bg")));
        tile->addChild(make<Image>(texture("game", "tovels/set1/31")))->setPosition(1, 1);
        tile->setScale(1.6);
        tile->setPosition(x - 62, y);
        // Set on the container, so background and face are filtered as one picture.
        tile->setFilter(filter);
        label(name, x, y + 180);
        ++_shown;
    }
};

const Sample::Page page("filters", "Filters: colours, shadow, glow, blur", make<Filters>);

} // namespace
