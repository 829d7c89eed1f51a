#pragma once

#include "model/vos/TutorialVO.h"

class DisplayObject;

/// Turns what a tutorial's table says of places into places on the stage.
struct TutorialGeometry {
    /// All places of the step. The origin is the view that they move and grow with, or none.
    static void resolve(TutorialVO& step, const DisplayObject* origin);

    /// Around all that has a size.
    static Rect getBubblesBoundingBox(const std::vector<BubbleVO>& bubbles);

    // Each step of the way.

    /// Counted in tiles when no number is above 10: then it comes to lie where the board is.
    static BubbleVO transformBoardBubble(BubbleVO bubble);
    static BubbleVO offsetBubble(BubbleVO bubble, const TutorialVO& step, const DisplayObject* origin);
    /// None for a direction that there is not.
    static std::optional<ArrowVO> determineArrowByDirection(const ArrowVO& arrow, const Rect& box);
};
