#pragma once

#include "display/Container.h"
#include "display/Image.h"
#include "display/NineSlice.h"

#include <optional>

/// The background of a tooltip with small pictures. Its pointer is below the middle by default.
class ToolTipPlate : public Container {
public:
    /// The position of the plate within its texture. `left`, `top` and `right` are the widths of the margins, `bottom`
    /// is the position of the lower edge.
    struct Edges {
        double left, top, right, bottom;
    };
    /// For a tooltip with one row of pictures.
    ToolTipPlate() : ToolTipPlate("poiToolTipBg", {10, 9, 12, 93}) {}
    ToolTipPlate(const char* picture, const Edges& edges);

    /// The bounds of the plate without its pointer.
    Rect transformedBounds(const Matrix& space) const override { return _backgroundFrame->transformedBounds(space); }
    void setWidth(double width) override;
    /// Moves the pointer to the edge next to `place`, which is relative to the plate.
    void pointAt(Point place);

private:
    const Edges _edges;
    const Ref<NineSlice> _backgroundFrame;
    const Ref<Image> _pointer;
    std::optional<Point> _pointerTarget;

    void updatePointer();
};
