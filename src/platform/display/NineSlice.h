#pragma once

#include "display/DisplayObject.h"
#include "display/Texture.h"

/// A picture for panels and buttons of any size: its corners keep their size, its edges are stretched in one direction,
/// its middle in both. `setWidth` and `setHeight` change the layout, not the scale.
///
/// If the grid is as high as the texture, there are only three slices side by side, and the outer ones are scaled with
/// the height, so that they keep their aspect ratio. The same holds for a grid as wide as the texture.
class NineSlice : public DisplayObject {
public:
    /// `grid` is the area in the middle of the texture that is stretched, in stage units. By default it is
    /// `Texture::grid`.
    explicit NineSlice(Ref<Texture> texture, std::optional<Rect> grid = {});

    const Ref<Texture>& texture() const { return _texture; }
    void setTexture(Ref<Texture> texture, std::optional<Rect> grid = {});
    Color color() const { return _color; }
    void setColor(Color color);

    double width() const override;
    double height() const override;
    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect transformedBounds(const Matrix& space) const override { return space.boundsOf({0, 0, _width, _height}); }

protected:
    void draw(Painter& painter) override;

private:
    Ref<Texture> _texture;
    Rect _nineSliceGrid;
    double _width = 0, _height = 0;
    Color _color = 0xffffff;
};
