#include "PanelFaults.h"

#include "display/Stage.h"
#include "text/TextField.h"
#include "ui/Button.h"

#include <cmath>

namespace {

/// Distance in stage units by which letters may overlap others or extend beyond the screen without being noticed.
constexpr double OVERLAP_TOLERANCE = 2;

struct VisibleText {
    const TextField* field;
    Rect letters; // bounds on the display stage
    double size;
};

void collectTexts(const DisplayObject& view, Rect seen, std::vector<VisibleText>& texts)
{
    if (!view.isVisible() || view.alpha() < 0.1)
        return;
    const Matrix toStage = view.matrixTo(nullptr);
    if (const auto* field = dynamic_cast<const TextField*>(&view)) {
        if (field->text().find_first_not_of(" \n") == std::string::npos)
            return;
        const Rect letters = toStage.boundsOf(PanelFaults::letterBounds(*field));
        if (intersect(letters, seen).width > 0 && intersect(letters, seen).height > 0)
            texts.push_back({field, letters, field->fittedFontSize() * std::hypot(toStage.c, toStage.d)});
        return;
    }
    const auto* container = dynamic_cast<const Container*>(&view);
    if (!container)
        return;
    if (container->clip())
        seen = intersect(seen, toStage.boundsOf(*container->clip()));
    for (const Ref<DisplayObject>& child : container->children())
        collectTexts(*child, seen, texts);
}

std::string describeText(const TextField& field)
{
    std::string path = field.name;
    for (const DisplayObject* at = field.parent(); at && at->parent(); at = at->parent())
        if (!at->name.empty())
            path = at->name + "." + path;
    return path + " \"" + field.text() + '"';
}

/// Finds texts that are covered by the close button, or by the coin at the corner of a button.
void findCoveredTexts(const DisplayObject& view, const std::vector<VisibleText>& texts,
                      std::vector<std::string>& faults)
{
    // the pictures of the close button and the coin include shadows of this width, which may cover texts
    constexpr double CLOSE_BUTTON_SHADOW_WIDTH = 6, COIN_SHADOW_WIDTH = 3;
    if (!view.isVisible())
        return;
    if (view.name == "closeButton" || view.name == "coinSymbol") {
        const double edge = view.name == "closeButton" ? CLOSE_BUTTON_SHADOW_WIDTH : COIN_SHADOW_WIDTH;
        const Rect room = view.bounds(Stage::current());
        const Rect place{room.x + edge, room.y + edge, room.width - 2 * edge, room.height - 2 * edge};
        for (const VisibleText& text : texts)
            if (const Rect both = intersect(text.letters, place); both.width > 0 && both.height > 0)
                faults.push_back("below " + view.name + ": " + describeText(*text.field));
    } else if (const auto* container = dynamic_cast<const Container*>(&view)) {
        for (const Ref<DisplayObject>& child : container->children())
            findCoveredTexts(*child, texts, faults);
    }
}

/// Finds buttons that are too close to the frame. Buttons that hang out below the panel are intended and skipped.
void findButtonsOnFrame(const Container& panel, std::vector<std::string>& faults)
{
    // height of the frame at the bottom of a panel's picture, and of the shadow at the bottom of a button's picture
    constexpr double FRAME_HEIGHT = 45, SHADOW_HEIGHT = 15;
    const DisplayObject* support = panel.childByName("support");
    if (!support)
        return;
    const double bottom = support->bounds().bottom();
    for (const Ref<DisplayObject>& child : panel.children())
        if (const double end = child->bounds().bottom() - SHADOW_HEIGHT;
            dynamic_cast<const Button*>(child.get()) && child->isVisible() && end < bottom - SHADOW_HEIGHT &&
            end > bottom - FRAME_HEIGHT - PanelFaults::MIN_BOTTOM_MARGIN)
            faults.push_back("paper below the button " + child->name + ": " +
                             std::to_string(std::lround(bottom - FRAME_HEIGHT - end)));
}

} // namespace

Rect PanelFaults::letterBounds(const TextField& text)
{
    constexpr double LETTER_TO_LINE_HEIGHT = 0.6; // part of a line's height that letters fill
    const Rect lines = text.textBounds();
    const double margin = TextLayout::LINE_HEIGHT * (1 - LETTER_TO_LINE_HEIGHT) / 2 * text.fittedFontSize();
    return {lines.x, lines.y + margin, lines.width, lines.height - 2 * margin};
}

std::vector<std::string> PanelFaults::find(const Container& view)
{
    const Rect screen{0, 0, Stage::current().stageWidth(), Stage::current().stageHeight()};
    std::vector<VisibleText> texts;
    collectTexts(view, screen, texts);
    std::vector<std::string> faults;
    for (size_t i = 0; i < texts.size(); ++i) {
        const auto& [field, letters, size] = texts[i];
        if (size < MIN_LETTER_SIZE)
            faults.push_back("small, " + std::to_string(std::lround(size)) + " of " +
                             std::to_string(std::lround(size * field->size() / field->fittedFontSize())) + ": " +
                             describeText(*field));
        if (letters.x < -OVERLAP_TOLERANCE || letters.right() > screen.width + OVERLAP_TOLERANCE ||
            letters.y < -OVERLAP_TOLERANCE || letters.bottom() > screen.height + OVERLAP_TOLERANCE)
            faults.push_back("beyond the edge: " + describeText(*field));
        for (size_t other = 0; other < i; ++other) {
            const Rect both = intersect(letters, texts[other].letters);
            if (both.width > OVERLAP_TOLERANCE && both.height > OVERLAP_TOLERANCE)
                faults.push_back("over each other: " + describeText(*field) + " and " +
                                 describeText(*texts[other].field));
        }
    }
    findCoveredTexts(view, texts, faults);
    findButtonsOnFrame(view, faults);
    return faults;
}
