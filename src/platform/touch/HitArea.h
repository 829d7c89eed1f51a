#pragma once

#include "codec/Pixels.h"
#include "display/DisplayObject.h"

#include <vector>

/// An unseen thing in the shape of a picture: it takes touches only where the picture is opaque, also when it is
/// stretched or turned.
///
///     node->addChild(make<HitArea>(*Picture::read(shape)));
class HitArea : public DisplayObject {
public:
    explicit HitArea(const Pixels& shape);

    Rect measure(const Matrix& space) const override { return space.around({0, 0, double(_width), double(_height)}); }
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter&) override {}

private:
    int _width, _height;
    std::vector<bool> _isOpaque;
};
