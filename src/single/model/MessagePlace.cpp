#include "model/MessagePlace.h"

#include "model/TutorialGeometry.h"
#include "utils/AlignUtil.h"
#include "utils/DisplayUtil.h"

#include <algorithm>

namespace {

CoveredAreas measureCoveredAreas(const TutorialVO& step, const Rect& message, const AreasToKeepVisible& kept)
{
    // The message may cover a highlight only if the highlight is at least this many times as large as the message.
    constexpr double COVERABLE_HIGHLIGHT_TO_MESSAGE_RATIO = 4;
    // covering an important area counts this many times as much as covering another one
    constexpr double IMPORTANT_AREA_WEIGHT = 30;
    CoveredAreas covered;
    for (const BubbleVO& bubble : step.bubbles)
        if (!step.invisibleBubble && bubble.bounds.area() < COVERABLE_HIGHLIGHT_TO_MESSAGE_RATIO * message.area())
            covered.highlights += intersect(message, bubble.bounds).area();
    for (const ArrowVO& arrow : step.arrows)
        covered.arrows += intersect(message, TutorialGeometry::arrowBounds(arrow)).area();
    for (const Rect& area : kept.importantAreas)
        covered.others += IMPORTANT_AREA_WEIGHT * intersect(message, area).area();
    for (const Rect& area : kept.otherAreas)
        covered.others += intersect(message, area).area();
    return covered;
}

} // namespace

MessagePlace MessagePlace::find(const TutorialVO& step, Point size, Point wanted, const AreasToKeepVisible& kept)
{
    constexpr double POSITION_SEARCH_STEP = 10;
    constexpr double DISTANCE_WEIGHT = 10; // area that the message may cover in order to be one unit nearer
    const Point near{STAGE_MARGIN, STAGE_MARGIN + DisplayUtil::notchOffset()};
    const Point far{std::max(near.x, AlignUtil::STAGE_WIDTH - size.x - STAGE_MARGIN),
                    std::max(near.y, AlignUtil::STAGE_HEIGHT - size.y - STAGE_MARGIN)};
    wanted = {std::clamp(wanted.x, near.x, far.x), std::clamp(wanted.y, near.y, far.y)};
    const auto coveredAt = [&](Point place) {
        return measureCoveredAreas(step, {place.x, place.y, size.x, size.y}, kept);
    };
    MessagePlace best{wanted, coveredAt(wanted)};
    CoveredAreas least = best.coveredAreas; // including the weighted distance from the wanted position
    for (double x = near.x; x <= far.x; x += POSITION_SEARCH_STEP)
        for (double y = near.y; y <= far.y; y += POSITION_SEARCH_STEP) {
            const double distance = DISTANCE_WEIGHT * (Point{x, y} - wanted).length();
            if (CoveredAreas{.others = distance} >= least)
                continue;
            const CoveredAreas covered = coveredAt({x, y});
            const CoveredAreas total{covered.highlights, covered.arrows, covered.others + distance};
            if (total < least) {
                least = total;
                best = {{x, y}, covered};
            }
        }
    return best;
}
