/*
 * Lays out a text only when needed and draws it as textured quads with pictures from the glyph
 * atlas. Setters note the largest pending change and ask for a redraw; `draw` and the measuring
 * methods then bring the layout up to date. The layout's lengths are relative to the font size, so
 * they are multiplied by `_fittedFontSize` to get units, and by the scale to get screen pixels.
 * `draw` collects the quads of the effects and then of the letters, and passes them to the painter
 * in runs with the same texture.
 */
#include "text/TextField.h"

#include "base/Missing.h"
#include "display/Painter.h"
#include "display/Stage.h"
#include "display/Texture.h"
#include "text/Fonts.h"
#include "time/Clock.h"

#include <cmath>

namespace {

/// A text is considered to be growing or shrinking until its scale has been the same for this time, in seconds.
constexpr double SCALING_TIMEOUT_SECONDS = 0.1;

void setGlyphQuad(Vertex* corners, const Rect& place, const GlyphPicture& picture, uint32_t color)
{
    const auto left = static_cast<float>(place.x), right = static_cast<float>(place.right());
    const auto top = static_cast<float>(place.y), bottom = static_cast<float>(place.bottom());
    corners[0] = {left, top, picture.u, picture.v, color};
    corners[1] = {right, top, picture.u2, picture.v, color};
    corners[2] = {left, bottom, picture.u, picture.v2, color};
    corners[3] = {right, bottom, picture.u2, picture.v2, color};
}

void addRectangle(std::vector<Vertex>& corners, const Rect& place, uint32_t color)
{
    constexpr float NO_TEXTURE = Vertex::NO_TEXTURE;
    // Resized first, because this may move the vertices. The pointer below is then the first of
    // the four new corners.
    corners.resize(corners.size() + 4);
    setGlyphQuad(&corners.back() - 3, place, {.u = NO_TEXTURE, .v = NO_TEXTURE, .u2 = NO_TEXTURE, .v2 = NO_TEXTURE},
                 color);
}

/// Rounds to the nearest integer. Much faster than `std::lround`, and called for each letter.
int roundToInt(double value)
{
    // The conversion cuts towards zero, which is wrong for negative values, so these are corrected
    // by 1: -1.7 becomes -1.2, is cut to -1, and ends as -2.
    const int cut = static_cast<int>(value + 0.5);
    return cut - (cut > value + 0.5);
}

/// Rounds to quarters of a pixel, which limits the number of different glyph styles.
float roundToQuarterPixel(double pixels)
{
    return static_cast<float>(std::round(pixels * 4) / 4);
}

} // namespace

/// The size of glyphs in their texture and on the screen.
struct TextField::Resolution {
    double scale;    // screen pixels per unit
    float glyphSize; // font size in pixels for which the glyphs' pictures were drawn
    double stretch;  // scale from the picture to the screen; 1 draws each pixel exactly
};

/// The textured quads of all letters, collected before they are drawn.
struct TextField::GlyphQuads {
    struct Run {
        const Texture* page;
        size_t end; // index behind its last corner
    };
    std::vector<Vertex> corners; // four for each letter; only the first `cornerCount` are used
    size_t cornerCount = 0;
    std::vector<Run> runs; // consecutive letters with the same texture

    void begin()
    {
        cornerCount = 0;
        runs.clear();
    }
    void draw(Painter& painter) const
    {
        size_t first = 0;
        for (const auto& [page, end] : runs) {
            painter.drawQuads(page, {corners.data() + first, end - first});
            first = end;
        }
    }
};

TextField::TextField(double width, double height, std::string text)
    : _text(std::move(text)), _boxWidth(width), _boxHeight(height)
{
}

void TextField::setText(std::string_view text)
{
    if (text == _text)
        return;
    _text = text;
    if (!_text.empty() && _autoSize == AutoSize::NONE && (_boxWidth == 0 || _boxHeight == 0))
        Missing::report("room for the text", _text); // the text would be invisible
    // Needs no comparison with the pending change, since this is the highest value.
    _pendingUpdate = Change::LETTERS;
    redraw();
}

void TextField::setFont(std::string_view font)
{
    change(_font, std::string(font), Change::LETTERS);
    // Revisions of `Fonts` start at 0 and grow, so -1 makes `updateLayout` look up the font again.
    _fontRevision = -1;
}

void TextField::setSize(double size)
{
    // Other values are ignored, because the layout divides by the size.
    if (size > 0)
        change(_size, size, Change::LINES);
}

void TextField::setWidth(double width)
{
    // The box is stored without the object's scale: at a scale of 2, a width of 100 gives a box of
    // 50 units. A scale of 0 can't be divided by, so the width is then taken as it is.
    if (width >= 0)
        change(_boxWidth, scaleX() == 0 ? width : width / std::abs(scaleX()), Change::LINES);
}

void TextField::setHeight(double height)
{
    if (height >= 0)
        change(_boxHeight, scaleY() == 0 ? height : height / std::abs(scaleY()), Change::LINES);
}

void TextField::updateLayout() const
{
    Fonts& fonts = Fonts::current();
    // Fonts that were added since the last layout may change what the name stands for, so the font
    // is looked up again and all letters are laid out anew.
    if (_fontRevision != fonts.revision()) {
        _fontRevision = fonts.revision();
        _layoutFont = fonts.find(_font);
        _pendingUpdate = Change::LETTERS;
    }
    if (_pendingUpdate == Change::LETTERS)
        _layout.setText(*_layoutFont, _text, _hasKerning);
    if (_pendingUpdate >= Change::LINES) {
        const bool wraps = _wraps && _autoSize != AutoSize::BOTH;
        // Starts again from the requested size, so that a text that was shrunk before can grow
        // back when the box or the text changes.
        _fittedFontSize = _size;
        if (_shrinksToFit && _autoSize == AutoSize::NONE)
            _fittedFontSize = _layout.fit(_size, _boxWidth, _boxHeight, wraps, outlineWidth() / _size);
        else
            _layout.wrap(wraps ? static_cast<float>(_boxWidth / _size) : TextLayout::UNLIMITED_WIDTH, true);
        _layout.balanceLines();
    }
    _pendingUpdate = Change::NONE;
}

/// The width that outlines and glows without an offset add on each side of the text. Blurred edges don't count.
double TextField::outlineWidth() const
{
    double width = 0;
    for (const TextEffect& effect : _effects)
        width = std::max(width, effect.offset == Point{} ? effect.extraThickness : 0);
    return width;
}

double TextField::fittedFontSize() const
{
    updateLayout();
    return _fittedFontSize;
}

Point TextField::boxSize() const
{
    // The box is fixed here, so no layout is needed. The other modes depend on the laid out lines.
    if (_autoSize == AutoSize::NONE)
        return {_boxWidth, _boxHeight};
    updateLayout();
    return {_autoSize == AutoSize::BOTH ? _layout.width() * _fittedFontSize : _boxWidth,
            _layout.height() * _fittedFontSize};
}

Rect TextField::transformedBounds(const Matrix& space) const
{
    const Point size = boxSize();
    return space.boundsOf({0, 0, size.x, size.y});
}

/// The position of a line's top left corner.
Point TextField::linePosition(size_t line) const
{
    // The layout must be up to date before this call, since `boxSize` does not update it for a
    // fixed box. Free space may be negative: a centred line of 120 units in a box of 100 starts at
    // -10 and sticks out equally on both sides.
    const Point size = boxSize();
    const double freeWidth = size.x - _layout.lines()[line].width * _fittedFontSize;
    const double freeHeight = size.y - _layout.height() * _fittedFontSize;
    const double x = _align == Align::LEFT ? 0 : _align == Align::CENTER ? freeWidth / 2 : freeWidth;
    const double y = _verticalAlign == VerticalAlign::TOP      ? 0
                     : _verticalAlign == VerticalAlign::CENTER ? freeHeight / 2
                                                               : freeHeight;
    return {x, y + static_cast<double>(line) * TextLayout::LINE_HEIGHT * _fittedFontSize};
}

Rect TextField::textBounds() const
{
    updateLayout();
    Rect all;
    for (size_t i = 0; i < _layout.lines().size(); ++i) {
        const Point place = linePosition(i);
        const Rect line{place.x, place.y, _layout.lines()[i].width * _fittedFontSize,
                        TextLayout::LINE_HEIGHT * _fittedFontSize};
        all = i == 0 ? line : unite(all, line);
    }
    return all;
}

double TextField::characterX(size_t index) const
{
    updateLayout();
    double x = 0;
    // Adds up the widths of all letters that belong to earlier characters. An index behind the
    // text gives the right end of its last letter.
    for (const Letter& letter : _layout.letters())
        if (letter.textIndex < index)
            x += letter.advanceWidth;
    return linePosition(0).x + x * _fittedFontSize;
}

size_t TextField::characterAt(double x) const
{
    updateLayout();
    double at = linePosition(0).x;
    for (const Letter& letter : _layout.letters()) {
        // The border between two positions is the middle of a letter. With letters that are 10
        // units wide and start at 0, an x of 4 gives the first one and 6 the second, as suits
        // placing a cursor.
        if (x < at + letter.advanceWidth * _fittedFontSize / 2)
            return letter.textIndex;
        at += letter.advanceWidth * _fittedFontSize;
    }
    return _layout.letters().empty() ? 0 : _layout.letters().back().textIndex + 1;
}

/// New glyphs may take several frames to draw. Until they are complete, the text is drawn with glyphs of the previous
/// size, or not at all.
void TextField::draw(Painter& painter)
{
    updateLayout();
    const double scale = painter.pixelScale();
    // Written this way to leave on NaN as well as on 0, by which the code below would divide.
    if (!(scale > 0))
        return;
    const bool isChanging = isScaleChanging(scale);
    if (!isChanging)
        painter.snapToPixel();
    // Shared by all text fields of a thread, so that its memory is reused instead of allocated for
    // each text. Its content is only valid within this call.
    thread_local GlyphQuads sheet;
    GlyphAtlas& atlas = Fonts::current().atlas();
    atlas.setCanPostponeGlyphs(!painter.mustCompleteFrame(), painter.frame());
    const float pictureSize = _layoutFont->chooseGlyphSize(static_cast<float>(_fittedFontSize * scale), isChanging);
    if (collectGlyphQuads(pictureSize, scale, sheet)) {
        _drawnGlyphSize = pictureSize;
    } else {
        // Tries again in the next frame. The glyphs drawn so far stay in the atlas, so each
        // attempt gets further.
        redraw();
        if (_drawnGlyphSize == 0)
            return;
        // The previous size may lack glyphs, too, for example after a change of the text. They are
        // drawn at once, so the result below needs no check.
        atlas.setCanPostponeGlyphs(false, painter.frame());
        collectGlyphQuads(_drawnGlyphSize, scale, sheet);
    }
    sheet.draw(painter);
    if (_isUnderlined || _hasBorder)
        drawUnderlinesAndBorder(painter, 1 / scale);
}

/// Returns true while the text is being scaled. It is then drawn with glyphs of a few sizes, and sharply again as soon
/// as the scale stays the same.
bool TextField::isScaleChanging(double scale)
{
    const double now = Clock::exists() ? Clock::current().seconds() : 0;
    // The first draw does not count, as `_drawnScale` is still 0. A new scale 0.05 seconds after
    // the last draw counts as scaling, but one after 0.5 seconds is a single jump and is drawn
    // sharply.
    const bool isChanging = scale != _drawnScale && _drawnScale > 0 && now - _lastDrawTime < SCALING_TIMEOUT_SECONDS;
    _drawnScale = scale;
    _lastDrawTime = now;
    // When the scaling stops, nothing else may ask for a redraw, and the text would stay blurred.
    // The listener takes care of that.
    if (Stage* stage = isChanging ? this->stage() : nullptr)
        listen(*stage, FrameEvent::FRAME, &TextField::redrawAfterScaling);
    return isChanging;
}

void TextField::redrawAfterScaling()
{
    // Each draw renews `_lastDrawTime`, so this waits until the text has not been drawn for the
    // whole timeout.
    if (Clock::current().seconds() - _lastDrawTime < SCALING_TIMEOUT_SECONDS)
        return;
    if (Stage* stage = this->stage())
        unlisten(*stage, FrameEvent::FRAME, &TextField::redrawAfterScaling);
    redraw();
}

/// Collects the quads of the text and its effects. Returns false if some glyphs are not drawn yet.
bool TextField::collectGlyphQuads(float pictureSize, double scale, GlyphQuads& sheet)
{
    sheet.begin();
    _shownTextures.clear();
    const double stretch = _fittedFontSize * scale / pictureSize;
    // A difference of less than 2% is ignored, so that pixels are copied exactly instead of being
    // interpolated. A picture for 24 pixels that should be shown at 24.3 is drawn unscaled.
    const Resolution resolution{scale, pictureSize, std::abs(stretch - 1) < 0.02 ? 1 : stretch};
    if (!_layoutFont->isBitmap())
        for (auto effect = _effects.rbegin(); effect != _effects.rend(); ++effect)
            if (!collectGlyphQuads(resolution, &*effect, sheet))
                return false;
    return collectGlyphQuads(resolution, nullptr, sheet);
}

bool TextField::collectGlyphQuads(const Resolution& resolution, const TextEffect* effect, GlyphQuads& sheet)
{
    const auto [scale, pictureSize, stretch] = resolution;
    GlyphStyle style{pictureSize, 0, 0, _isBold, _isItalic};
    uint32_t color = packColor(_color, 1);
    Point offset;
    if (effect) {
        // Converts units to pixels of the picture, which is stretched later, and shrinks effects
        // along with the text. If size 20 was fitted to 10, an outline of 3 units at scale 2
        // without stretching is 3 pixels wide.
        const double toPixels = scale / stretch * _fittedFontSize / _size;
        style.extraThickness = roundToQuarterPixel(effect->extraThickness * toPixels);
        style.blur = roundToQuarterPixel(effect->blur * toPixels);
        color = packColor(effect->color, effect->alpha);
        // In screen pixels, unlike the two lengths above, because the offset moves the quad and is
        // not part of the picture.
        offset = effect->offset * (scale * _fittedFontSize / _size);
    }
    const uint32_t styleId = _layoutFont->styleId(style);
    const int shifts = stretch == 1 ? _layoutFont->subpixelSteps(styleId) : 0;
    // Centres the capital letters in the line. With a line height of 1.2 and capitals of 0.7, the
    // baseline is at 0.95, which leaves 0.25 above and below.
    const double baseline = (TextLayout::LINE_HEIGHT + _layoutFont->capHeight()) / 2 * _fittedFontSize;

    // Makes room for all letters in advance, because `corners` points into the vector and must
    // stay valid during the loop.
    if (sheet.corners.size() < sheet.cornerCount + 4 * _layout.letters().size())
        sheet.corners.resize(sheet.cornerCount + 4 * _layout.letters().size());
    Vertex* corners = sheet.corners.data() + sheet.cornerCount;
    const Texture* texture = nullptr;
    for (size_t i = 0; i < _layout.lines().size(); ++i) {
        const Point place = linePosition(i);
        double x = place.x * scale + offset.x;
        const double y = (place.y + baseline) * scale + offset.y;
        for (size_t at = _layout.lines()[i].first; at < _layout.lines()[i].end; ++at) {
            const Letter& letter = _layout.letters()[at];
            double left = x + letter.x * _fittedFontSize * scale, top = y + letter.y * _fittedFontSize * scale;
            x += letter.advanceWidth * _fittedFontSize * scale;
            int shift = 0;
            if (shifts > 0) {
                // Splits the position into whole pixels and a step. With 4 steps, 10.3 becomes 41
                // steps: step 1 at pixel 10. The mask also works left of 0, where -1 gives step 3
                // at pixel -1.
                const int steps = roundToInt(left * shifts); // position in subpixel steps
                shift = steps & (shifts - 1);
                left = (steps - shift) / shifts;
                top = roundToInt(top);
            }
            const GlyphPicture& picture = _layoutFont->picture(letter, styleId, shift);
            // Leaves the sheet incomplete. `draw` then either collects again from the start or
            // draws nothing.
            if (picture.isPending)
                return false;
            // Spaces, for example, need no quad. `x` was already moved on above, so the next
            // letter is placed correctly.
            if (!picture.texture)
                continue;
            if (texture != picture.texture.get()) {
                texture = picture.texture.get();
                sheet.runs.push_back({texture, 0});
                if (std::find(_shownTextures.begin(), _shownTextures.end(), texture) == _shownTextures.end())
                    _shownTextures.push_back(picture.texture);
            }
            // Size of a picture's pixel in units. Positions were in screen pixels for rounding and
            // are now converted back.
            const double unit = stretch / scale;
            setGlyphQuad(corners,
                         {left / scale + picture.left * unit, top / scale + picture.top * unit, picture.width * unit,
                          picture.height * unit},
                         picture, color);
            corners += 4;
            sheet.runs.back().end = static_cast<size_t>(corners - sheet.corners.data());
        }
    }
    sheet.cornerCount = static_cast<size_t>(corners - sheet.corners.data());
    return true;
}

void TextField::drawUnderlinesAndBorder(Painter& painter, double pixel) const
{
    const uint32_t color = packColor(_color, 1);
    std::vector<Vertex> corners;
    // Rounds to whole screen pixels, but at least one, so that thin lines don't vanish. With
    // pixels of 0.5 units, 1.3 becomes 1.5 and 0.1 becomes 0.5.
    const auto whole = [pixel](double length) { return std::max(1.0, std::round(length / pixel)) * pixel; };
    for (size_t i = 0; _isUnderlined && i < _layout.lines().size(); ++i) {
        const Point place = linePosition(i);
        const double below = (TextLayout::LINE_HEIGHT + _layoutFont->capHeight()) / 2 + 0.1;
        addRectangle(corners,
                     {place.x, whole(place.y + below * _fittedFontSize), _layout.lines()[i].width * _fittedFontSize,
                      whole(_fittedFontSize / 16)},
                     color);
    }
    if (_hasBorder) {
        const auto [width, height] = boxSize();
        const double thick = whole(1);
        addRectangle(corners, {0, 0, width, thick}, color);
        addRectangle(corners, {0, height - thick, width, thick}, color);
        // The sides leave out the corners, which the top and bottom edges already cover.
        addRectangle(corners, {0, thick, thick, height - 2 * thick}, color);
        addRectangle(corners, {width - thick, thick, thick, height - 2 * thick}, color);
    }
    painter.drawQuads(nullptr, corners);
}
