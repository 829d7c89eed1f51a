/*
 * Turns a tree of views into sorted lines of text, so that two states of the screen can be
 * compared as lists. Each line starts with the names of the views above it, which tells equal
 * texts in different places apart. compare() relies on the order that find() gives.
 */
#include "ScreenContents.h"

#include "display/ColorFilter.h"
#include "display/Image.h"
#include "text/TextField.h"
#include "ui/Button.h"
#include "view/map/Dialogue.h"
#include "view/map/NodeToolTip.h"

#include <algorithm>
#include <iterator>
#include <regex>

namespace {

// Only the view's own filter counts, so the children of a grey container get no line for it.
bool isGrey(const DisplayObject& view)
{
    const auto* filter = dynamic_cast<const ColorFilter*>(view.filter().get());
    return filter && filter->saturation() < 0;
}

/// The slots for items above a house, the guide's speech and the arrow to the next level disappear by themselves or
/// with the next tap.
bool isTemporary(const DisplayObject& view)
{
    return dynamic_cast<const NodeToolTip*>(&view) || dynamic_cast<const Dialogue*>(&view) || view.name == "arrow" ||
           view.name == "eglArrow";
}

/// Adds a line for each visible text and button, each picture with a name, and everything grey. `path` contains the
/// names of the view's parents.
void collectLines(const DisplayObject& view, std::string path, ScreenContents::List& lines)
{
    // Countdowns change between two looks at the same screen: "Ends in 2:15:09" becomes "Ends in a
    // time".
    static const std::regex TIME_PATTERN("[0-9]+:[0-9:]+");
    if (!view.isVisible() || view.alpha() == 0 || isTemporary(view))
        return;
    // `path` is a copy, so a name is passed on to the children but not to siblings.
    if (!view.name.empty())
        path += view.name + ": ";
    if (const auto* field = dynamic_cast<const TextField*>(&view); field && !field->text().empty())
        lines.push_back(path + std::regex_replace(field->text(), TIME_PATTERN, "a time"));
    // One view can add several lines: a grey, disabled button named "play" gives "play: a disabled
    // button" and "play: grey", followed by the lines of its children.
    if (const auto* button = dynamic_cast<const Button*>(&view))
        lines.push_back(path + (button->isEnabled() ? "a button" : "a disabled button"));
    if (dynamic_cast<const Image*>(&view) && !view.name.empty())
        lines.push_back(path + "a picture");
    if (isGrey(view))
        lines.push_back(path + "grey");
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectLines(*child, path, lines);
}

} // namespace

ScreenContents::List ScreenContents::find(const DisplayObject& view)
{
    List lines;
    collectLines(view, "", lines);
    std::ranges::sort(lines);
    return lines;
}

ScreenContents::List ScreenContents::compare(const List& before, const List& after)
{
    List differences;
    const auto addMissing = [&differences](const std::string& when, const List& lines, const List& others) {
        List missing;
        // Needs both lists sorted. Duplicates are counted: a line found twice before and once
        // after is reported once.
        std::ranges::set_difference(lines, others, std::back_inserter(missing));
        for (const std::string& line : missing)
            differences.push_back(when + line);
    };
    addMissing("only before: ", before, after);
    addMissing("only after: ", after, before);
    return differences;
}

// The whole text must match, not a part of it. Unlike find(), this also looks into temporary
// views.
bool ScreenContents::hasText(const std::string& text, const DisplayObject& view)
{
    if (!view.isVisible() || view.alpha() == 0)
        return false;
    const auto* field = dynamic_cast<const TextField*>(&view);
    const auto* group = dynamic_cast<const Container*>(&view);
    return (field && field->text() == text) ||
           (group && std::ranges::any_of(group->children(), [&](const auto& child) { return hasText(text, *child); }));
}
