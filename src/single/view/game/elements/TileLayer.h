#pragma once

#include "view/game/elements/Tile.h"

#include <vector>

/// One layer of the board: its tiles, and beneath all of them their soft shadows, which keep it apart from the layer
/// below. A shadow follows whatever its tile does.
class TileLayer : public Container {
public:
    explicit TileLayer(int layer);

    /// Above those that are there.
    void addTile(const Ref<Tile>& tile);

private:
    const Ref<Container> _shadows = addChild(make<Container>());
    const Ref<Container> _tiles = addChild(make<Container>());
    struct Shade {
        Ref<Tile> tile;
        Ref<Image> shadow;
    };
    std::vector<Shade> _shades;

    void onAddedToStage();
    void onRemovedFromStage();
    void placeShadows();
};
