#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "display/NineSlice.h"

#include <optional>

/// A plate for a row of small pictures. Its pointer shows what they belong to; it is below, in the middle, until told.
class PointedPlate : public Container {
public:
    PointedPlate();

    /// Of the plate alone.
    Rect measure(const Matrix& space) const override { return _plate->measure(space); }
    void setWidth(double width) override;
    /// From whichever edge faces the place, which is seen from here.
    void pointAt(Point place);

private:
    const Ref<NineSlice> _plate;
    const Ref<Image> _pointer;
    std::optional<Point> _place;

    void placePointer();
};
