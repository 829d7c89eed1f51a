#pragma once

#include "display/Container.h"

/// One layer of the board: its tiles, and beneath all of them their soft shadows, which keep it apart from the layer
/// below. The shadows follow whatever the tiles do.
class TileLayer : public Container {
public:
    explicit TileLayer(int layer);

    /// Above those that are there.
    void addTile(const Ref<DisplayObject>& tile) { _tiles->addChild(tile); }

private:
    const Ref<Container> _shadows = addChild(make<Container>());
    const Ref<Container> _tiles = addChild(make<Container>());

    void onAddedToStage();
    void onRemovedFromStage();
    void placeShadows();
};
