#pragma once

#include "base/Current.h"
#include "display/Container.h"

#include <optional>
#include <vector>

/// Manages a stack of containers, the layers of the display, so that panels for example are always above screens.
/// Layers are numbered from 0, the lowest. Layer -1 stands for `defaultLayer`; calls with a layer that doesn't exist do
/// nothing.
class LayersManager : public Current<LayersManager> {
public:
    static constexpr int BACKGROUND_LAYER = 0, SCREENS_LAYER = 1, BARS_LAYER = 2, PANELS_LAYER = 3, TOP_LAYER = 4;

    /// `isGameMode` removes empty layers from the root until something is added to them.
    explicit LayersManager(Ref<Container> root, int layers = 5, bool isGameMode = false);

    void initLayers(int count);
    /// Adds an empty layer with this index. If there already is one, the new layer replaces it.
    Ref<Container> addLayer(int index, Point offset = {});
    /// Removes all layers without disposing the objects in them.
    void destroyLayers();
    void shiftLayer(int layer, Point position);
    void removeEmptyLayer(int layer);
    void checkEmptyLayers();

    /// Null if there is no such layer.
    Container* getLayer(int layer) const;
    int getLayerIndex(const Container& container) const;
    int defaultLayer = 0;

    /// Adds an object on top of a layer, and removes it from any other.
    void addChild(const Ref<DisplayObject>& object, int layer = -1);
    void addChildAt(const Ref<DisplayObject>& object, size_t index, int layer = -1);
    void removeChild(DisplayObject& object, int layer = -1);
    void removeLayerChildren(int layer = -1);
    void removeAllChildren();
    DisplayObject* getChildAt(size_t index, int layer = -1) const;
    /// -1 if the object is not in the layer, -2 if there is no such layer.
    int getChildIndex(const DisplayObject& object, int layer = -1) const;
    /// The layer that contains the object, or -1.
    int getChildLayer(const DisplayObject& object) const;
    bool contains(const DisplayObject& object, int layer = -1) const;
    int numChildren(int layer = -1) const;
    void swapChildren(DisplayObject& one, DisplayObject& other, int layer = -1);
    void swapChildrenAt(size_t one, size_t other, int layer = -1);
    void sendBackwards(DisplayObject& object, int layer = -1);
    void bringForwards(DisplayObject& object, int layer = -1);
    void sendToBack(DisplayObject& object, int layer = -1);
    void bringToFront(DisplayObject& object, int layer = -1);

    /// A container above all layers. Its children can't be touched.
    Container& maxLayer();
    /// Moves objects into `maxLayer`, at the same position on the display.
    void bringToMaxLayer(const std::vector<Ref<DisplayObject>>& objects);

    int numLayers() const { return static_cast<int>(_layers.size()); }
    /// The number of layers that `initLayers` has created, without those that were added later.
    int maxLayersNo() const { return _maxLayerCount; }
    int rootNumChildren() const { return static_cast<int>(_root->childCount()); }
    Container& root() const { return *_root; }

private:
    const Ref<Container> _root;
    const bool _removesEmptyLayers;
    std::vector<Ref<Container>> _layers;
    int _maxLayerCount = 0;
    Ref<Container> _topmostLayer;

    Container* layerOrDefault(int layer) const { return getLayer(layer < 0 ? defaultLayer : layer); }
    void restoreLayerOrder(const Container& upTo);
};
