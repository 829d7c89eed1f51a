/*
 * Keeps a list of layer containers by index and shows them as children of one root container. The
 * list and the root's children can differ: the list may have null gaps, and in game mode empty
 * layers leave the root but stay in the list. Adding an object therefore first puts the layers up
 * to its target back into the root in order, then inserts the object, then takes out empty layers
 * again. The topmost layer is kept apart from the list, so indexes and layer counts don't include
 * it.
 */
#include "managers/LayersManager.h"

#include <algorithm>
#include <stdexcept>

LayersManager::LayersManager(Ref<Container> root, int layers, bool isGameMode)
    : _root(std::move(root)), _removesEmptyLayers(isGameMode)
{
    // Tests the member, because the parameter has already been moved from.
    if (!_root)
        throw std::invalid_argument("LayersManager: Invalid root level");
    initLayers(layers);
}

void LayersManager::initLayers(int count)
{
    destroyLayers();
    _maxLayerCount = count;
    for (int i = 0; i < count; ++i)
        addLayer(i);
}

// The index must not be negative. An index beyond the end leaves null gaps: with 5 layers,
// `addLayer(7)` makes the list 8 long, with nothing at 5 and 6. The index doesn't set the place
// among the root's children; `restoreLayerOrder` does that at the next addition.
Ref<Container> LayersManager::addLayer(int index, Point offset)
{
    const auto place = static_cast<size_t>(index);
    if (_layers.size() <= place)
        _layers.resize(place + 1);
    if (_layers[place])
        _layers[place]->removeFromParent();
    _layers[place] = _root->addChild(make<Container>());
    _layers[place]->setPosition(offset);
    return _layers[place];
}

void LayersManager::destroyLayers()
{
    // The list is emptied before the loop, so the manager already has no layers while the old ones
    // are being taken apart.
    for (const Ref<Container>& layer : std::exchange(_layers, {}))
        if (layer) {
            layer->removeChildren();
            layer->removeFromParent();
        }
    if (const Ref<Container> top = std::exchange(_topmostLayer, nullptr))
        top->dispose();
}

void LayersManager::shiftLayer(int layer, Point position)
{
    if (Container* found = getLayer(layer))
        found->setPosition(position);
}

void LayersManager::removeEmptyLayer(int layer)
{
    Container* found = getLayer(layer);
    // The layer only leaves the root. It stays in `_layers`, so `getLayer` still finds it and
    // `restoreLayerOrder` can bring it back.
    if (_removesEmptyLayers && found && found->childCount() == 0)
        found->removeFromParent();
}

void LayersManager::checkEmptyLayers()
{
    for (int i = 0; i < numLayers(); ++i)
        removeEmptyLayer(i);
}

Container* LayersManager::getLayer(int layer) const
{
    return layer >= 0 && layer < numLayers() ? _layers[static_cast<size_t>(layer)].get() : nullptr;
}

int LayersManager::getLayerIndex(const Container& container) const
{
    const auto place = std::ranges::find(_layers, &container, &Ref<Container>::get);
    return place == _layers.end() ? -1 : static_cast<int>(place - _layers.begin());
}

/// Adds the layers from the lowest to `upTo` to the root again, in their order: empty layers may have been removed.
void LayersManager::restoreLayerOrder(const Container& upTo)
{
    size_t place = 0;
    for (const Ref<Container>& layer : _layers) {
        // Gaps use up no place: if layer 1 is null, layers 0 and 2 go to places 0 and 1.
        if (layer)
            _root->addChildAt(layer, place++);
        // Higher layers are left alone and end up above. If only layers 0 and 3 are in the root
        // and the target is 2, then 0, 1 and 2 take places 0 to 2 and 3 follows.
        if (layer == &upTo)
            return;
    }
}

void LayersManager::addChild(const Ref<DisplayObject>& object, int layer)
{
    // -1 becomes the largest `size_t`, which stands for the end of the layer, its top.
    addChildAt(object, static_cast<size_t>(-1), layer);
}

void LayersManager::addChildAt(const Ref<DisplayObject>& object, size_t index, int layer)
{
    Container* target = layerOrDefault(layer);
    if (!target || !object)
        return;
    restoreLayerOrder(*target);
    target->addChildAt(object, index);
    // Must come after the insertion, or the target itself could be removed as empty. It also
    // catches a layer that the object has just left, and empty ones that `restoreLayerOrder`
    // brought back.
    checkEmptyLayers();
}

void LayersManager::removeChild(DisplayObject& object, int layer)
{
    if (Container* target = layerOrDefault(layer))
        target->removeChild(object);
}

void LayersManager::removeLayerChildren(int layer)
{
    if (Container* target = layerOrDefault(layer))
        target->removeChildren();
}

void LayersManager::removeAllChildren()
{
    // Passes each index explicitly, since -1 would mean the default layer. Gaps are skipped
    // because `getLayer` returns null for them.
    for (int i = 0; i < numLayers(); ++i)
        removeLayerChildren(i);
}

DisplayObject* LayersManager::getChildAt(size_t index, int layer) const
{
    const Container* target = layerOrDefault(layer);
    return target ? target->childAt(index) : nullptr;
}

int LayersManager::getChildIndex(const DisplayObject& object, int layer) const
{
    const Container* target = layerOrDefault(layer);
    if (!target)
        return -2;
    const auto place = target->indexOf(object);
    return place ? static_cast<int>(*place) : -1;
}

int LayersManager::getChildLayer(const DisplayObject& object) const
{
    // Looks only at the direct parent: an object nested deeper in a layer, or one in the topmost
    // layer, gives -1.
    return object.parent() ? getLayerIndex(*object.parent()) : -1;
}

bool LayersManager::contains(const DisplayObject& object, int layer) const
{
    const Container* target = layerOrDefault(layer);
    return target && object.parent() == target;
}

int LayersManager::numChildren(int layer) const
{
    const Container* target = layerOrDefault(layer);
    // -1 means that there is no such layer, 0 that it is empty.
    return target ? static_cast<int>(target->childCount()) : -1;
}

void LayersManager::swapChildren(DisplayObject& one, DisplayObject& other, int layer)
{
    if (Container* target = layerOrDefault(layer))
        target->swapChildren(one, other);
}

void LayersManager::swapChildrenAt(size_t one, size_t other, int layer)
{
    DisplayObject *first = getChildAt(one, layer), *second = getChildAt(other, layer);
    if (first && second)
        swapChildren(*first, *second, layer);
}

void LayersManager::sendBackwards(DisplayObject& object, int layer)
{
    Container* target = layerOrDefault(layer);
    const auto place = target ? target->indexOf(object) : std::nullopt;
    // The lowest object stays where it is; `*place` is unsigned, so 0 - 1 would wrap round to a
    // huge index. A place also implies that `target` isn't null.
    if (place && *place > 0)
        target->moveChild(object, *place - 1);
}

void LayersManager::bringForwards(DisplayObject& object, int layer)
{
    Container* target = layerOrDefault(layer);
    if (const auto place = target ? target->indexOf(object) : std::nullopt)
        target->moveChild(object, *place + 1);
}

void LayersManager::sendToBack(DisplayObject& object, int layer)
{
    // `contains` is only true if the layer exists, so the result of `layerOrDefault` can be used
    // without a check.
    if (contains(object, layer))
        layerOrDefault(layer)->moveChild(object, 0);
}

void LayersManager::bringToFront(DisplayObject& object, int layer)
{
    if (contains(object, layer))
        layerOrDefault(layer)->moveToTop(object);
}

Container& LayersManager::maxLayer()
{
    // Created at the first use and kept until `destroyLayers`.
    if (!_topmostLayer) {
        _topmostLayer = make<Container>();
        _topmostLayer->setTouchable(false);
    }
    _root->addChild(_topmostLayer);
    // Repeated at each call, because layers may have been added to the root since the last one.
    _root->moveToTop(*_topmostLayer);
    return *_topmostLayer;
}

void LayersManager::bringToMaxLayer(const std::vector<Ref<DisplayObject>>& objects)
{
    Container& top = maxLayer();
    for (const Ref<DisplayObject>& object : objects) {
        if (!object)
            continue;
        // Has to be computed before `addChild` changes the parent. If the parent is shifted by
        // (100, 0) from the top layer, an object at (20, 30) gets (120, 30). Without a parent, the
        // position is kept as it is.
        const Point place =
            object->parent() ? object->parent()->matrixTo(&top) * object->position() : object->position();
        top.addChild(object);
        object->setPosition(place);
    }
}
