#pragma once

#include "display/DisplayObject.h"
#include "display/Texture.h"

#include <array>

/// Shows a texture. Made without one it is 0 × 0 until it gets one.
class Image : public DisplayObject {
public:
    explicit Image(Ref<Texture> texture = nullptr);

    const Ref<Texture>& texture() const { return _texture; }
    /// The picture takes the size of its new texture.
    void setTexture(Ref<Texture> texture);
    /// The picture fills the place of the old one, whatever the new texture's size.
    void swapTexture(Ref<Texture> texture);

    /// The texture's colours are multiplied by it.
    Color color() const { return _color; }
    void setColor(Color color);

    /// Which part of the texture each corner shows, from 0, 0 to 1, 1: top left, top right, bottom left, bottom right.
    void setTexturePlaces(const std::array<Point, 4>& places);

    Rect measure(const Matrix& space) const override;

protected:
    void draw(Painter& painter) override;

private:
    Ref<Texture> _texture;
    double _width = 0, _height = 0;
    Color _color = 0xffffff;
    std::optional<std::array<Point, 4>> _places;

    bool _isPlain = false; // the whole texture in its own size

    void update();
    [[gnu::noinline]] void drawSpecial(Painter& painter) const; // apart, so that the usual way is short
    void drawStretched(Painter& painter) const;
};
