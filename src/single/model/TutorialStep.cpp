/*
 * Keeps the registered steps by id and helps their `prepare` functions to set highlights and the
 * message's position. Lookups return references into the shared map, so steps must be registered
 * before they are looked up.
 */
#include "model/TutorialStep.h"

#include "base/Missing.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"

#include <map>

namespace {

// Created on first use, since registrations in other source files may run before this file's own
// statics are initialized.
std::map<std::string, TutorialStep>& allSteps()
{
    static std::map<std::string, TutorialStep> steps;
    return steps;
}

} // namespace

TutorialStep::Registration::Registration(std::span<const TutorialStep> steps)
{
    // If an id is registered twice, the later step wins.
    for (const TutorialStep& step : steps)
        allSteps().insert_or_assign(step.id, step);
}

const TutorialStep& TutorialStep::find(const std::string& id)
{
    static const TutorialStep none{.id = {}, .isDue = [] { return false; }};
    const auto step = allSteps().find(id);
    if (step == allSteps().end())
        Missing::report("lesson", id);
    return step == allSteps().end() ? none : step->second;
}

bool TutorialStep::highlight(TutorialVO& step, std::vector<BubbleVO> places)
{
    std::erase_if(places, [](const BubbleVO& bubble) {
        return bubble.bounds.isEmpty() || intersect(bubble.bounds, AlignUtil::stageRect()).isEmpty();
    });
    // Also clears earlier highlights if no place is left.
    step.bubbles = step.touchBubbles = places;
    return !places.empty();
}

Point TutorialStep::defaultMessageSize()
{
    const Rect size = LayoutManager::askRectangle("TutorialPanel.support");
    return {size.width, size.height};
}

void TutorialStep::placeMessage(TutorialVO& step, Side side, Point point)
{
    const Point size = defaultMessageSize();
    step.panel.x = point.x - size.x / 2;
    // For a height of 100 and y = 300, the top is at 300, 250 or 200.
    step.panel.y = point.y - (side == Side::BELOW ? 0 : side == Side::ON ? size.y / 2 : size.y);
}
