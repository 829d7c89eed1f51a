#include "PanelFaults.h"

#include "display/Stage.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <cmath>

namespace {

/// Distance in stage units by which letters may overlap others or extend beyond the screen without being noticed.
constexpr double TOLERANCE = 2;

struct Shown {
    const TextField* field;
    Rect letters; // bounds on the display stage
    double size;
};

void collect(const DisplayObject& view, Rect seen, std::vector<Shown>& texts)
{
    if (!view.isVisible() || view.alpha() < 0.1)
        return;
    const Matrix toStage = view.matrixTo(nullptr);
    if (const auto* field = dynamic_cast<const TextField*>(&view)) {
        if (field->text().find_first_not_of(" \n") == std::string::npos)
            return;
        const Rect letters = toStage.around(PanelFaults::lettersOf(*field));
        if (intersect(letters, seen).width > 0 && intersect(letters, seen).height > 0)
            texts.push_back({field, letters, field->fittedSize() * std::hypot(toStage.c, toStage.d)});
        return;
    }
    const auto* container = dynamic_cast<const Container*>(&view);
    if (!container)
        return;
    if (container->clip())
        seen = intersect(seen, toStage.around(*container->clip()));
    for (const Ref<DisplayObject>& child : container->children())
        collect(*child, seen, texts);
}

std::string name(const TextField& field)
{
    std::string path = field.name;
    for (const DisplayObject* at = field.parent(); at && at->parent(); at = at->parent())
        if (!at->name.empty())
            path = at->name + "." + path;
    return path + " \"" + field.text() + '"';
}

/// Finds texts that are covered by the close button, or by the coin at the corner of a button.
void findCovered(const DisplayObject& view, const std::vector<Shown>& texts, std::vector<std::string>& faults)
{
    constexpr double CROSS_EDGE = 6, COIN_EDGE = 3; // width of the shadows around their pictures
    if (!view.isVisible())
        return;
    if (view.name == "closeButton" || view.name == "coinSymbol") {
        const double edge = view.name == "closeButton" ? CROSS_EDGE : COIN_EDGE;
        const Rect room = view.bounds(Stage::current());
        const Rect place{room.x + edge, room.y + edge, room.width - 2 * edge, room.height - 2 * edge};
        for (const Shown& text : texts)
            if (const Rect both = intersect(text.letters, place); both.width > 0 && both.height > 0)
                faults.push_back("below " + view.name + ": " + name(*text.field));
    } else if (const auto* container = dynamic_cast<const Container*>(&view)) {
        for (const Ref<DisplayObject>& child : container->children())
            findCovered(*child, texts, faults);
    }
}

/// Finds buttons that are too close to the frame. Buttons that hang out below the panel are intended and skipped.
void findOnFrame(const Container& panel, std::vector<std::string>& faults)
{
    constexpr double FRAME = 45, SHADOW = 15; // heights at the lower edge of a panel's and a button's picture
    const DisplayObject* support = panel.childByName("support");
    if (!support)
        return;
    const double bottom = support->bounds().bottom();
    for (const Ref<DisplayObject>& child : panel.children())
        if (const double end = child->bounds().bottom() - SHADOW; dynamic_cast<const Button*>(child.get()) &&
                                                                  child->isVisible() && end < bottom - SHADOW &&
                                                                  end > bottom - FRAME - PanelFaults::PAPER)
            faults.push_back("paper below the button " + child->name + ": " +
                             std::to_string(std::lround(bottom - FRAME - end)));
}

} // namespace

Rect PanelFaults::lettersOf(const TextField& text)
{
    constexpr double FILLED = 0.6; // part of a line's height that letters fill
    const Rect lines = text.textBounds();
    const double margin = TextLayout::LINE_HEIGHT * (1 - FILLED) / 2 * text.fittedSize();
    return {lines.x, lines.y + margin, lines.width, lines.height - 2 * margin};
}

std::vector<std::string> PanelFaults::find(const Container& view)
{
    const Rect screen{0, 0, Stage::current().stageWidth(), Stage::current().stageHeight()};
    std::vector<Shown> texts;
    collect(view, screen, texts);
    std::vector<std::string> faults;
    for (size_t i = 0; i < texts.size(); ++i) {
        const auto& [field, letters, size] = texts[i];
        if (size < SMALLEST)
            faults.push_back("small, " + std::to_string(std::lround(size)) + " of " +
                             std::to_string(std::lround(size * field->size() / field->fittedSize())) + ": " +
                             name(*field));
        if (letters.x < -TOLERANCE || letters.right() > screen.width + TOLERANCE || letters.y < -TOLERANCE ||
            letters.bottom() > screen.height + TOLERANCE)
            faults.push_back("beyond the edge: " + name(*field));
        for (size_t other = 0; other < i; ++other) {
            const Rect both = intersect(letters, texts[other].letters);
            if (both.width > TOLERANCE && both.height > TOLERANCE)
                faults.push_back("over each other: " + name(*field) + " and " + name(*texts[other].field));
        }
    }
    findCovered(view, texts, faults);
    findOnFrame(view, faults);
    return faults;
}
