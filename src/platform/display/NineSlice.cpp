/*
 * Draws a texture as up to nine quads, so that its corners stay in proportion while the rest
 * stretches to the object's size. `draw` first picks one scale for all corners, then has
 * `findSlices` compute four grid lines for each direction, and finally emits a quad for each cell
 * that isn't empty. The layout size is kept apart from the object's scale: the size setters divide
 * by the scale, and the getters multiply by it.
 */
#include "display/NineSlice.h"

#include "display/Painter.h"

namespace {

/// The positions of the four grid lines in one direction, in the texture and in the drawn object.
struct Slices {
    double inTexture[4];
    double inObject[4];
};

/// `start` and `end` limit the stretched part of the texture, whose full length is `size`. `storedStart` and
/// `storedEnd` limit the part that has pixels, without cut-off margins. `drawnSize` is the length after stretching.
Slices findSlices(double start, double end, double size, double storedStart, double storedEnd, double drawnSize,
                  double cornerScale)
{
    const double before = start * cornerScale, after = (size - end) * cornerScale;
    // Maps a texture position to the object. With a stretched part from 20 to 80 of 100, a drawn
    // size of 200 and a corner scale of 1, 10 stays at 10, 90 moves to 190 and 50 lands at 20 + 30
    // / 60 * 160 = 100. The division is only reached if `start` < `at` < `end`, so it can't be by
    // zero.
    const auto place = [&](double at) {
        if (at <= start)
            return at * cornerScale;
        if (at >= end)
            return drawnSize - (size - at) * cornerScale;
        return before + (at - start) / (end - start) * (drawnSize - before - after);
    };
    // Clamping to the stored part can make lines coincide, for example if the pixels begin only
    // after `start`. The slice between them then has no size, and `draw` skips it.
    Slices lines{
        {storedStart, std::clamp(start, storedStart, storedEnd), std::clamp(end, storedStart, storedEnd), storedEnd},
        {}};
    for (int i = 0; i < 4; ++i)
        lines.inObject[i] = place(lines.inTexture[i]);
    return lines;
}

} // namespace

NineSlice::NineSlice(Ref<Texture> texture, std::optional<Rect> grid)
{
    setTexture(texture, grid);
    if (texture)
        _width = texture->width(), _height = texture->height();
}

void NineSlice::setTexture(Ref<Texture> texture, std::optional<Rect> grid)
{
    _texture = std::move(texture);
    if (_texture) {
        const Rect whole{0, 0, _texture->width(), _texture->height()};
        // Cutting the grid to the texture keeps `sides` and `ends` in `draw` from becoming
        // negative.
        _nineSliceGrid = intersect(grid ? *grid : _texture->grid().value_or(whole), whole);
    }
    redraw();
}

void NineSlice::setColor(Color color)
{
    _color = color;
    redraw();
}

double NineSlice::width() const
{
    return _width * std::abs(scaleX());
}
double NineSlice::height() const
{
    return _height * std::abs(scaleY());
}

void NineSlice::setWidth(double width)
{
    if (scaleX() == 0 || !std::isfinite(width))
        return;
    // Inverse of `width()`: at a scale of -1.5, a width of 300 is stored as 200.
    _width = std::max(0.0, width / std::abs(scaleX()));
    redraw();
}

void NineSlice::setHeight(double height)
{
    if (scaleY() == 0 || !std::isfinite(height))
        return;
    _height = std::max(0.0, height / std::abs(scaleY()));
    redraw();
}

void NineSlice::draw(Painter& painter)
{
    if (!_texture || _width <= 0 || _height <= 0)
        return;
    const double fullWidth = _texture->width(), fullHeight = _texture->height();
    const double sides = fullWidth - _nineSliceGrid.width, ends = fullHeight - _nineSliceGrid.height;
    // With a 100 × 40 texture and a grid 60 wide and 40 high, `sides` is 40 and `ends` is 0. Drawn
    // 80 high, the outer slices get scale 2, but a width of 60 limits it to 60 / 40 = 1.5.
    double scale = 1;
    if (ends == 0 && sides > 0)
        scale = _height / fullHeight;
    else if (sides == 0 && ends > 0)
        scale = _width / fullWidth;
    if (sides > 0)
        scale = std::min(scale, _width / sides); // small objects have smaller corners, so that these don't overlap
    if (ends > 0)
        scale = std::min(scale, _height / ends);

    const Rect &area = _texture->storedArea(), &page = _texture->areaInPage();
    const Slices x =
        findSlices(_nineSliceGrid.x, _nineSliceGrid.right(), fullWidth, area.x, area.right(), _width, scale);
    const Slices y =
        findSlices(_nineSliceGrid.y, _nineSliceGrid.bottom(), fullHeight, area.y, area.bottom(), _height, scale);
    Vertex corners[9 * 4];
    Vertex* next = corners;
    const uint32_t color = packColor(_color, 1);
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            if (x.inObject[column + 1] <= x.inObject[column] || y.inObject[row + 1] <= y.inObject[row])
                continue;
            for (int corner = 0; corner < 4; ++corner) {
                // Adjacent cells share their grid lines, so their quads meet without a gap.
                // Texture positions are taken relative to the stored area before they are mapped
                // to the page.
                const int i = column + corner % 2, j = row + corner / 2;
                *next++ = {static_cast<float>(x.inObject[i]), static_cast<float>(y.inObject[j]),
                           static_cast<float>(page.x + (x.inTexture[i] - area.x) / area.width * page.width),
                           static_cast<float>(page.y + (y.inTexture[j] - area.y) / area.height * page.height), color};
            }
        }
    // `next` marks the end of the filled corners, so skipped cells leave no unused vertices in the
    // range.
    painter.drawQuads(_texture.get(), {corners, next});
}
