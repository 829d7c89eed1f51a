#include "CoverFaults.h"

#include "PanelFaults.h"
#include "app/Application.h"
#include "codec/Pixels.h"
#include "display/Stage.h"
#include "managers/PopUpManager.h"
#include "text/TextField.h"
#include "ui/Panel.h"
#include "ui/TouchSheet.h"

#include <algorithm>
#include <cmath>
#include <typeinfo>

namespace {

struct Element {
    Ref<DisplayObject> view; // a text or a button
    Rect bounds;             // bounds on the display stage

    const TextField* text() const { return dynamic_cast<const TextField*>(view.get()); }
};
using Views = std::vector<DisplayObject*>;

Rect visibleBounds(const DisplayObject& view)
{
    constexpr double SHADOW_WIDTH = 12; // a button's picture includes a shadow of this width, which may be covered
    const Matrix toStage = view.matrixTo(nullptr);
    if (const auto* text = dynamic_cast<const TextField*>(&view))
        return toStage.boundsOf(PanelFaults::letterBounds(*text));
    const Rect room = view.transformedBounds(toStage);
    return {room.x + SHADOW_WIDTH, room.y + SHADOW_WIDTH, room.width - 2 * SHADOW_WIDTH,
            room.height - 2 * SHADOW_WIDTH};
}

bool isModal(const DisplayObject& view)
{
    const auto* panel = dynamic_cast<const Panel*>(&view);
    return panel && panel->lockBackground &&
           (panel->parent() == &PopUpManager::current().displayRoot() || panel->parent() == &Stage::current());
}

/// Collects texts and buttons in the order in which they are drawn. A modal panel removes those below it.
void collectElements(DisplayObject& view, std::vector<Element>& found)
{
    if (!view.isVisible() || view.alpha() < 0.1 || dynamic_cast<const TouchSheet*>(&view))
        return;
    if (isModal(view))
        found.clear();
    if (dynamic_cast<const TextField*>(&view) || dynamic_cast<const Button*>(&view))
        if (const Rect room = visibleBounds(view); !room.isEmpty())
            found.push_back({&view, room});
    if (const auto* group = dynamic_cast<const Container*>(&view))
        for (const Ref<DisplayObject>& child : group->children())
            collectElements(*child, found);
}

std::vector<Element> findStillElements(DisplayObject& view)
{
    // A view that has moved by more than so many stage units within so many seconds is skipped.
    constexpr double CHECK_INTERVAL = 0.1, MAX_MOVEMENT = 1;
    std::vector<Element> before, now;
    collectElements(view, before);
    Application::current().play(CHECK_INTERVAL);
    collectElements(view, now);
    std::erase_if(now, [&before](const Element& thing) {
        const auto old = std::ranges::find(before, thing.view, &Element::view);
        return old == before.end() || (old->bounds.center() - thing.bounds.center()).length() > MAX_MOVEMENT;
    });
    return now;
}

// ---- covering views

bool overlaps(const DisplayObject& view, const Rect& room)
{
    if (!view.isVisible() || view.alpha() == 0)
        return false;
    if (const auto* group = dynamic_cast<const Container*>(&view))
        return std::ranges::any_of(group->children(), [&](const auto& child) { return overlaps(*child, room); });
    return !intersect(view.transformedBounds(view.matrixTo(nullptr)), room).isEmpty();
}

bool hasButton(const DisplayObject& view)
{
    const auto* group = dynamic_cast<const Container*>(&view);
    return dynamic_cast<const Button*>(&view) ||
           (group && std::ranges::any_of(group->children(), [](const auto& child) { return hasButton(*child); }));
}

/// Returns the views above a text or button that overlap it. Its next siblings, such as a badge, belong to it and are
/// skipped unless they are buttons.
Views findCoveringViews(const Element& thing)
{
    Views covers;
    for (const DisplayObject* at = thing.view.get(); at->parent(); at = at->parent()) {
        const auto& siblings = at->parent()->children();
        for (size_t i = *at->parent()->indexOf(*at) + 1; i < siblings.size(); ++i)
            if (overlaps(*siblings[i], thing.bounds) && (at != thing.view.get() || hasButton(*siblings[i])))
                covers.push_back(siblings[i].get());
    }
    return covers;
}

// ---- size of the covered part

Pixels captureWithout(const Views& views)
{
    // not 0, because a button that was hidden takes no taps for a moment after it is shown again
    constexpr double ALMOST_TRANSPARENT = 0.001;
    std::vector<double> alphas;
    for (DisplayObject* view : views) {
        alphas.push_back(view->alpha());
        view->setAlpha(ALMOST_TRANSPARENT);
    }
    Pixels picture = Application::current().picture();
    for (size_t i = 0; i < views.size(); ++i)
        views[i]->setAlpha(alphas[i]);
    return picture;
}

/// Returns the largest difference of a color channel, from 0 to 255.
int colorDifference(const Pixels& one, const Pixels& other, size_t pixel)
{
    int most = 0;
    for (size_t byte = 4 * pixel; byte < 4 * pixel + 3; ++byte)
        most = std::max(most, std::abs(one.rgba[byte] - other.rgba[byte]));
    return most;
}

/// Returns which part of a text or button is covered, in percent. Returns 0 if that is less than a tenth of a button,
/// or too little of a single letter to notice.
int coveredPercent(const Element& thing, const Views& covers)
{
    constexpr int MIN_VISIBLE_DIFFERENCE = 24; // smaller differences of a color channel can't be seen
    // allowed covered parts: of a button's area, and of a square as high as a letter
    constexpr double MAX_COVERED_BUTTON_PART = 0.1, MAX_COVERED_LETTER_PART = 0.04;
    Views both = covers;
    both.push_back(thing.view.get());
    const Pixels all = captureWithout({}), withoutThing = captureWithout({thing.view.get()}),
                 withoutCovers = captureWithout(covers), withoutBoth = captureWithout(both);
    const double unit = all.width / Stage::current().stageWidth();
    const Rect room =
        intersect({thing.bounds.x * unit, thing.bounds.y * unit, thing.bounds.width * unit, thing.bounds.height * unit},
                  {0, 0, static_cast<double>(all.width), static_cast<double>(all.height)});
    int seen = 0, lost = 0;
    for (auto y = static_cast<size_t>(room.y); y < static_cast<size_t>(room.bottom()); ++y)
        for (auto x = static_cast<size_t>(room.x); x < static_cast<size_t>(room.right()); ++x) {
            const size_t pixel = y * static_cast<size_t>(all.width) + x;
            const int alone = colorDifference(withoutCovers, withoutBoth, pixel);
            seen += alone > MIN_VISIBLE_DIFFERENCE;
            lost += alone > MIN_VISIBLE_DIFFERENCE && colorDifference(all, withoutThing, pixel) < alone / 2;
        }
    const TextField* text = thing.text();
    const double letter = text ? text->fittedFontSize() * text->matrixTo(nullptr).d * unit : 0;
    return lost > (text ? MAX_COVERED_LETTER_PART * letter * letter : MAX_COVERED_BUTTON_PART * seen)
               ? std::max(1, 100 * lost / seen)
               : 0;
}

std::string nameOf(const DisplayObject& view)
{
    std::string path = view.name.empty() ? typeid(view).name() : view.name;
    for (const DisplayObject* at = view.parent(); at && at->parent(); at = at->parent())
        if (!at->name.empty())
            path = at->name + "." + path;
    const auto* text = dynamic_cast<const TextField*>(&view);
    return text ? path + " \"" + text->text() + '"' : path;
}

} // namespace

std::vector<std::string> CoverFaults::find()
{
    return findIn(Stage::current());
}

std::vector<std::string> CoverFaults::findIn(DisplayObject& view)
{
    constexpr double EDGE_TOLERANCE = 2; // distance by which letters may extend beyond the screen without being noticed
    const Rect screen{-EDGE_TOLERANCE, -EDGE_TOLERANCE, Stage::current().stageWidth() + 2 * EDGE_TOLERANCE,
                      Stage::current().stageHeight() + 2 * EDGE_TOLERANCE};
    std::vector<std::string> faults;
    for (const Element& thing : findStillElements(view)) {
        if (unite(screen, thing.bounds) != screen)
            faults.push_back("beyond the edge: " + nameOf(*thing.view));
        const Views covers = findCoveringViews(thing);
        const int hidden = covers.empty() ? 0 : coveredPercent(thing, covers);
        if (hidden == 0)
            continue;
        faults.push_back(std::to_string(hidden) + " % of " + nameOf(*thing.view) + " below");
        for (const DisplayObject* cover : covers)
            faults.back() += " " + nameOf(*cover);
    }
    return faults;
}
