/*
 * Reads tutorial steps from the game data's table. `TutorialVO::read` fills one step and hands the
 * message's panel and the arrow to their own `read` methods, which accept several notations. A
 * text in their place is first looked up in the layout by `findInLayout`, and what it finds is
 * then read like a form written directly in the table.
 */
#include "records/TutorialVO.h"

#include "utils/Fields.h"
#include "utils/LayoutManager.h"

#include <cmath>

namespace {

Point readPoint(const Value& record)
{
    return {record["x"].number(), record["y"].number()};
}

/// Replaces a name by what the layout has under it. Everything else is returned unchanged.
Value findInLayout(const Value& form)
{
    return form.isText() ? LayoutManager::ask("TutorialObjects." + form.text()) : form;
}

std::vector<BubbleVO> readBubbles(const Value& list, const Value& one)
{
    std::vector<BubbleVO> bubbles;
    // A list wins over the single form, which is treated as a list of one. Forms that
    // `BubbleVO::read` can't read are dropped, so the result can be empty.
    for (const Value& form : list.isList() ? list.items() : std::span(&one, 1))
        if (const auto bubble = BubbleVO::read(form))
            bubbles.push_back(*bubble);
    return bubbles;
}

} // namespace

std::optional<ArrowVO> ArrowVO::read(const Value& form)
{
    const Value arrow = findInLayout(form);
    if (arrow.isList())
        return ArrowVO{.position = {arrow[0].number(), arrow[1].number()}, .rotation = arrow[2].number()};
    // Reached by a missing arrow and also by a name under which the layout has neither a list nor
    // a record.
    if (!arrow.isRecord())
        return std::nullopt;
    return ArrowVO{.position = readPoint(arrow),
                   .rotation = arrow["rotation"].number(),
                   .direction = arrow["direction"].text(),
                   .offsets = readPoint(arrow["offsets"])};
}

MessageBoundsVO MessageBoundsVO::read(const Value& form)
{
    const Value place = findInLayout(form);
    if (place.isList())
        return {place[0].number(), place[1].number(), place[2].number(), place[3].number()};
    // Only the record form can have offsets. They stay unset if missing, which differs from a
    // distance of 0.
    const Value offsets = place["offsets"];
    return {place["x"].number(), place["y"].number(), place["width"].number(), place["height"].number(),
            offsets.isRecord() ? std::optional(readPoint(offsets)) : std::nullopt};
}

TutorialVO TutorialVO::read(const Value& entry)
{
    // Tests the value and not just the key, so a flag that is written as false counts as off.
    const auto has = [&entry](const char* key) { return static_cast<bool>(entry[key]); };
    TutorialVO step;
    step.tableEntry = entry;
    step.id = entry["id"].text();
    // Any other type, or none, becomes a forced click.
    step.type = entry["type"] == "simpleClick" ? Type::SIMPLE_CLICK : Type::FORCED_CLICK;
    step.text = "tutorial_" + step.id;
    step.trigger = fromValue<std::vector<Value>>(entry["trigger"]);
    step.persistency = has("persistency");
    step.panel = MessageBoundsVO::read(entry["panel"]);
    step.icon = entry["icon"].text();
    step.bubbles = readBubbles(entry["bubbles"], entry["bubble"]);
    // Here the presence of the key counts: an empty `touchBubbles` list leaves no touch areas,
    // while a missing one makes the highlights themselves the touch areas.
    const bool hasTouchBubbles = entry.has("touchBubbles") || entry.has("touchBubble");
    step.touchBubbles = hasTouchBubbles ? readBubbles(entry["touchBubbles"], entry["touchBubble"]) : step.bubbles;
    if (const auto arrow = ArrowVO::read(entry["arrow"]))
        step.arrows = {*arrow};
    step.invisibleBubble = has("invisibleBubble");
    if (has("disablerAlpha"))
        step.disablerAlpha = entry["disablerAlpha"].number();
    step.skipButton = has("skipButton");
    step.simpleClickDelay = entry["simpleClickDelay"].number();
    step.boardBubble = has("boardBubble");
    step.bubbleOrigin = entry["bubbleOrigin"].text();
    step.bubblesOffset = readPoint(entry["bubblesOffset"]);
    // Infinity is ignored as well; the scale then keeps its default of 1.
    if (const double scale = entry["bubblesScale"].number(); std::isnormal(scale)) // ignores 0 and NaN
        step.bubblesScale = scale;
    const Value edges = entry["stickToOppositeEdge"];
    step.stickToOppositeEdge = {static_cast<bool>(edges[0]), static_cast<bool>(edges[1])};
    return step;
}
