/*
 * Draws a texture as a single tinted quad, optionally stretched or with its own texture
 * coordinates. Changes of texture, size or coordinates end in `update`, which decides once whether
 * the fast path applies, so that `draw` only tests a flag. Other textures go through `drawSpecial`
 * and `drawStretched`.
 */
#include "display/Image.h"

#include "display/Painter.h"

Image::Image(Ref<Texture> texture)
{
    setTexture(std::move(texture));
}

void Image::setTexture(Ref<Texture> texture)
{
    // The size is read first because `texture` is moved from below.
    _width = texture ? texture->width() : 0;
    _height = texture ? texture->height() : 0;
    _texture = std::move(texture);
    update();
}

void Image::setTextureKeepingSize(Ref<Texture> texture)
{
    // Without a size there is nothing to keep, so the image takes that of the new texture.
    if (_width == 0 && _height == 0)
        return setTexture(std::move(texture));
    _texture = std::move(texture);
    update();
}

void Image::setColor(Color color)
{
    if (color == _color)
        return;
    _color = color;
    redraw();
}

void Image::setTextureCoordinates(const std::array<Point, 4>& places)
{
    _textureCoordinates = places;
    update();
}

Rect Image::transformedBounds(const Matrix& space) const
{
    return space.boundsOf({0, 0, _width, _height});
}

void Image::update()
{
    _isUnscaled = _texture && !_textureCoordinates && _width == _texture->width() && _height == _texture->height() &&
                  !_texture->isLargeAndOpaque();
    redraw();
}

void Image::draw(Painter& painter)
{
    if (_isUnscaled)
        return painter.drawTexture(*_texture, _color);
    if (_texture)
        drawSpecial(painter);
}

void Image::drawSpecial(Painter& painter) const
{
    const bool isSolid = _texture->isLargeAndOpaque() && painter.tryDisableBlending();
    drawStretched(painter);
    if (isSolid)
        painter.restoreBlending();
}

void Image::drawStretched(Painter& painter) const
{
    // The stored area can be smaller than the texture, so its offset is scaled too: in an image
    // twice as wide as its texture, an area that begins at 10 is drawn from 20.
    const double scaleX = _width / _texture->width(), scaleY = _height / _texture->height();
    const Rect& area = _texture->storedArea();
    const Rect place{area.x * scaleX, area.y * scaleY, area.width * scaleX, area.height * scaleY};
    const Rect& page = _texture->areaInPage();
    if (!_textureCoordinates)
        return painter.drawQuad(*_texture, place, page, _color);
    Vertex corners[4];
    // The lowest bit of `i` selects right, the next one bottom, so corner 2 is bottom left, the
    // order that `setTextureCoordinates` expects.
    for (size_t i = 0; i < 4; ++i)
        corners[i] = {static_cast<float>(i % 2 ? place.right() : place.x),
                      static_cast<float>(i / 2 ? place.bottom() : place.y),
                      static_cast<float>(page.x + (*_textureCoordinates)[i].x * page.width),
                      static_cast<float>(page.y + (*_textureCoordinates)[i].y * page.height), packColor(_color, 1)};
    painter.drawQuads(_texture.get(), corners);
}
