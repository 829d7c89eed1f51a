#pragma once

#include "display/DisplayObject.h"
#include "display/Texture.h"

/// A picture that is stretched without its corners: they keep their size, the edges are stretched along, the middle
/// both ways. Width and height are its real size; a mirrored one stays mirrored.
///
/// A grid as high as the texture makes three slices side by side, one as wide three below each other; their ends grow
/// with the other direction and so keep their form.
class NineSlice : public DisplayObject {
public:
    /// The grid is the stretched field, in stage units of the texture; the texture's own when none is given.
    explicit NineSlice(Ref<Texture> texture, std::optional<Rect> grid = {});

    const Ref<Texture>& texture() const { return _texture; }
    void setTexture(Ref<Texture> texture, std::optional<Rect> grid = {});
    Color color() const { return _color; }
    void setColor(Color color);

    double width() const override;
    double height() const override;
    void setWidth(double width) override;
    void setHeight(double height) override;
    Rect measure(const Matrix& space) const override { return space.around({0, 0, _width, _height}); }

protected:
    void draw(Painter& painter) override;

private:
    Ref<Texture> _texture;
    Rect _grid;
    double _width = 0, _height = 0;
    Color _color = 0xffffff;
};
