#pragma once

#include "display/DisplayObject.h"

#include <span>
#include <vector>

/// Filled figures with smooth edges, the later above the earlier. Also of use as a mask and to erase with.
class Shape : public DisplayObject {
public:
    void clear();
    /// Corners in either direction; the outline may be hollow in places but must not cross itself.
    void polygon(std::vector<Point> corners, Color color = 0xffffff, double alpha = 1);
    void rectangle(const Rect& rect, Color color = 0xffffff, double alpha = 1);
    void roundedRectangle(const Rect& rect, double radius, Color color = 0xffffff, double alpha = 1);
    /// Fills the rectangle.
    void ellipse(const Rect& rect, Color color = 0xffffff, double alpha = 1);
    void circle(Point center, double radius, Color color = 0xffffff, double alpha = 1);

    Rect measure(const Matrix& space) const override;
    /// Only the figures themselves take touches.
    DisplayObject* hitTest(Point local) override;

protected:
    void draw(Painter& painter) override;

private:
    struct Figure {
        std::vector<Point> corners;      // clockwise
        std::vector<uint32_t> triangles; // three corners each
        uint32_t color;

        bool contains(Point p) const;
    };
    std::vector<Figure> _figures;
};
