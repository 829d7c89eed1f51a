#pragma once

#include "display/Geometry.h"

#include <vector>

struct TutorialVO;

/// What a tutorial's message should not cover besides the highlights and the arrows.
struct AreasToKeepVisible {
    std::vector<Rect> importantAreas, otherAreas; // covering an important area is much worse than covering another one
};

/// How much a tutorial's message covers. Covering a highlight is worse than covering any arrow, and that is worse than
/// covering anything else.
struct CoveredAreas {
    double highlights = 0, arrows = 0, others = 0;
    auto operator<=>(const CoveredAreas&) const = default;
};

/// The position of a tutorial's message on the display stage.
struct MessagePlace {
    static constexpr double STAGE_MARGIN = 10; // smallest distance from the edges of the display stage

    Point position;
    CoveredAreas coveredAreas;

    /// Finds the position where a message of this size covers least. Of several, returns the nearest to `wanted`.
    static MessagePlace find(const TutorialVO& step, Point size, Point wanted, const AreasToKeepVisible& kept);
};
