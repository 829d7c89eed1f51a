#pragma once

#include "codec/Pixels.h"
#include "display/DisplayObject.h"

#include <memory>
#include <vector>

/// An unseen thing in the shape of a picture: it takes touches only where the picture is opaque, also when it is
/// stretched or turned.
///
///     node->addChild(make<HitArea>(*Picture::read(shape)));
class HitArea : public DisplayObject {
public:
    /// Many areas may have one.
    struct Shape {
        explicit Shape(const Pixels& picture);

        int width, height;
        std::vector<bool> isOpaque;
    };

    explicit HitArea(std::shared_ptr<const Shape> shape) : _shape(std::move(shape)) {}
    explicit HitArea(const Pixels& picture) : HitArea(std::make_shared<Shape>(picture)) {}

    Rect measure(const Matrix& space) const override
    {
        return space.around({0, 0, double(_shape->width), double(_shape->height)});
    }
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter&) override {}

private:
    const std::shared_ptr<const Shape> _shape;
};
