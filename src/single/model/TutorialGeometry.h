#pragma once

#include "records/TutorialVO.h"

class DisplayObject;

/// Converts positions in the tutorial table to positions on the display stage.
struct TutorialGeometry {
    /// Converts all positions of a step. They are measured from `origin`, or in tiles on `board`. Both can be nullptr.
    static void resolvePositions(TutorialVO& step, const DisplayObject* origin, const DisplayObject* board);

    /// The smallest rectangle around all highlights that are not empty.
    static Rect getBubblesBoundingBox(const std::vector<BubbleVO>& bubbles);

    /// The rectangle that the arrow covers, including its movement.
    static Rect arrowBounds(const ArrowVO& arrow);

    /// Converts a highlight whose position and size are in tiles of the board. If one of its numbers is above 10, they
    /// are not in tiles, and the highlight stays unchanged.
    static BubbleVO transformBoardBubble(BubbleVO bubble, const DisplayObject* board);
    static BubbleVO offsetBubble(BubbleVO bubble, const TutorialVO& step, const DisplayObject* origin);
    /// Places the arrow at a side of `box`. Returns nothing for an unknown direction.
    static std::optional<ArrowVO> determineArrowByDirection(const ArrowVO& arrow, const Rect& box);
    /// Moves an arrow that has a target to another side of the target, where the arrow is on the screen and covers the
    /// least of `kept`. The arrow stays where it is unless another side is clearly better.
    static ArrowVO chooseArrowSide(const ArrowVO& arrow, const std::vector<Rect>& kept);
};
