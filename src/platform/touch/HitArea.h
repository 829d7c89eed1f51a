#pragma once

#include "codec/Pixels.h"
#include "display/DisplayObject.h"

#include <memory>
#include <string>
#include <vector>

/// An invisible area in the shape of a picture. It takes touches only where the picture is opaque, also if it is scaled
/// or rotated.
///
///     node->addChild(make<HitArea>(*Picture::read(shape)));
class HitArea : public DisplayObject {
public:
    /// A shape can be shared by many areas.
    class Shape {
    public:
        explicit Shape(const Pixels& picture);
        /// Reads only the size of the picture and decodes it at the first touch, because a map has many shapes and most
        /// are never touched. Returns null if the file is not a picture.
        static std::shared_ptr<const Shape> fromFile(std::string file);

        int width() const { return _width; }
        int height() const { return _height; }
        bool isOpaque(int x, int y) const;

    private:
        int _width, _height;
        mutable std::string _fileBytes;
        mutable std::vector<bool> _opaquePixels;

        Shape(int width, int height, std::string file);
        void read(const Pixels& picture) const;
    };

    explicit HitArea(std::shared_ptr<const Shape> shape) : _shape(std::move(shape)) {}
    explicit HitArea(const Pixels& picture) : HitArea(std::make_shared<Shape>(picture)) {}

    Rect transformedBounds(const Matrix& space) const override
    {
        return space.boundsOf({0, 0, double(_shape->width()), double(_shape->height())});
    }
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter&) override {}

private:
    const std::shared_ptr<const Shape> _shape;
};
