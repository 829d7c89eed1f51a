/*
 * Looks for loading indicators directly in the top layer and names each view on the screen that is
 * drawn after them. Later siblings lie on top, so the search covers those of the curtain and then
 * those of its layer. Without a curtain the list stays empty.
 */
#include "CurtainFaults.h"

#include "managers/LayersManager.h"
#include "utils/AlignUtil.h"
#include "view/LoadingIndicator.h"

namespace {

// A group counts only through its children, so an empty one, or one with only invisible children,
// is not reported.
bool isOnScreen(const DisplayObject& view)
{
    if (!view.isVisible() || view.alpha() == 0)
        return false;
    const auto* group = dynamic_cast<const Container*>(&view);
    if (!group)
        return !intersect(view.bounds(view.root()), AlignUtil::stageRect()).isEmpty();
    for (const Ref<DisplayObject>& child : group->children())
        if (isOnScreen(*child))
            return true;
    return false;
}

void reportViewsAbove(const DisplayObject& view, std::vector<std::string>& faults)
{
    const Container& group = *view.parent();
    for (size_t i = *group.indexOf(view) + 1; i < group.childCount(); ++i)
        if (const DisplayObject& other = *group.childAt(i); isOnScreen(other))
            faults.push_back(std::string(typeid(other).name()) + " " + other.name + " lies over the curtain");
}

} // namespace

std::vector<std::string> CurtainFaults::find()
{
    std::vector<std::string> faults;
    const Container& layer = *LayersManager::current().getLayer(LayersManager::TOP_LAYER);
    for (const Ref<DisplayObject>& child : layer.children())
        if (const auto* curtain = dynamic_cast<const LoadingIndicator*>(child.get())) {
            reportViewsAbove(*curtain, faults);
            reportViewsAbove(layer, faults);
        }
    return faults;
}
