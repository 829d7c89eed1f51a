#pragma once

#include "model/vos/TutorialVO.h"

class DisplayObject;

/// Turns what a tutorial's table says of places into places on the stage.
struct TutorialGeometry {
    /// All places of the step. They move and grow with the origin, or lie on the board; each can be none.
    static void resolve(TutorialVO& step, const DisplayObject* origin, const DisplayObject* board);

    /// Around all that has a size.
    static Rect getBubblesBoundingBox(const std::vector<BubbleVO>& bubbles);

    /// That the arrow takes, on its way as well.
    static Rect roomOf(const ArrowVO& arrow);

    // Each step of the way.

    /// Counted in tiles when no number is above 10: then it comes to lie where the board is.
    static BubbleVO transformBoardBubble(BubbleVO bubble, const DisplayObject* board);
    static BubbleVO offsetBubble(BubbleVO bubble, const TutorialVO& step, const DisplayObject* origin);
    /// None for a direction that there is not.
    static std::optional<ArrowVO> determineArrowByDirection(const ArrowVO& arrow, const Rect& box);
    /// One that has a target points at it from where the stage has room and it hides the least of these places; from
    /// above if it can.
    static ArrowVO turnArrow(const ArrowVO& arrow, const std::vector<Rect>& kept);
};
