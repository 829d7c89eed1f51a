#pragma once

#include "base/Current.h"
#include "display/Container.h"

#include <optional>
#include <vector>

/// Keeps containers one above the other, so that what belongs in front stays there whatever is added later. Layers
/// count from 0, the lowest; a negative number means the default one. A layer that is not there changes nothing.
class LayersManager : public Current<LayersManager> {
public:
    static constexpr int BACKGROUND_LAYER = 0, SCREENS_LAYER = 1, BARS_LAYER = 2, PANELS_LAYER = 3, TOP_LAYER = 4;

    /// In game mode the root holds only the layers that have something in them.
    explicit LayersManager(Ref<Container> root, int layers = 5, bool isGameMode = false);

    void initLayers(int count);
    /// A new empty layer, moved by the offset.
    Ref<Container> addLayer(int index, Point offset = {});
    /// Lets all go; what was in them is not disposed.
    void destroyLayers();
    void shiftLayer(int layer, Point place);
    void removeEmptyLayer(int layer);
    void checkEmptyLayers();

    /// None when it is missing.
    Container* getLayer(int layer) const;
    int getLayerIndex(const Container& container) const;
    int defaultLayer = 0;

    /// On top of its layer; an object is in one layer at a time.
    void addChild(const Ref<DisplayObject>& object, int layer = -1);
    void addChildAt(const Ref<DisplayObject>& object, size_t index, int layer = -1);
    void removeChild(DisplayObject& object, int layer = -1);
    void removeLayerChildren(int layer = -1);
    void removeAllChildren();
    DisplayObject* getChildAt(size_t index, int layer = -1) const;
    /// -1 when the layer does not hold it, -2 when there is no such layer.
    int getChildIndex(const DisplayObject& object, int layer = -1) const;
    /// The lowest layer that holds it, or -1.
    int getChildLayer(const DisplayObject& object) const;
    bool contains(const DisplayObject& object, int layer = -1) const;
    int numChildren(int layer = -1) const;
    void swapChildren(DisplayObject& one, DisplayObject& other, int layer = -1);
    void swapChildrenAt(size_t one, size_t other, int layer = -1);
    void sendBackwards(DisplayObject& object, int layer = -1);
    void bringForwards(DisplayObject& object, int layer = -1);
    void sendToBack(DisplayObject& object, int layer = -1);
    void bringToFront(DisplayObject& object, int layer = -1);

    /// Above all layers, and through it touches go.
    Container& maxLayer();
    /// Puts objects up there; they stay where they are seen.
    void bringToMaxLayer(const std::vector<Ref<DisplayObject>>& objects);

    int numLayers() const { return static_cast<int>(_layers.size()); }
    int maxLayersNo() const { return _maxLayersNo; }
    int rootNumChildren() const { return static_cast<int>(_root->childCount()); }
    Container& root() const { return *_root; }

private:
    const Ref<Container> _root;
    const bool _isGameMode;
    std::vector<Ref<Container>> _layers;
    int _maxLayersNo = 0;
    Ref<Container> _maxLayer;

    Container* choose(int layer) const { return getLayer(layer < 0 ? defaultLayer : layer); }
    void orderLayers(const Container& upTo);
};
