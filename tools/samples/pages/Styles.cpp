/*
 * Reads the layout data from the packaged file, then walks through the members of its "Styles"
 * record and draws a sample text, a background and a caption for each.
 */
#include "Sample.h"
#include "codec/Json.h"
#include "display/Quad.h"
#include "files/Files.h"
#include "utils/LayoutManager.h"
#include "utils/TextStyle.h"

namespace {

/// Shows each style of `content/layout/Styles.json` on the background for which it was made.
struct Styles : Sample {
    Styles()
    {
        const auto data = Json::read(Files::current().packagedFolder.read("assets/mobileData.json").value_or(""));
        // Has to be set first, since ask() and askStyle() look things up in it.
        LayoutManager::LAYOUT_DATA = data.value_or(Value())["LAYOUT"];
        int place = 0;
        // Three styles to a row: place 4 goes to (340, 170). The comma raises the counter only
        // after show() has used it.
        for (const auto [name, record] : LayoutManager::ask("Styles").members())
            show(std::string(name), 30 + place % 3 * 310, 20 + place / 3 * 150), ++place;
    }

private:
    void show(const std::string& name, double x, double y)
    {
        // The box's size is passed in with the style, because the field below is created as 1 by
        // 1.
        const TextStyle style =
            LayoutManager::askStyle("Styles." + name, Value::record({{"width", 280}, {"height", 90}}));
        const bool isOutlined = style.glowStrength > 0;
        addChild(make<Quad>(280, 90, isOutlined ? 0x7FDCCF : 0xFFFBF0))->setPosition(x, y);
        const Ref<TextField> field = addChild(make<TextField>(1, 1, "Level 24"));
        style.applyTo(*field);
        field->setPosition(x, y);
        label(name, x + 140, y + 94);
    }
};

const Sample::Page page("styles", "Text styles of the layouts", make<Styles>);

} // namespace
