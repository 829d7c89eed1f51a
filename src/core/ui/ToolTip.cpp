/*
 * Draws a text on a plate that is sized to fit it. The constructor creates both children once;
 * `update`, which `setParameters` runs as well, then restyles the text, reads it and resizes the
 * plate.
 */
#include "ui/ToolTip.h"

#include "display/NineSlice.h"
#include "managers/AssetsManager.h"
#include "text/TextField.h"
#include "utils/LayoutManager.h"

namespace {

constexpr double EXTRA_TEXT_WIDTH = 3, EXTRA_BACKGROUND_WIDTH = 5;

TextStyle defaultStyle()
{
    TextStyle style;
    style.size = 24;
    style.autoScale = false;
    return style;
}

} // namespace

Static<TextStyle> ToolTip::DEFAULT_STYLE{defaultStyle()};

ToolTip::ToolTip(Text text, const Appearance& appearance) : _text(std::move(text)), _appearance(appearance)
{
    setTouchable(false);
    const Ref<Texture> plate = AssetsManager::exists() ? AssetsManager::current().getTexture("toolTip") : nullptr;
    const bool hasGrid = LayoutManager::has("ToolTip.support.grid");
    _background = addChild(make<NineSlice>(
        plate, hasGrid ? std::optional(LayoutManager::askRectangle("ToolTip.support.grid")) : std::nullopt));
    _txtTip = addChild(make<TextField>(DEFAULT_WIDTH, DEFAULT_HEIGHT));
    update();
}

void ToolTip::setParameters(Text text, const Appearance& appearance)
{
    _text = std::move(text);
    _appearance = appearance;
    update();
}

void ToolTip::update()
{
    // A copy, so that the replaced fields don't change the default shared by other tooltips.
    TextStyle style = DEFAULT_STYLE;
    readFields(style, _appearance.style);
    // Set after `readFields`, so the appearance's style can't override the scaling or the size.
    style.autoScale = false;
    style.width = static_cast<int>(_appearance.fixedWidth == 0 ? DEFAULT_WIDTH : _appearance.fixedWidth);
    style.height = static_cast<int>(DEFAULT_HEIGHT);
    style.applyTo(*_txtTip);
    _txtTip->setAutoSize(_appearance.fixedWidth == 0 ? TextField::AutoSize::BOTH : TextField::AutoSize::HEIGHT);
    _txtTip->setText(_text.read());

    const double padding = _appearance.padding == 0 ? DEFAULT_PADDING : _appearance.padding;
    // Measured only now, because the auto-sized field gets its size from the style and text set
    // above.
    const Point size{_txtTip->width() + EXTRA_TEXT_WIDTH, _txtTip->height()};
    _txtTip->setPosition(padding + EXTRA_BACKGROUND_WIDTH / 2, padding);
    // A text of 100 by 30 with the default padding of 5 gives a plate of 118 by 40, with the text
    // at 7.5, 5.
    _background->setWidth(size.x + 2 * padding + EXTRA_BACKGROUND_WIDTH);
    _background->setHeight(size.y + 2 * padding);
}
