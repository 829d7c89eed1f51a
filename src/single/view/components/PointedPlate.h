#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "display/NineSlice.h"

#include <optional>

/// A plate for small pictures. Its pointer shows what they belong to; it is below, in the middle, until told.
class PointedPlate : public Container {
public:
    /// Where the plate's edges lie in its picture: how far from its left, top and right, and its lower one from the
    /// top.
    struct Edges {
        double left, top, right, bottom;
    };
    /// For a row.
    PointedPlate() : PointedPlate("poiToolTipBg", {10, 9, 12, 93}) {}
    PointedPlate(const char* picture, const Edges& edges);

    /// Of the plate alone.
    Rect measure(const Matrix& space) const override { return _plate->measure(space); }
    void setWidth(double width) override;
    /// From whichever edge faces the place, which is seen from here.
    void pointAt(Point place);

private:
    const Edges _edges;
    const Ref<NineSlice> _plate;
    const Ref<Image> _pointer;
    std::optional<Point> _place;

    void placePointer();
};
