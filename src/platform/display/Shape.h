#pragma once

#include "display/DisplayObject.h"

#include <span>
#include <vector>

/// Filled polygons and circles with antialiased edges. Later ones are drawn above earlier ones. Can also be used as a
/// mask.
class Shape : public DisplayObject {
public:
    void clear();
    /// The corners may be in clockwise or counterclockwise order. The polygon may be concave, but its outline must not
    /// cross itself.
    void addPolygon(std::vector<Point> corners, Color color = 0xffffff, double alpha = 1);
    void addRectangle(const Rect& rect, Color color = 0xffffff, double alpha = 1);
    void addRoundedRectangle(const Rect& rect, double radius, Color color = 0xffffff, double alpha = 1);
    /// The largest ellipse inside the rectangle.
    void addEllipse(const Rect& rect, Color color = 0xffffff, double alpha = 1);
    void addCircle(Point center, double radius, Color color = 0xffffff, double alpha = 1);

    Rect transformedBounds(const Matrix& space) const override;
    /// Only the filled areas are touchable, not the whole bounds.
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter& painter) override;

private:
    struct Polygon {
        std::vector<Point> corners;      // clockwise
        std::vector<uint32_t> triangles; // indices of `corners`, three for each triangle
        uint32_t color;

        bool contains(Point p) const;
    };
    std::vector<Polygon> _polygons;
};
