#pragma once

#include "codec/Pixels.h"
#include "display/DisplayObject.h"

#include <memory>
#include <string>
#include <vector>

/// An unseen thing in the shape of a picture: it takes touches only where the picture is opaque, also when it is
/// stretched or turned.
///
///     node->addChild(make<HitArea>(*Picture::read(shape)));
class HitArea : public DisplayObject {
public:
    /// Many areas may have one.
    class Shape {
    public:
        explicit Shape(const Pixels& picture);
        /// A picture that is decoded when the first finger comes to it: a map has many, and most are never touched.
        /// None when it is none.
        static std::shared_ptr<const Shape> ofFile(std::string file);

        int width() const { return _width; }
        int height() const { return _height; }
        bool isOpaque(int x, int y) const;

    private:
        int _width, _height;
        mutable std::string _file;
        mutable std::vector<bool> _isOpaque;

        Shape(int width, int height, std::string file);
        void read(const Pixels& picture) const;
    };

    explicit HitArea(std::shared_ptr<const Shape> shape) : _shape(std::move(shape)) {}
    explicit HitArea(const Pixels& picture) : HitArea(std::make_shared<Shape>(picture)) {}

    Rect measure(const Matrix& space) const override
    {
        return space.around({0, 0, double(_shape->width()), double(_shape->height())});
    }
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter&) override {}

private:
    const std::shared_ptr<const Shape> _shape;
};
