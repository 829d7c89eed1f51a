#pragma once

#include "display/DisplayObject.h"
#include "display/Texture.h"

#include <array>

/// A display object that shows a texture. Without a texture its size is 0 × 0.
class Image : public DisplayObject {
public:
    explicit Image(Ref<Texture> texture = nullptr);

    const Ref<Texture>& texture() const { return _texture; }
    /// Replaces the texture. The image takes the size of the new one.
    void setTexture(Ref<Texture> texture);
    /// Replaces the texture and keeps the image's size. The new texture is stretched.
    void setTextureKeepingSize(Ref<Texture> texture);

    /// A tint: the texture's colours are multiplied by this colour.
    Color color() const { return _color; }
    void setColor(Color color);

    /// Sets the texture coordinates of the corners, from (0, 0) to (1, 1): top left, top right, bottom left, bottom
    /// right.
    void setTextureCoordinates(const std::array<Point, 4>& places);

    Rect transformedBounds(const Matrix& space) const override;

protected:
    void draw(Painter& painter) override;

private:
    Ref<Texture> _texture;
    double _width = 0, _height = 0;
    Color _color = 0xffffff;
    std::optional<std::array<Point, 4>> _textureCoordinates;

    bool _isUnscaled = false; // draws the whole texture unscaled, the usual and fastest case

    void update();
    [[gnu::noinline]] void drawSpecial(Painter& painter) const; // not inlined, which keeps `draw` fast
    void drawStretched(Painter& painter) const;
};
