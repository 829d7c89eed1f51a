/*
 * Draws five figures in an upper row and uses the same five as masks of a picture in a lower row.
 * draw() makes a new shape at each call, because the figure and the mask need different positions
 * and scales.
 */
#include "Sample.h"
#include "display/Image.h"
#include "display/Shape.h"

#include <cmath>
#include <numbers>

namespace {

// Returns ten corners, 36 degrees apart, that alternate between the outer and the inner radius. It
// starts straight up, as y grows downwards: with radii 80 and 38 around the origin, the first
// corner is (0, -80) and the second about (22, -31).
std::vector<Point> starCorners(Point center, double outer, double inner)
{
    std::vector<Point> corners;
    for (int i = 0; i < 10; ++i) {
        const double angle = (i * 0.2 - 0.5) * std::numbers::pi, reach = i % 2 ? inner : outer;
        corners.push_back(center + Point{std::cos(angle), std::sin(angle)} * reach);
    }
    return corners;
}

/// Shows filled shapes, and the same shapes as masks of a picture.
struct Shapes : Sample {
    Shapes()
    {
        const char* names[] = {"circle", "ellipse", "rounded rectangle", "polygon", "two, one turned"};
        for (int i = 0; i < 5; ++i) {
            const double x = 110 + i * 185;
            const Ref<Shape> figure = addChild(draw(i));
            figure->setPosition(x, 120);
            label(names[i], x, 215);

            const Ref<Image> bay = addChild(make<Image>(texture("backgrounds/back1.jpg")));
            // The pivot moves 250 to the right with each column, so each mask uncovers another
            // part of the picture.
            bay->setPivot(400 + i * 250, 500);
            bay->setPosition(x, 400);
            bay->setScale(0.5);
            const Ref<Shape> mask = draw(i);
            // The mask lives in the picture's coordinates: the pivot's numbers centre it, and
            // scale 2 makes up for the picture's 0.5, so the circle keeps its radius of 75 on the
            // page.
            mask->setPosition(400 + i * 250, 500);
            mask->setScale(2);
            bay->setMask(mask);
            label("as a mask", x, 495);
        }
    }

private:
    static Ref<Shape> draw(int which)
    {
        const Ref<Shape> shape = make<Shape>();
        const Color colors[] = {0xE5482F, 0x1FA6B4, 0xFFB62B, 0x7E55B8, 0x55BC3E};
        // Valid for 0 to 4 only; the last branch below takes 4.
        const Color color = colors[which];
        if (which == 0)
            shape->addCircle({}, 75, color);
        else if (which == 1)
            shape->addEllipse({-80, -50, 160, 100}, color);
        else if (which == 2)
            shape->addRoundedRectangle({-75, -60, 150, 120}, 30, color);
        else if (which == 3)
            shape->addPolygon(starCorners({}, 80, 38), color);
        else {
            shape->addRectangle({-70, -25, 140, 50}, color);
            // Alpha 0.7 lets the first bar show through where the two cross.
            shape->addRectangle({-25, -70, 50, 140}, color, 0.7);
            shape->setRotation(0.4);
        }
        return shape;
    }
};

const Sample::Page page("shapes", "Shapes and masks", make<Shapes>);

} // namespace
